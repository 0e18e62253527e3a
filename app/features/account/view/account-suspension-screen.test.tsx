import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { HubScope } from '../../../app-state/hub-scope.tsx';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { NativeAccountSuspension } from '../../../data/session/native-account-suspension.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import { AccountSuspensionScreen } from './account-suspension-screen.tsx';
import '../../../design/theme/theme.css';

/** An account that the shop has suspended. */
class Account extends ChangeNotifier {
  /**
   * Has just the members that the two tests need, which is why it is cast to AuthController
   * through unknown.
   */
  readonly privateContextAllowed = true;
  readonly mergeNeedsRecovery = false;
  readonly isMiniApp = false;
  hasAccount = true;
  sessionId: string | undefined = 'a';
  accountSuspension = NativeAccountSuspension.parse({
    status: 'suspended',
    until: '2027-01-20T10:00:00Z',
    reason: 'سفارش‌های پرداخت‌نشده',
  });
  /**
   * Fails with the status and code by which the screen knows that the suspension still holds. The
   * first test later assigns another function here.
   */
  refreshProfile = async (): Promise<void> => {
    throw new AuthFailure(403, '', { code: 'account_suspended' });
  };
  logout = async () => true;
}

test('a suspended shopper reads why and until when, and may ask again', async () => {
  const auth = new Account();
  const { screen } = await renderPage(<AccountSuspensionScreen auth={auth as unknown as AuthController} />);
  await expect.element(screen.getByText('سفارش‌های پرداخت‌نشده')).toBeVisible();
  // The end of the suspension, 20 January 2027, has to appear in the Persian calendar as 30 Dey
  // 1405.
  await expect.element(screen.getByText(/۳۰ دی ۱۴۰۵/)).toBeVisible();
  const again = screen.getByRole('button', { name: 'بررسی دوباره' });
  await again.click();
  await expect.element(screen.getByText('محدودیت حساب هنوز برقرار است.')).toBeVisible();
  // A promise that never settles keeps the check running, so the busy state can be looked at
  // without a race. Signing out must be blocked meanwhile, too.
  auth.refreshProfile = () => new Promise(() => undefined);
  await again.click();
  await expect.element(screen.getByRole('button', { name: 'در حال بررسی…' })).toBeDisabled();
  await expect.element(screen.getByRole('button', { name: 'خروج از حساب' })).toBeDisabled();
});

test('a private page goes with its session, and does not come back with another one', async () => {
  const auth = new Account();
  const { screen, stack } = await renderPage('فروشگاه');
  // Opened above the shop page, so that going back has somewhere to lead.
  stack.open({
    view: () => (
      <HubScope hub={{ auth } as unknown as AppState} routeOf={() => ({ view: () => null })}>
        <SessionGuard>سفارش‌های من</SessionGuard>
      </HubScope>
    ),
  });
  await expect.element(screen.getByText('سفارش‌های من')).toBeVisible();
  Object.assign(auth, { hasAccount: false, sessionId: undefined });
  auth.notifyListeners();
  await expect.element(screen.getByText('نشست شما پایان یافته است')).toBeVisible();
  // There is an account again, but its session is 'b' while the page was opened under 'a'. The
  // private text must stay hidden.
  Object.assign(auth, { hasAccount: true, sessionId: 'b' });
  auth.notifyListeners();
  await expect.element(screen.getByText('این صفحه به نشست قبلی تعلق دارد')).toBeVisible();
  await screen.getByRole('button', { name: 'بازگشت' }).last().click();
  await expect.element(screen.getByText('فروشگاه')).toBeVisible();
});
