/*
 * Runs the transfers screen in a browser against the test platform's shop and walks one download
 * through failure, cancelling and a second attempt. The test starts the download on the manager
 * itself, then works only through the buttons and texts of the screen.
 */
import { expect, onTestFinished, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { buildSettings } from '../../../base/build-settings.ts';
import { systemClock } from '../../../base/clock.ts';
import { ZvToastHost } from '../../../design/toasts/ready-toast-host.testing.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { TransferManager } from '../transfer-manager.ts';
import { TransfersScreen } from './transfers-screen.tsx';

test('a download that breaks off is taken up again, thrown away, and fetched anew', async () => {
  const { platform, dispose } = await createBrowserTestPlatform({ shop: true });
  onTestFinished(dispose);
  // The screen gets this same manager through the hub, so what the test enqueues appears there.
  const transfers = new TransferManager(platform, systemClock);
  const { screen } = await renderPage(<TransfersScreen />, undefined, (pages) => (
    <TestHub hub={{ transfers } as Partial<AppState>}>
      <ZvToastHost>{pages}</ZvToastHost>
    </TestHub>
  ));
  await expect.element(screen.getByText('راهنمای پروژه بعدی شما')).toBeVisible();

  // The host must be the shop's own, as enqueue refuses other addresses; the file itself answers
  // 404.
  const address = `https://${buildSettings.storeHost}/wp-content/uploads/files/nothing.pdf`;
  // This resolves before the download has ended, so the expectations below wait for the failure to
  // show.
  await transfers.enqueue('nothing.pdf', address);
  await expect.element(screen.getByText('نیاز به تلاش دوباره')).toBeVisible();
  await expect.element(screen.getByText('سرور فایل پاسخ 404 داد. دوباره تلاش کنید.')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'ادامه دریافت' })).toBeVisible();
  await screen.getByRole('button', { name: 'لغو' }).click();
  await expect.element(screen.getByText('لغو شده')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'لغو' })).not.toBeInTheDocument();
  // The cancelled task is resumed under its old id and meets the same 404 again.
  await screen.getByRole('button', { name: 'دریافت دوباره' }).click();
  await expect.element(screen.getByText('نیاز به تلاش دوباره')).toBeVisible();
});
