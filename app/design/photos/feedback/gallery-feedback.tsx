import { lazyScreen } from '../../../toolkit/pages/lazy-screen.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { Later } from '../later.tsx';
import type { ZvImageState } from '../loading/image-state.ts';

// Most photos come without words.
const GalleryPanel = lazyScreen(async () => (await import('./gallery-panel.tsx')).GalleryPanel);

/** What is over so soon is not worth a word. */
const passingMs = 240;

/** What a gallery or a card says about its photo: how far it is, why it failed, and when it is tried again. */
export function GalleryFeedback({
  state,
  card,
  compact,
  isLate,
}: {
  state: ZvImageState;
  card: boolean;
  compact: boolean;
  /** The shopper has waited long enough for a word. */
  isLate: boolean;
}) {
  const { status } = useListenable(state);
  const offersRetry = status.phase === 'failed' && (card || state.isLeftToShopper);
  if (status.phase === 'ready' || status.phase === 'loading' || (compact && !offersRetry)) return null;
  const panel = <GalleryPanel {...{ state, card, compact, offersRetry }} />;
  return status.phase === 'failed' ? panel : <Later ms={isLate ? 0 : passingMs}>{panel}</Later>;
}
