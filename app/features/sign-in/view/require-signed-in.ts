import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';

const signInRequests = new WeakMap<AppState, Promise<boolean>>();

/**
 * Opens the sign-in page if need be; true when somebody is signed in. Single flight: calls that come meanwhile wait
 * for the same page. `unavailable` is what the shopper is told while the shop offers no sign-in.
 */
export async function requireSignedIn(
  context: PageContext,
  hub: AppState,
  unavailable = 'ورود در حال حاضر در دسترس نیست. اتصال را بررسی کنید.',
): Promise<boolean> {
  const { privateContextAllowed, hasAccount } = hub.auth;
  if (!privateContextAllowed || hasAccount) return privateContextAllowed;
  const running = signInRequests.get(hub);
  if (running) return running;
  const request = signIn(context, hub, unavailable).finally(() => signInRequests.delete(hub));
  signInRequests.set(hub, request);
  return request;
}

async function signIn(context: PageContext, hub: AppState, unavailable: string): Promise<boolean> {
  await hub.auth.restoreIfNeeded();
  if (hub.auth.hasAccount) return context.mounted;
  await hub.ensureBootstrap();
  if (!hub.capability('native_auth')) {
    ZvToast.show(context, unavailable, { kind: 'warning' });
    return false;
  }
  await context.root.pages.open({ kind: 'login' }).closed;
  return context.mounted && hub.auth.hasAccount;
}
