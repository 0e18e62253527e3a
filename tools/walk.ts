import type { Page } from 'playwright-core';
import type { Host } from '../host/host.ts';

/** Gives the picture of the present screen a name. */
export type Shoot = (name: string) => Promise<void>;

/** One shopper's way through the whole application, by what a person sees and does. */
export async function walk(page: Page, host: Host, shoot: Shoot): Promise<void> {
  const seen = (role: 'button' | 'listitem' | 'searchbox' | 'heading', name?: string | RegExp) =>
    page.getByRole(role, name === undefined ? {} : { name }).filter({ visible: true });
  const tab = (name: string) => page.getByRole('navigation').getByText(name, { exact: true }).tap();
  /** Long enough for a page to open and for its pictures to come. */
  const settle = (ms = 1200) => page.waitForTimeout(ms);

  await seen('button', 'رد کردن').waitFor();
  await settle();
  await shoot('welcome');
  await seen('button', 'رد کردن').tap();

  await page.getByRole('navigation').waitFor();
  await seen('heading', 'دسته‌بندی محصولات').waitFor({ state: 'attached' });
  await settle(2500);
  await shoot('home');
  await seen('button', /^داستان محصول/)
    .first()
    .tap();
  await settle(1800);
  await shoot('story');
  await host.device.back();
  await settle(500);
  await seen('button', 'همه دسته‌ها').tap();
  await settle();
  await shoot('categories');
  await host.device.back();
  await settle(500);
  await seen('button', 'منوی فروشگاه').tap();
  await settle();
  await shoot('drawer');
  await host.device.back();
  await settle(500);

  await tab('جستجو');
  await seen('listitem').nth(3).waitFor();
  await settle();
  await shoot('products');
  const first = seen('listitem').first();
  await first.getByRole('button', { name: 'افزودن', exact: true }).tap();
  await settle();
  await shoot('put-into-the-cart');

  for (const place of [0, 1]) {
    await seen('listitem')
      .nth(place)
      .click({ button: 'right', position: { x: 60, y: 60 } });
    await page.getByRole('menuitem', { name: 'افزودن به مقایسه' }).tap();
    await settle(500);
  }
  await seen('button', 'منوی فروشگاه').tap();
  await seen('button', 'مقایسه محصولات').tap();
  await settle(2000);
  await shoot('comparison');
  await host.device.back();
  await settle(500);

  await page.locator('input[type=search]:not([readonly])').filter({ visible: true }).fill('سنسور دما');
  await settle(2000);
  await shoot('search');
  await seen('button', 'فیلتر و مرتب‌سازی').first().tap();
  await settle();
  await shoot('filters');
  await host.device.back();
  await settle(500);

  await seen('listitem')
    .first()
    .tap({ position: { x: 60, y: 60 } });
  await settle(2500);
  await shoot('product');
  await host.device.back();
  await settle();

  for (const [name, picture] of [
    ['علاقه‌ها', 'favourites'],
    ['سبد خرید', 'cart'],
    ['حساب من', 'account'],
  ] as const) {
    await tab(name);
    await settle();
    await shoot(picture);
  }
  await seen('button', 'منوی فروشگاه').tap();
  await seen('button', 'تنظیمات').tap();
  await settle();
  await shoot('settings');
  await host.device.back();
  await settle(500);

  await tab('جستجو');
  host.network.online = false;
  await page.locator('input[type=search]:not([readonly])').filter({ visible: true }).fill('esp32');
  await settle(3500);
  await shoot('without-network');
  host.network.online = true;

  const newer = await page.context().newPage();
  await newer.goto(page.url());
  await newer.getByRole('navigation').waitFor();
  const back = page.getByRole('link', { name: 'ادامه در همین پنجره' });
  await back.waitFor();
  await shoot('moved-to-another-window');
  await back.tap();
  await page.getByRole('navigation').waitFor();
}
