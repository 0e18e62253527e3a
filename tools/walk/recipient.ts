import type { Walker } from './walker.ts';

/** Of the account that shops here. */
const order = 48237;

/** Somebody to whom much comes while she does something else: none of it may move what she is about to touch. */
export async function recipient(walker: Walker): Promise<void> {
  await walker.enter();
  await walker.signIn('09120000001', 'سارا احمدی');
  await walker.shopDoes(`orders/${order}`, { status: 'shipped' });
  await walker.rest(6000); // she has been told
  await walker.press(/^اعلان‌های من/, 5000);
  await walker.shopDoes(`orders/${order}`, { status: 'completed' });
  await walker.page.getByText('وضعیت سفارش شما').first().waitFor();
  await walker.rest(2000);
  await walker.shoot('notice-arrived');
  await walker.back();

  // The message goes with her into the next product.
  await walker.tab('جستجو');
  await walker.press('افزودن', 0);
  await walker.page.getByText('اضافه شد', { exact: false }).first().waitFor();
  await walker.seen('listitem').nth(1).getByRole('button').first().tap(); // its name, which the message leaves free
  await walker.rest(2500);
  await walker.back();

  await walker.tab('سبد خرید');
  await walker.rest(4000);
  const offer = walker.seen('button', 'فعلاً نه');
  if (await offer.isVisible()) await offer.tap();
  await walker.press('ادامه خرید', 1500);
  await walker.shopDoes('releases', { version: 2 });
  await walker.host.updates.check();
  await walker.rest(17_000); // the application asks the phone every 15 s
  await walker.back();
  await walker.page.getByText('به‌روزرسانی آمادهٔ نصب است.').waitFor();
  await walker.rest();
}
