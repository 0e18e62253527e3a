import { expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { AuthScene } from '../../sign-in/auth-scene.testing.ts';
import { AccountMergeScreen } from './account-merge-screen.tsx';
import '../../../design/theme/theme.css';

test('whoever has merged nothing hears that her session is over, and of no merge; the next shopper does not meet the page', async () => {
  const scene = new AuthScene();
  scene.shop
    .on('/app-api/account/merge/plan', { body: { status: 'blocked', required_proofs: [] } })
    .on('/app-api/auth/logout', {});
  const auth = await scene.signIn();
  const prepareAccountMerge = async () => undefined;
  const hub: Partial<AppState> = { auth, platform: scene.platform, prepareAccountMerge };
  const { screen, stack } = await renderPage('حساب من', undefined, (pages) => (
    <TestHub hub={hub}>{pages}</TestHub>
  ));
  const merge = stack.open({ view: () => <AccountMergeScreen /> });
  await expect.element(screen.getByRole('heading', { name: 'اطلاعات نیاز به بررسی دارد' })).toBeVisible();
  await auth.logout();
  await expect.element(screen.getByText('نشست شما پایان یافته است')).toBeVisible();
  expect(screen.container.textContent).not.toContain('درخواست قبلی');

  stack.open({ view: () => 'ورود' });
  await expect.poll(() => merge.isCovered).toBe(true);
  await scene.signIn({ access_token: 'two', session_id: 'two' });
  await expect.poll(() => merge.isActive).toBe(false);
});
