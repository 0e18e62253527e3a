import { afterFrame } from '../../toolkit/frames.ts';
import { holdSpareWork } from '../../toolkit/spare-work.ts';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** Without a photo, since there is none or the shop is slow, nobody waits longer. */
const patienceMs = 2000;

/**
 * Defers everything behind the first photo: ends when the shopper has seen one or touches the screen. A phone that
 * knows nothing of the shop yet has nothing to show, and does not wait.
 */
export function firstSight({ hub, gates, images }: ZelvoraAppState): Promise<void> {
  return new Promise((resolve) => {
    if (!hub.bootstrapKnown || !gates.showsStore || gates.isLocked) {
      resolve();
      return;
    }
    const release = holdSpareWork();
    let stopWaiting = afterFrame(() => {
      const timer = setTimeout(end, patienceMs);
      stopWaiting = () => clearTimeout(timer);
    });
    const seen = () => afterFrame(end);
    images.previews.addListener(seen);
    window.addEventListener('pointerdown', end);
    function end() {
      stopWaiting();
      release();
      images.previews.removeListener(seen);
      window.removeEventListener('pointerdown', end);
      resolve();
    }
  });
}
