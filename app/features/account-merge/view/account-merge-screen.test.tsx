/*
 * Takes the merge screen through a logout and a second sign-in against a scripted shop, and
 * expects the plan to be shown again afterwards. The route is a stub that only shows a word, so
 * the test does itself what a login page would do: it signs in, then pops the page.
 */
import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { AuthScene } from '../../sign-in/auth-scene.testing.ts';
import { AccountMergeScreen } from './account-merge-screen.tsx';
import '../../../design/theme/theme.css';

test('whoever has signed out is asked to sign in again, and then the page begins anew', async () => {
  const scene = new AuthScene();
  scene.shop
    .on('/app-api/account/merge/plan', { body: { status: 'blocked', required_proofs: [] } })
    .on('/app-api/auth/logout', {});
  const auth = await scene.signIn();
  const prepareAccountMerge = async () => undefined;
  const hub: Partial<AppState> = { auth, platform: scene.platform, prepareAccountMerge };
  const { screen, stack } = await renderPage('حساب من', undefined, (pages) => (
    <TestHub hub={hub} routeOf={() => ({ view: () => 'ورود' })}>
      {pages}
    </TestHub>
  ));
  stack.open({ view: () => <AccountMergeScreen /> });
  const plan = screen.getByRole('heading', { name: 'اطلاعات نیاز به بررسی دارد' });
  await expect.element(plan).toBeVisible();
  await auth.logout();
  const request = 'برای بررسی حساب و نتیجه ادغام، دوباره وارد حساب شماره همراه شوید.';
  await expect.element(screen.getByText(request)).toBeVisible();
  await screen.getByRole('button', { name: 'ورود برای بازیابی' }).click();
  // Signing in has to come before the pop: when the login page closes, the screen looks at
  // hasAccount once and starts anew only if it is true.
  await scene.signIn({ access_token: 'two', session_id: 'two' });
  stack.pop();
  await expect.element(plan).toBeVisible();
});
