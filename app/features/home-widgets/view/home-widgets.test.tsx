/*
 * Runs the whole path from a tap on a switch to the data that the phone receives, with a signed-in
 * account and a fake home screen channel. The settings card and the host are mounted together,
 * because the card shows no switch until the host has put its controller into the scope.
 */
import { expect, onTestFinished, test } from 'vitest';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { WholeAppState } from '../../../app-state/whole-app-state.testing.ts';
import { StoreRepository } from '../../../data/store-repository.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { HomeWidgetHost } from './home-widget-host.tsx';
import { HomeWidgetSettings } from './home-widget-settings.tsx';
import '../../../design/theme/theme.css';

test('what the shopper switches on stands on the home screen until she switches it off or signs out', async () => {
  let shown = {};
  const { platform, host, dispose } = await createBrowserTestPlatform({
    account: 101,
    channels: {
      'zelvora/home_widgets': {
        // The answer must be true: on anything else the controller forgets what it sent and sends
        // it again with the next news.
        replace: (data) => {
          shown = data as object;
          return true;
        },
      },
    },
  });
  const hub = new WholeAppState(new StoreRepository(platform), { platform });
  onTestFinished(() => {
    hub.repository.dispose();
    dispose();
  });
  await hub.initialize();
  const { screen } = await renderPage(
    <>
      <HomeWidgetSettings />
      <HomeWidgetHost />
    </>,
    undefined,
    (pages) => <TestHub hub={hub}>{pages}</TestHub>,
  );
  const orders = screen.getByRole('switch', { name: 'وضعیت و فهرست سفارش‌ها' });
  const cart = screen.getByRole('switch', { name: 'سبد خرید' });
  await expect.poll(() => shown).toMatchObject({ products: expect.anything(), rates: expect.anything() });
  // The expiry travels only with personal lists, so its absence shows that nothing of the shopper
  // is out before she agrees.
  expect(shown).not.toHaveProperty('expiresAt');
  await orders.click();
  await cart.click();
  await expect
    .poll(() => shown)
    .toMatchObject({ expiresAt: hub.auth.expiresAt, orders: expect.anything(), cart: expect.anything() });
  await cart.click();
  await expect.poll(() => shown).not.toHaveProperty('cart');

  // Nothing but another replace can fill this again. Coming back to the front makes the controller
  // forget its last message, so unchanged data is sent once more.
  shown = {};
  await host.device.change({ state: 'paused' });
  await host.device.change({ state: 'resumed' });
  await expect.poll(() => shown).toHaveProperty('orders');

  await hub.auth.logout();
  // Exact keys, in the order in which the public data is put together: orders and expiresAt must
  // be gone, not just empty.
  await expect.poll(() => Object.keys(shown)).toEqual(['products', 'rates']);
  await expect.element(screen.getByText('برای نمایش فهرست‌های شخصی وارد حساب شوید.')).toBeVisible();
  await expect.element(orders).toBeDisabled();
});
