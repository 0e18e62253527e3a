import type { AppState } from '../../../app-state/app-state.ts';
import type { Page } from '../../../app-state/page.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { ProductContext } from '../../product-actions/view/product-context.ts';

/** Opens a page that belongs to an account, after the sign-in page when nobody is signed in. */
export async function openPrivate(context: ProductContext, state: AppState, page: Page): Promise<void> {
  const { auth } = state;
  if (!auth.hasAccount) await auth.restoreIfNeeded();
  if (!auth.hasAccount) {
    await state.knowShop();
    if (!state.capability('native_auth')) {
      ZvToast.show(context, 'برای ثبت درخواست، ورود به حساب لازم است.', { kind: 'warning' });
      return;
    }
    await context.pages.open({ kind: 'login' }).closed;
  }
  if (context.mounted && auth.hasAccount) await context.pages.open(page).result;
}
