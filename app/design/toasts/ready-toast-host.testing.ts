// A message goes after a few seconds, which a busy machine must not spend on loading its card.
import './toast-layer.tsx';

export { ZvToastHost } from './toast-host.tsx';
