import type { AppState } from '../../../app-state/app-state.ts';
import type { ZvToastHandle } from '../../../design/toasts/toast.ts';

/**
 * Tells again what a weak line has held up, if it reaches the shop while the shopper still reads that it waits. `isWaiting`
 * is asked at each news of the hub.
 */
export function onceSettled(
  state: AppState,
  toast: ZvToastHandle | undefined,
  isWaiting: () => boolean,
  tell: () => void,
): void {
  if (!toast || !isWaiting()) return;
  const hear = () => {
    if (toast.isTold && isWaiting()) return;
    state.removeListener(hear);
    if (toast.isTold) tell();
  };
  state.addListener(hear);
}
