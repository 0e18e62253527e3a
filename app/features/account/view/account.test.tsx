/*
 * Drives the store from the account tab through one scenario: saving the names, opening the orders
 * page, then signing this device out. The steps share one scene and depend on their order: the new
 * greeting is checked after the profile page has closed itself, and the sign-out comes last
 * because it ends the session that the earlier steps need.
 */
import { expect, test } from 'vitest';
import { openStore } from '../../../screens/store/store-scene.testing.tsx';

test('the account tab greets the shopper; her names change for every page; signing out here ends all of it', async () => {
  const { screen, goTo, hub } = await openStore({ account: 'new' });
  await goTo('حساب من');
  await expect.element(screen.getByRole('heading', { name: 'سلام، خریدار' })).toBeVisible();
  await screen.getByRole('button', { name: 'مشخصات من', exact: true }).click();
  // ProfileState trims what it sends, so the greeting further down has the bare name.
  await screen.getByLabelText('نام نمایشی').fill(' نگار ');
  await screen.getByLabelText('نام خانوادگی').fill('');
  await screen.getByRole('button', { name: 'ذخیره مشخصات' }).click();
  await expect.element(screen.getByText('مشخصات حساب ذخیره شد.')).toBeVisible();
  await expect.element(screen.getByRole('heading', { name: 'سلام، نگار' })).toBeVisible();

  const orders = screen.getByRole('button', { name: /^سفارش‌های من/ });
  await orders.click();
  await expect.element(screen.getByText('هنوز سفارشی ثبت نکرده‌اید')).toBeVisible();
  await screen.getByRole('button', { name: 'بازگشت' }).last().click();

  await screen.getByRole('button', { name: 'نشست‌ها', exact: true }).click();
  const leave = screen.getByRole('button', { name: 'خروج این دستگاه' });
  await leave.click();
  await screen.getByRole('button', { name: 'بازگشت' }).last().click();
  // Going back from the question must leave the account open; the next click asks again.
  expect(hub.auth.hasAccount).toBe(true);
  await leave.click();
  await screen.getByRole('button', { name: 'خروج', exact: true }).click();
  await expect.element(screen.getByText('از حساب خارج شدید.')).toBeVisible();
  await expect.element(screen.getByRole('button', { name: 'ورود به حساب کاربری' })).toBeVisible();
});
