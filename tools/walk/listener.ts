/*
 * Shops by keyboard from the first screen to the end of a conversation with the support, and
 * checks what is heard. Deeds go through one Keys, which tabs to a control, acts, and fails unless
 * every part listed under told turns up in the lines heard after it. A part that begins with «
 * must be heard exactly once, any other at least once. The helpers build on each other: changeCart
 * needs both articles of fillCart, and order sets out from the cart.
 */
import type { JsonObject } from '../../app/base/json.ts';
import { Keys } from './keys.ts';
import type { Walker } from './walker.ts';

/** Somebody who sees no screen shops by keys alone, and hears all that happens. */
export async function listener(walker: Walker): Promise<void> {
  // As a screen reader does: what can be taken back stays until she is there.
  await walker.host.device.change({ accessibleNavigation: true });
  await walker.whileMoving('where things stand is seen to on the other walks', async () => {
    const keys = await Keys.at(walker.page, walker.story);
    // Any line about the focus will do: once the button has been pressed, the focus must land
    // somewhere.
    await keys.press('button', 'رد کردن', { told: ['→ '] });
    await signIn(keys);
    await fillCart(keys);
    await changeCart(keys);
    await order(keys);
    await converse(keys, walker);
  });
}

async function signIn(keys: Keys): Promise<void> {
  await keys.tab('حساب من');
  await keys.press('button', 'ورود به حساب کاربری', { told: ['ورود به حساب کاربری'] });
  await keys.write('textbox', 'شماره همراه', '09120000001');
  // No code is typed here; this press alone has to lead to the news that she is signed in.
  await keys.press('button', 'دریافت کد ورود', { told: ['« وارد حساب شدید. »'] });
}

async function fillCart(keys: Keys): Promise<void> {
  await keys.tab('جستجو');
  // Without the opening « any count fits, and it may be said more than once.
  await keys.press('button', 'حذف عکس‌دار', { told: ['محصول پیدا شد »'] });
  await keys.tab('جستجو'); // the field stands above the filters
  for (const part of ['HC-SR04', 'MB-102']) {
    // Each word must find exactly one product. Writing selects the old text first, so the second
    // word replaces the first.
    await keys.write('searchbox', /./, part, { told: ['« 1 محصول پیدا شد »'] });
    await keys.press('button', new RegExp(part), { told: [part] });
    await keys.press('button', 'افزودن به سبد', { told: ['« کالا به سبد خرید اضافه شد. »'] });
    // Hearing the part again shows that she is back at the product she came from.
    await keys.press('button', 'بازگشت', { told: [part] });
  }
}

async function changeCart(keys: Keys): Promise<void> {
  await keys.tab('سبد خرید');
  // Stops at the first such button the focus meets, that of HC-SR04; the article that remains,
  // MB-102, must then be heard.
  await keys.press('button', 'حذف', { told: ['MB-102', '« کالا از سبد این دستگاه حذف شد. »'] });
  // The offer to undo has to outlast the 700 ms pause and the way there by Tab, hence
  // accessibleNavigation at the start.
  await keys.press('button', 'بازگردانی', { told: ['HC-SR04', '« کالا به سبد این دستگاه برگشت. »'] });
}

async function order(keys: Keys): Promise<void> {
  await keys.press('button', 'ادامه خرید', { told: ['تکمیل خرید'] });
  await keys.press('button', 'ادامه', { told: ['ارسال و پرداخت'] });
  await keys.press('radio', /پرداخت اینترنتی/);
  // The same label as one step earlier; only the words heard tell the two steps apart.
  await keys.press('button', 'ادامه', { told: ['بررسی نهایی'] });
  await keys.press('checkbox', /./);
  await keys.press('button', 'ثبت سفارش', { told: ['« سفارش ثبت شد. »'] });
  await keys.press('button', 'سفارش‌های من', { told: ['سفارش‌های من'] });
  // The way back from her orders must lead to the cart, not into the finished checkout.
  await keys.press('button', 'بازگشت', { told: ['سبد خرید'] });
}

/** The support answers her, and closes the conversation while she writes. */
async function converse(keys: Keys, walker: Walker): Promise<void> {
  await keys.tab('حساب من');
  await keys.press('button', /^پیام‌های پشتیبانی/, { told: ['پیام‌های پشتیبانی'] });
  await keys.press('button', /ESP32-S3 با نمایشگر/, { told: ['گفت‌وگو با پشتیبانی'] });
  const number = await keys.page.getByText(/^گفت‌وگوی [0-9]+$/).textContent();
  const support = (service: JsonObject) =>
    walker.shopDoes(`conversations/${/[0-9]+/.exec(number ?? '')}`, service);
  const answer = 'فردا می‌فرستیم.';
  // Nobody presses a key here: the deed is the shop's, and the news must come by itself.
  await keys.hear('An answer', { told: [`« پشتیبانی زلورا: ${answer}`] }, () => support({ answer }));
  await keys.write('textbox', 'پیام', 'سپاس');
  // Writing in the field must not push the answer out of sight or cover it.
  await keys.see(keys.page.getByText(answer, { exact: true }), answer);
  await keys.press('button', 'ارسال پیام', { told: ['→ article: ', '« پیام ارسال شد. »'] });
  // Left unsent, so that the conversation closes while the focus is in the field; it must then
  // move to the group named below.
  await keys.write('textbox', 'پیام', 'راستی');
  const closed = { told: ['→ group: ادامه گفت‌وگو'] };
  await keys.hear('The end', closed, () => support({ status: 'closed' }));
}
