/*
 * Prepares a pending sign-in for one phone, opens a page for it and waits for the result. A failed
 * start is shown as a toast and ends in false.
 */
import type { Pages } from '../../../app-state/pages.ts';
import { AuthFailure, publicBrowsingMessage } from '../../../data/session/auth-failure.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import type { AuthController } from '../auth-controller.ts';
import type { PendingPhoneSignIn } from '../pending-phone-sign-in.ts';

/** Lets the shopper sign in to the account that a phone belongs to; true when that account is the open one now. */
export async function showPhoneAccountSignIn(
  context: ViewContext & { readonly pages: Pages },
  auth: AuthController,
  phone: string,
): Promise<boolean> {
  const pending = begin(context, auth, phone);
  if (!pending) return false;
  try {
    // Closing the page without a result must not count as success, hence the strict comparison.
    return (await context.pages.open({ kind: 'phoneAccountSignIn', auth, pending }).result) === true;
  } finally {
    // Runs after success, dismissal and errors alike, so the pending sign-in never outlives the
    // page.
    pending.cancel();
  }
}

function begin(context: ViewContext, auth: AuthController, phone: string): PendingPhoneSignIn | undefined {
  try {
    if (!auth.isMiniApp) return auth.createPendingPhoneSignIn(phone);
    // Thrown into the catch below, so a mini app's refusal is shown like any other `AuthFailure`.
    throw new AuthFailure(403, publicBrowsingMessage, { code: 'miniapp_ordinary_authority_denied' });
  } catch (error) {
    if (!(error instanceof AuthFailure)) throw error;
    ZvToast.show(context, error.message, { kind: 'error' });
    return undefined;
  }
}
