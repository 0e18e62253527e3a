/*
 * Mounts the showcase in the element `root`, or renders nothing where there is none.
 */
import './toolkit/effects.ts';
import { createRoot } from 'react-dom/client';
import { Showcase } from './showcase/showcase.tsx';
import './design/theme/theme.css';
import './toolkit/base.css';

const root = document.getElementById('root');
if (root) createRoot(root).render(<Showcase />);
