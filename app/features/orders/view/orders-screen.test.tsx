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
  await expect.element(status).toBeVisible();
  // The page slides in first.
  await expect.poll(() => status.element().getBoundingClientRect().left).toBeGreaterThan(0);
});
