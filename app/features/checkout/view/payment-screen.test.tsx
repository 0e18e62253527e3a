/*
 * Runs the payment page in a browser against the test platform: a first attempt fails offline, a
 * second from the same order succeeds, and the failed page must be gone from the stack.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { objectList } from '../../../base/json.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { openHub } from '../../../screens/open-hub.testing.tsx';
import { Order } from '../../orders/order.ts';

test('whoever asks to pay above a payment that failed is led to one that can succeed', async () => {
  const phone = await createBrowserTestPlatform({ account: 101 });
  const { hub, screen, stack, pages } = await openHub(phone, { heals: false });
  const { items } = await hub.auth.orders(1);
  // Takes the first order whose payment the app supports; without one the test stops with an error
  // instead of passing idly.
  const order = objectList(items)
    .map((item) => new Order(item))
    .find(({ payment }) => payment.supported);
  if (!order) throw new Error('Nothing to pay');
  const openOrder = () => pages.open({ kind: 'order', order, sessionId: hub.auth.sessionIdentity });
  const pay = () => screen.getByRole('button', { name: 'پرداخت سفارش' }).click();
  openOrder();
  await phone.host.network.setOnline(false);
  await pay();
  await expect.element(screen.getByRole('alert')).toBeVisible();
  // Kept by reference, because the second payment page is another route of the same kind.
  const failed = stack.top;
  // The order is opened above the failed page, which thereby becomes covered.
  openOrder();
  await phone.host.network.setOnline(true);
  await pay();
  await expect.element(page.getByTitle('درگاه پرداخت')).toBeVisible();
  expect(stack.routes).not.toContain(failed);
});
