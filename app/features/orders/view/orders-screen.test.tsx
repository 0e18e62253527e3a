import { expect, test } from 'vitest';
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
