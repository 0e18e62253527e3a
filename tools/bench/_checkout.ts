import type { SignedInPhone } from './_large-account.ts';

/** Long enough for a step to open and for all that comes with it. */
export const stepMs = 2500;

/** To the step before the last one, where everything is chosen. */
export async function goToDelivery(phone: SignedInPhone): Promise<void> {
  const { page } = phone;
  await page.getByRole('navigation').getByText('سبد خرید', { exact: true }).dispatchEvent('click');
  await press(phone, 'ادامه خرید');
  const name = page.getByLabel('نام خانوادگی *').filter({ visible: true });
  if (await name.count()) await name.fill('احمدی');
  await press(phone, 'ادامه');
  await page.getByRole('radio', { name: 'پرداخت اینترنتی' }).dispatchEvent('click');
  await page.waitForTimeout(stepMs);
}

export async function press({ page }: SignedInPhone, name: string): Promise<void> {
  const button = page.getByRole('button', { name, exact: true }).filter({ visible: true }).first();
  await button.waitFor();
  await button.dispatchEvent('click');
  await page.waitForTimeout(stepMs);
}

/** From there to the page of the bank. */
export async function goToBank(phone: SignedInPhone): Promise<void> {
  await press(phone, 'ادامه');
  await phone.page.locator('input[type=checkbox]:visible').dispatchEvent('click');
  await phone.page.waitForTimeout(stepMs);
  await press(phone, 'ثبت سفارش');
  await press(phone, 'پرداخت سفارش');
  await phone.page.locator('iframe').waitFor();
}
