import type { Page } from 'playwright-core';
import { lureAway } from './thief.ts';
import type { Walker } from './walker.ts';

/** Somebody fills a cart, loses the network, finds it again, and orders. */
export async function buyer(walker: Walker): Promise<void> {
  const { page, host } = walker;
  await walker.enter();
  await walker.tab('جستجو');
  await walker.press('افزودن');
  await walker.signIn('09120000001', 'سارا احمدی');
  await walker.tab('جستجو');
  await walker.seen('button', 'فعلاً نه').waitFor();
  await walker.rest();
  await walker.shoot('offer-of-order-notices');
  await walker.press('فعلاً نه');
  host.network.online = false;
  await walker.whileMoving('above kept results a note says so', async () => {
    await walker.search('esp32');
    await walker.rest(3500);
  });
  await walker.shoot('without-network');
  await walker.tab('سبد خرید');
  await walker.rest();
  await walker.press('افزایش تعداد', 0);
  await walker.open('تغییرات سبد پس از اتصال هماهنگ می‌شوند.', 'cart-status');
  await walker.back();
  host.network.online = true;
  await order(walker);

  const newer = await page.context().newPage();
  await newer.goto(page.url());
  await newer.getByRole('navigation').waitFor();
  const wayBack = (window: Page) => window.getByRole('link', { name: 'ادامه در همین پنجره' });
  await wayBack(page).waitFor();
  await walker.shoot('moved-to-another-window');
  await wayBack(page).tap();
  await page.getByRole('navigation').waitFor();
  await wayBack(newer).waitFor(); // a window that is just turning to another page may never close
}

/** From the cart, in which something lies, to the paid order. */
async function order(walker: Walker): Promise<void> {
  const { page } = walker;
  await walker.rest(3000); // the cart and the shop agree again
  await walker.open('ادامه خرید', 'checkout-address', 1500);
  await walker.open('ادامه', 'checkout-delivery', 1500);
  await page.getByText('پرداخت اینترنتی').tap();
  await walker.rest(800); // two taps in one place and in a row would count as a hasty one
  await walker.open('ادامه', 'checkout-review', 1500);
  await walker.seen('checkbox').tap();
  await walker.open('ثبت سفارش', 'order-placed', 1500);
  await walker.open('پرداخت سفارش', 'payment', 1500);
  await lureAway(page);
  await walker.back();
  await walker.press('پرداخت سفارش', 1500);
  await page.frameLocator('iframe').getByRole('button', { name: 'پرداخت', exact: true }).tap();
  await page.getByText('در حال آماده‌سازی', { exact: true }).waitFor();
  await walker.open('سفارش‌های من', 'orders-after-payment', 1500);
}
