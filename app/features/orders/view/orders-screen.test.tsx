/*
 * Opens the orders page in a browser, with a spy answering for the shop, and checks what needs a
 * real layout: that one endless word does not push the other orders aside, and what a screen
 * reader hears of a row.
 */
import { expect, test, vi } from 'vitest';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { openHub } from '../../../screens/open-hub.testing.tsx';

test('an order with a word that never ends keeps the others within the screen', async () => {
  const { hub, screen, pages } = await openHub(await createBrowserTestPlatform({ account: 'new' }));
  const endless = 'W'.repeat(400);
  vi.spyOn(hub.auth, 'orders').mockResolvedValue({
    items: [
      { id: 1, status: endless, invoice_number: endless },
      { id: 2, status: 'completed' },
    ],
  });
  void pages.open({ kind: 'orders' });
  const status = screen.getByText('تکمیل‌شده');
  // Visibility does not tell where the label stands, so its left edge is measured as well: it must
  // not lie beyond the left side of the screen.
  await expect.element(status).toBeVisible();
  // The page slides in first.
  await expect.poll(() => status.element().getBoundingClientRect().left).toBeGreaterThan(0);
});

test('a screen reader pauses between what the row of an order tells', async () => {
  const { hub, screen, pages } = await openHub(await createBrowserTestPlatform({ account: 'new' }));
  const facts = { status: 'completed', currency: 'IRT', total: '9000' };
  vi.spyOn(hub.auth, 'orders').mockResolvedValue({
    items: [
      { id: 1, ...facts, invoice_number: 'ZV-1404-8230' },
      { id: 2, ...facts },
    ],
  });
  void pages.open({ kind: 'orders' });
  // The match is exact, so the commas count. The second order has no invoice number and must not
  // leave an empty pause in its place.
  for (const name of [
    'سفارش 1 ، تکمیل‌شده ، شماره فاکتور ZV-1404-8230 ، ۹٬۰۰۰ تومان ، 0 نوع کالا',
    'سفارش 2 ، تکمیل‌شده ، ۹٬۰۰۰ تومان ، 0 نوع کالا',
  ])
    await expect.element(screen.getByRole('button', { name, exact: true })).toBeVisible();
});
