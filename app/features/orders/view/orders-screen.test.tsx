import { expect, test, vi } from 'vitest';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { openHub } from '../../../screens/hub-scene.testing.tsx';

test('who has not ordered yet is led to the products', async () => {
  const { state, screen, stack, pages } = await openHub(await createBrowserTestPlatform({ account: 'new' }));
  void pages.open({ kind: 'orders' });
  await expect.element(screen.getByText('هنوز سفارشی ثبت نکرده‌اید')).toBeVisible();
  await screen.getByRole('button', { name: 'دیدن محصولات' }).click();
  expect(state.tab).toBe(StoreTab.products);
  expect(stack.canPop).toBe(false);
});

test('an order with a word that never ends keeps the others within the screen', async () => {
  const { state, screen, pages } = await openHub(await createBrowserTestPlatform({ account: 'new' }));
  const endless = 'W'.repeat(400);
  vi.spyOn(state.auth, 'orders').mockResolvedValue({
    items: [
      { id: 1, status: endless, invoice_number: endless },
      { id: 2, status: 'completed' },
    ],
  });
  void pages.open({ kind: 'orders' });
  const status = screen.getByText('تکمیل‌شده');
  await expect.element(status).toBeVisible();
  // The page slides in first.
  await expect.poll(() => status.element().getBoundingClientRect().left).toBeGreaterThan(0);
});
