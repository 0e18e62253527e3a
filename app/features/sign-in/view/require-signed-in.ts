import type { AppState } from '../../../app-state/app-state.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { ProductContext } from '../../product-actions/view/product-context.ts';

const signInRequests = new WeakMap<AppState, Promise<boolean>>();

/**
 * Opens the sign-in page if need be; true when somebody is signed in. Single flight: calls that come meanwhile wait
 * for the same page.
 */
export async function requireSignedIn(context: ProductContext, state: AppState): Promise<boolean> {
  const { privateContextAllowed, hasAccount } = state.auth;
  if (!privateContextAllowed || hasAccount) return privateContextAllowed;
  const running = signInRequests.get(state);
  if (running) return running;
  const request = signIn(context, state).finally(() => signInRequests.delete(state));
  signInRequests.set(state, request);
  return request;
}

async function signIn(context: ProductContext, state: AppState): Promise<boolean> {
  await state.auth.restoreIfNeeded();
  if (state.auth.hasAccount) return context.mounted;
  await state.knowShop();
  if (!state.capability('native_auth')) {
    ZvToast.show(context, 'ورود در حال حاضر در دسترس نیست. اتصال را بررسی کنید.', { kind: 'warning' });
    return false;
  }
  await context.root.pages.open({ kind: 'login' }).closed;
  return context.mounted && state.auth.hasAccount;
}
