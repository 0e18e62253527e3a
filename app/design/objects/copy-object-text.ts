import type { ZvToastAction } from '../toasts/notices.ts';
import { ZvToast } from '../toasts/toast.ts';
import type { ViewContext } from '../view-context.ts';

/** Puts a text on the clipboard and says how that went. Never fails. */
export async function copyObjectText(
  context: ViewContext,
  text: string,
  successMessage: string,
  {
    failureMessage = 'کپی انجام نشد.',
    failureAction,
    feedbackAllowed,
    publicSku = false,
  }: {
    failureMessage?: string;
    /** Another way to the text, offered when the clipboard refuses. */
    failureAction?: ZvToastAction;
    /** Asked after copying: false keeps silent. */
    feedbackAllowed?: () => boolean;
    /** An item code, which the phone confirms with its own copy sign. */
    publicSku?: boolean;
  } = {},
): Promise<void> {
  let isCopied = false;
  try {
    if (context.device) {
      await context.device.copyText(text);
      isCopied = true;
    }
  } catch {
    // told to the shopper below
  }
  if (!context.mounted || feedbackAllowed?.() === false) return;
  if (isCopied)
    ZvToast.show(context, successMessage, { kind: 'success', icon: publicSku ? 'copy' : undefined });
  else ZvToast.show(context, failureMessage, { kind: 'error', action: failureAction });
}
