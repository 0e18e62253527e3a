import { expect, test, vi } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import { createBrowserTestPlatform } from '../../../platform/browser-test-platform.testing.ts';
import { openHub } from '../../../screens/open-hub.testing.tsx';
import { AddressesScreen } from './addresses-screen.tsx';

const billing = {
  ...{ first_name: 'آوا', last_name: 'راد', phone: '09121234567', email: 'ava@example.com' },
  ...{ country: 'IR', state: 'THR', city: 'تهران', address_1: 'خیابان گلستان', postcode: '1457893210' },
};

test('a save without an answer is told of, compared with the account and sent again only when the shopper wants it', async () => {
  const { screen, stack, hub } = await openHub(await createBrowserTestPlatform({ account: 'new' }), {
    heals: false,
  });
  await hub.auth.saveProfile({ billing });
  const save = vi.spyOn(hub.auth, 'saveProfile');
  const left = stack.push({
    view: () => <AddressesScreen addressMap={null} section="billing" locations />,
  });
  const press = (name: string) => screen.getByRole('button', { name, exact: true }).click();
  await screen.getByLabelText('شهر').fill('کرج');
  const news = screen.getByRole('status').element();
  save.mockRejectedValueOnce(new ConnectionError('Offline'));
  await press('ذخیره نشانی');
  // A screen reader hears only of news in what it already knows: the same element, also after the next reading.
  await expect.poll(() => news.textContent).toContain('نتیجه ذخیره مشخص نیست.');
  await press('بررسی نتیجه ذخیره');
  await expect.poll(() => news.textContent).toContain('مقایسه و ادامه ویرایش');
  expect(news.textContent).not.toContain('نتیجه ذخیره مشخص نیست.');
  expect(news.isConnected).toBe(true);

  await press('مقایسه و ادامه ویرایش');
  const dialog = screen.getByRole('dialog');
  await expect.poll(() => dialog.element().textContent).toContain('درخواست قبلیکرجمقدار فعلی حسابتهران');
  await press('ادامه ویرایش');
  await expect.element(dialog).not.toBeInTheDocument();
  expect([news.textContent, save.mock.calls.length]).toEqual(['', 1]);

  await press('بازگشت');
  await press('ادامه ویرایش');
  await expect.element(dialog).not.toBeInTheDocument();
  await press('ذخیره نشانی');
  await expect.element(screen.getByText('نشانی ذخیره شد.')).toBeVisible();
  expect(save).toHaveBeenLastCalledWith({ billing: { city: 'کرج' } });
  await press('بازگشت');
  await left;
});
