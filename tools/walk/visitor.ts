/*
 * Leads a walker through the application without signing in, taking pictures on the way. The steps
 * build on each other: each starts on the screen that the one before left, which is why an opened
 * layer is mostly closed with back before the next press. The reload that pretends a lost focus
 * comes last, as its effect stays with the page.
 */
import type { Walker } from './walker.ts';

/** Somebody who has just installed the application looks around, and has no account. */
export async function visitor(walker: Walker): Promise<void> {
  // The welcome must be pictured before enter, which taps this very button.
  await walker.seen('button', 'رد کردن').waitFor();
  await walker.rest();
  await walker.shoot('welcome');
  await walker.enter();
  await walker.rest(2500);
  await walker.shoot('home');
  await walker.open(/^داستان محصول/, 'story', 1800);
  await walker.back();
  await walker.open('همه دسته‌ها', 'categories');
  await walker.back();
  await walker.open('منوی فروشگاه', 'drawer');
  await walker.back();

  await walker.tab('جستجو');
  await walker.seen('listitem').nth(1).waitFor(); // the smallest phone shows no more
  await walker.rest();
  await walker.shoot('products');
  await walker.open('افزودن', 'put-into-the-cart');
  // Needs the product list still open, as it works on its first two items.
  await compare(walker);

  await walker.search('سنسور دما');
  await walker.rest(2000);
  await walker.shoot('search');
  await walker.open('فیلتر و مرتب‌سازی', 'filters');
  await walker.back();
  await walker
    .seen('listitem')
    .first()
    .tap({ position: { x: 60, y: 60 } });
  await walker.rest(2500);
  await walker.shoot('product');
  await walker.press('گزینه‌های محصول', 0);
  await walker.page.getByRole('menuitem', { name: 'نمایش کد QR کالا' }).tap();
  await walker.rest(1800);
  await walker.shoot('product-code');
  // Two steps back, for the code and for the product beneath it.
  await walker.back(2);

  // The literal types let each picture pass as a Sight; plain strings would not.
  for (const [name, picture] of [
    ['علاقه‌ها', 'favourites'],
    ['سبد خرید', 'cart'],
    ['حساب من', 'account'],
  ] as const) {
    await walker.tab(name);
    await walker.rest();
    await walker.shoot(picture);
  }
  // The loop ended on the account, and the next button is pressed in the cart.
  await walker.tab('سبد خرید');
  await walker.open('انتقال فهرست سبد با QR', 'cart-to-another-phone');
  await startBehind(walker);
}

/** The window is loaded anew while another one has the focus, such as a terminal or the developer tools. */
async function startBehind(walker: Walker): Promise<void> {
  // Runs before the page's own scripts, but only from the next load on, hence the reload.
  await walker.page.addInitScript(() => {
    document.hasFocus = () => false;
  });
  await walker.page.reload();
  await walker.tab('خانه');
}

async function compare(walker: Walker): Promise<void> {
  for (const place of [0, 1]) {
    await walker
      .seen('listitem')
      .nth(place)
      .click({ button: 'right', position: { x: 60, y: 60 } });
    await walker.page.getByRole('menuitem', { name: 'افزودن به مقایسه' }).tap();
    await walker.rest(500);
  }
  await walker.press('منوی فروشگاه', 0);
  await walker.open('مقایسه محصولات', 'comparison', 2000);
  await walker.back();
}
