import type { ZvToastAction } from '../toasts/notices.ts';
import { ZvToast } from '../toasts/toast.ts';
import type { ViewContext } from '../view-context.ts';

/** Offers a text to the phone's other applications. Where that is refused it says so, with `otherWay`. Never fails. */
export async function shareObjectText(
  context: ViewContext,
  content: { readonly text: string; readonly subject?: string },
  otherWay: ZvToastAction,
): Promise<void> {
  try {
    await context.device?.share(content);
  } catch {
    if (context.isCurrent) ZvToast.show(context, 'اشتراک مستقیم در دسترس نیست.', { action: otherWay });
  }
}
