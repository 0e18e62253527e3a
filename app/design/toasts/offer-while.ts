import type { Listenable } from '../../base/change-notifier.ts';
import type { ViewContext } from '../view-context.ts';
import type { ZvToastHandle } from './toast.ts';

/** Takes a message away as soon as its button would lead nowhere. That is asked again with each notice of `news`. */
export function offerWhile(
  { toasts }: ViewContext,
  toast: ZvToastHandle | undefined,
  isOffered: () => boolean,
  ...news: readonly Listenable[]
): void {
  if (!toasts) return;
  const sources = [toasts, ...news];
  const check = () => {
    // When nothing is shown any more, the message has gone by itself.
    if (toasts.isShowing && isOffered()) return;
    for (const source of sources) source.removeListener(check);
    toast?.dismiss();
  };
  for (const source of sources) source.addListener(check);
}
