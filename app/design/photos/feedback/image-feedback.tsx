import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { ZvImageState } from '../loading/image-state.ts';

// Most pictures come without words.
const ImageCaption = lazyScreen(async () => (await import('./image-caption.tsx')).ImageCaption);

/** The caption below a photo outside galleries: how far it is, or that it can be asked for again. */
export function ImageFeedback({ state, compact }: { state: ZvImageState; compact: boolean }) {
  const { status, hasContent } = useListenable(state);
  if (status.phase === 'ready' || (status.phase === 'loading' && !hasContent)) return null;
  // A small picture has no room for words, and a banner's own title stands there.
  if (compact && status.phase !== 'failed') return null;
  return <ImageCaption state={state} compact={compact} />;
}
