/*
 * Drives the shop's information pages inside a whole store scene, by the roles and texts that a
 * shopper meets, and checks what reaches the device. Each test opens a scene of its own.
 */
import { expect, test } from 'vitest';
import { openStore } from '../../../screens/store/store-scene.testing.tsx';

test('the shopper calls the shop, copies its hours and reads what it says of itself', async () => {
  const { screen, goTo, device } = await openStore();
  await goTo('حساب من');
  await screen.getByRole('button', { name: /^درباره و تماس با ما/ }).click();
  await screen.getByRole('button', { name: /^فروش و پیگیری سفارش/ }).click();
  // The click handler doesn't wait for the opening, so the list is polled. Its single entry also
  // shows that one tap opens once.
  await expect.poll(() => device.opened).toEqual(['tel:+982100000000']);
  await screen.getByRole('button', { name: /^ساعت پاسخ‌گویی/ }).click();
  await expect.element(screen.getByText('کپی شد')).toBeVisible();
  expect(device.clipboard).toContain('شنبه');
  await screen.getByRole('tab', { name: 'درباره ما' }).click();
  await expect.element(screen.getByText(/^زلورا قطعه و ابزار/)).toBeVisible();
});

test('the rates are there with the marks of the shop', async () => {
  const { screen, stack } = await openStore();
  const { StoreRatesScreen } = await import('./store-rates-screen.tsx');
  stack.open({ view: () => <StoreRatesScreen /> });
  await expect.element(screen.getByText('دلار آمریکا')).toBeVisible();
  await expect.element(screen.getByText('نیازمند بازبینی')).toBeVisible();
  await expect.element(screen.getByText(/^۱۲۹٬۵۰۰/)).toBeVisible();
  // `Rates` shows this notice above rates that are not live, so its absence proves that a reading
  // has succeeded.
  await expect.element(screen.getByText(/^آخرین اطلاعات ذخیره‌شده/)).not.toBeInTheDocument();
});
