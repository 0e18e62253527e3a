/*
 * Leads one page through the application in a single fixed order and has a picture taken wherever
 * a screen has settled. The page is touched through Playwright locators, while the host plays the
 * phone around it: the back key, the network, files, links and the choices of an account. The
 * helpers start from a certain screen, and the steps after them rely on where they end. Cart,
 * signed-in account and open page carry over from one step to the next, so moving a step changes
 * what later ones find. A wait or tap that finds nothing rejects after Playwright's timeout, and
 * as nothing here catches it, the walk ends there.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { buildSettings } from '../app/base/build-settings.ts';
import { answerCommand } from '../host/commands.ts';
import type { Host } from '../host/host.ts';
import { PeerApplication } from '../host/peer-application.ts';

/** Gives the picture of the present screen a name. */
export type Shoot = (name: string) => Promise<void>;

/** One shopper's way through the whole application, by what a person sees and does. */
export async function walk(page: Page, host: Host, shoot: Shoot): Promise<void> {
  // Hidden elements are filtered out because Playwright refuses to act on a locator that matches
  // several elements. A name given as text matches any part of the accessible name, whatever its
  // case; a pattern with ^ ties it to the beginning.
  const seen = (role: 'button' | 'listitem' | 'searchbox' | 'heading', name?: string | RegExp) =>
    page.getByRole(role, name === undefined ? {} : { name }).filter({ visible: true });
  // Looks only inside the navigation and for the whole text, so that the same words in a page's
  // heading or buttons are not touched.
  const tab = (name: string) => page.getByRole('navigation').getByText(name, { exact: true }).tap();
  /** Long enough for a page to open and for its pictures to come. */
  const settle = (ms = 1200) => page.waitForTimeout(ms);

  // The button doubles as the sign that the welcome has appeared. Its picture has to be taken
  // before the tap, which dismisses it.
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
  // Counting starts at 0, so this waits for the fourth visible item: the list is then filled, not
  // just begun, before it is pictured.
  await seen('listitem').nth(3).waitFor();
  await settle();
  await shoot('products');
  const first = seen('listitem').first();
  await first.getByRole('button', { name: 'افزودن', exact: true }).tap();
  await settle();
  await shoot('put-into-the-cart');

  // Puts the first two products into the comparison. The right mouse button opens the item's menu
  // here, and a point 60 pixels from its upper left corner is pressed in place of the centre,
  // which is Playwright's default.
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

  // Search fields that are readonly are passed over, since Playwright can only fill one that is
  // editable.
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
  await seen('button', 'گزینه‌های محصول').tap();
  await page.getByRole('menuitem', { name: 'نمایش کد QR کالا' }).tap();
  await settle(1800);
  await shoot('product-code');
  await host.device.back();
  await settle(500);
  await host.device.back();
  await settle();
  // Leaves the board's page open, and the button of the next step is pressed there. That is why
  // two steps back follow the picture of the downloads: one from the downloads, one from the
  // product.
  await boardTexts(page, shoot);
  await seen('button', /^برگهٔ مشخصات فنی/).tap();
  await settle(2000);
  await shoot('downloads');
  await host.device.back();
  await settle(500);
  await host.device.back();
  await settle();
  // Ends on a product's page as well, so one step back brings the list again.
  await missingContent(page, shoot);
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
  await tab('سبد خرید');
  await seen('button', 'انتقال فهرست سبد با QR').tap();
  await settle();
  await shoot('cart-to-another-phone');
  await host.device.back();
  await settle(500);
  // Up to here the pictures are those of a guest. The account and its addresses need somebody
  // signed in, and signIn expects the account's tab to be open.
  await tab('حساب من');
  await signIn(page, '09120000001', 'سارا احمدی', shoot);
  await shoot('signed-in');
  await account(page, host, shoot);
  await addresses(page, host, shoot);

  // The settings stay open below everything up to the picture of the update: each part in between
  // comes back to them, and the second of the last two steps back leaves them.
  await seen('button', 'منوی فروشگاه').tap();
  await page.getByRole('button', { name: 'تنظیمات', exact: true }).filter({ visible: true }).tap();
  await settle();
  await shoot('settings');
  await seen('button', 'دریافت فهرست از دستگاه دیگر').tap();
  await settle();
  await shoot('list-from-another-phone');
  await host.device.back();
  await settle(500);
  await seen('button', /^دریافت کالا با بلوتوث/).tap();
  await seen('button', 'شروع جست‌وجو').tap();
  await settle();
  await shoot('product-from-a-phone-nearby');
  await host.device.back();
  await settle(500);
  await page.getByRole('switch', { name: 'وضعیت و فهرست سفارش‌ها' }).tap();
  await settle();
  await shoot('widgets-of-the-home-screen');
  await catalogFile(page, host, shoot);
  await pairing(page, host, shoot);
  await seen('button', /^به‌روزرسانی برنامه/).tap();
  await settle();
  await shoot('update');
  await host.device.back();
  await settle(500);
  await host.device.back();
  await settle(500);

  await tab('جستجو');
  // The network goes before the search text is entered, so the search itself has to cope without
  // it. It stays away while the cart is changed, too.
  host.network.online = false;
  await page.locator('input[type=search]:not([readonly])').filter({ visible: true }).fill('esp32');
  await settle(3500);
  await shoot('without-network');
  await tab('سبد خرید');
  await seen('button', 'فعلاً نه').waitFor();
  await settle();
  await shoot('offer-of-order-notices');
  await seen('button', 'فعلاً نه').tap();
  // Changing a quantity while offline gives the cart something that is still to be sent. The
  // button pressed next, which speaks of such changes, leads to the cart's status.
  await seen('button', 'افزایش تعداد').first().tap();
  await seen('button', 'تغییرات سبد پس از اتصال هماهنگ می‌شوند.').tap();
  await settle();
  await shoot('cart-status');
  await host.device.back();
  // Must come before the order: that one begins with a wait in which the cart and the shop come to
  // agree again.
  host.network.online = true;
  await order(page, shoot);

  // A second page in the same browser context shares its storage with the first. Once it runs, the
  // first one offers a link to go on there, and the walk takes it because everything after this
  // still uses the first page.
  const newer = await page.context().newPage();
  await newer.goto(page.url());
  await newer.getByRole('navigation').waitFor();
  const back = page.getByRole('link', { name: 'ادامه در همین پنجره' });
  await back.waitFor();
  await shoot('moved-to-another-window');
  await back.tap();
  await page.getByRole('navigation').waitFor();
  // Signs out the shopper who has been signed in since the account's tab, and ends with the merged
  // account signed in. The administration then begins with signing out again, so the two cannot
  // simply change places.
  await accountMerge(page, host, shoot);
  await administration(page, host, shoot);
}

/** From the account tab. The code comes in a message that the phone reads by itself. */
async function signIn(page: Page, phone: string, name: string, shoot?: Shoot): Promise<void> {
  // The greeting with the given name is what proves the sign-in, so the name has to belong to the
  // phone number. No code is typed here. Without a shoot, the picture of the form is left out.
  await page.getByRole('button', { name: 'ورود به حساب کاربری' }).tap();
  await page.getByLabel('شماره همراه').fill(phone);
  await page.waitForTimeout(500);
  await shoot?.('sign-in');
  await page.getByRole('button', { name: 'دریافت کد ورود' }).tap();
  await page.getByText(`سلام، ${name}`).waitFor();
  await page.waitForTimeout(5000); // until the message has gone
}

async function signOut(page: Page): Promise<void> {
  await page.getByRole('navigation').getByText('حساب من', { exact: true }).tap();
  // Three taps: the list of sessions, signing out this device, and the confirmation. The last name
  // is a pattern closed at both ends, because as plain text it would also match the button before
  // it, which begins with the same word.
  for (const name of [/^نشست‌ها/, 'خروج این دستگاه', /^خروج$/]) {
    await page.getByRole('button', { name }).filter({ visible: true }).first().tap();
    await page.waitForTimeout(800);
  }
}

/** The shopper has signed in with Google before, and makes one account of that one and her own. */
async function accountMerge(page: Page, host: Host, shoot: Shoot): Promise<void> {
  const press = async (name: string, ms = 2500) => {
    await page.getByRole('button', { name, exact: true }).filter({ visible: true }).tap();
    await page.waitForTimeout(ms);
  };
  await signOut(page);
  // The account to be chosen is laid ready before the button that asks for it is pressed. That
  // press then waits 0 ms, as the greeting is awaited right after it.
  host.phone.googleChoices.push('nima@mail.example');
  await press('ورود به حساب کاربری', 500);
  await press('ادامه با Google', 0);
  await page.getByText('سلام، نیما صادقی').waitFor();
  await page.waitForTimeout(5000); // until the message has gone
  await press('تأیید شماره همراه', 1500);
  // The same number with which the walk signed in earlier. It therefore belongs to another account
  // already, and this is what brings up the offer to merge the two.
  await page.getByRole('textbox', { name: 'شماره همراه' }).filter({ visible: true }).fill('09120000001');
  await press('دریافت کد تأیید');
  await press('تأیید و اتصال شماره');
  await shoot('phone-of-another-account');
  await press('ادغام حساب‌ها');
  await shoot('merge-of-accounts');
  const consent = page.getByRole('checkbox').filter({ visible: true });
  await consent.tap();
  await shoot('merge-for-the-last-word');
  await press('تأیید ادغام');
  await shoot('accounts-merged');
  await press('ادامه خرید');
}

/** What belongs to the account besides its addresses; from its tab, and back. */
async function account(page: Page, host: Host, shoot: Shoot): Promise<void> {
  // Takes the first visible match, as lists hold several entries that fit one pattern. Each open
  // that leads to a new page needs its own back further down, or the next name is sought on the
  // wrong page.
  const open = async (name: string | RegExp, picture: string) => {
    await page.getByRole('button', { name }).filter({ visible: true }).first().tap();
    await page.waitForTimeout(1200);
    await shoot(picture);
  };
  const back = async () => {
    await host.device.back();
    await page.waitForTimeout(500);
  };
  await open(/^سفارش‌های من/, 'orders');
  await open(/^سفارش [0-9]/, 'order');
  await back();
  await back();
  await open(/^اعلان‌های من/, 'notifications');
  await back();
  await open(/^نشست‌ها/, 'devices');
  await back();
  await open(/^پیام‌های پشتیبانی/, 'messages');
  await open(/ESP32-S3 با نمایشگر/, 'conversation');
  await back();
  await open('پیام تازه', 'new-conversation');
  await back();
  await back();
  await open(/^ساخت برد PCB/, 'board-request');
  await open('ادامه', 'board-file');
  // The file has to exist and be at hand before the button that chooses it is pressed. It holds
  // just the word «board» under the name of a zip archive, and the picture after submitting is the
  // one of the faults.
  const file = join(host.folder.temporary, 'Thermostat-Gerber.zip');
  writeFileSync(file, 'board');
  host.phone.filesAtHand.push(file);
  await open('انتخاب فایل', 'board-file-chosen');
  await open('ادامه', 'board-review');
  await open('تأیید و ثبت درخواست', 'board-faults');
  // Three steps back, for the review, the file and the request itself. The next button stands on
  // the account's tab.
  await back();
  await back();
  await back();
  await open(/^تأمین قطعات/, 'parts-request');
  await back();
  await open(/^درخواست‌های من/, 'requests');
  await back();
  await open(/^درباره و تماس با ما/, 'contact');
  await page.getByRole('tab', { name: 'درباره ما' }).tap();
  await page.waitForTimeout(800);
  await shoot('about');
  await back();
  // Opens the rates by a link from outside instead of a button. The account's tab is tapped at the
  // end, since the addresses start from there.
  await answerCommand(host, ['link', `https://${buildSettings.webAppHost}/#store-rates`]);
  await page.waitForTimeout(1200);
  await shoot('rates');
  await back();
  await page.getByRole('navigation').getByText('حساب من', { exact: true }).tap();
}

/** In the settings: the offline catalog leaves as a file, and comes back as if another phone had sent it. */
async function catalogFile(page: Page, host: Host, shoot: Shoot): Promise<void> {
  const press = (name: string) => page.getByRole('button', { name, exact: true }).tap();
  const shared = page.getByText('فایل به برنامهٔ انتخاب‌شده تحویل داده شد.');
  await press('ارسال فهرست آفلاین');
  // Waits for whichever comes first: the message that the file was handed over, or the button that
  // has to fetch the catalog before. isVisible answers at once without waiting, so the question in
  // the next line makes sense only after this.
  await shared.or(page.getByRole('button', { name: 'دریافت', exact: true })).waitFor();
  if (!(await shared.isVisible())) await press('دریافت');
  await shared.waitFor();
  await shoot('catalog-handed-over');
  const folder = join(host.folder.path, 'Shared');
  // The file that was just shared is taken from the host's folder and handed back to the
  // application, which receives it like one from elsewhere.
  const file = readdirSync(folder).findLast((name) => name.endsWith('.catalog')) ?? '';
  await answerCommand(host, ['receive', join(folder, file)]);
  await page.getByRole('button', { name: 'مشاهدهٔ فهرست' }).waitFor();
  await page.waitForTimeout(500);
  await shoot('catalog-received');
  await press('مشاهدهٔ فهرست');
  await page.waitForTimeout(1000);
  await shoot('catalog-of-another-phone');
  await host.device.back();
  await page.waitForTimeout(500);
}

/** From the settings: another application on the phone pairs with this one. */
async function pairing(page: Page, host: Host, shoot: Shoot): Promise<void> {
  const button = (name: string | RegExp) => page.getByRole('button', { name }).filter({ visible: true });
  const peer = new PeerApplication();
  await button(/^اتصال به برنامه‌های دیگر/).tap();
  await page.getByLabel('کلید موقت برنامهٔ مقابل').fill(peer.key);
  await page.getByRole('switch', { name: 'اجازهٔ پیشنهاد تنظیمات' }).tap();
  await page.waitForTimeout(1200);
  await shoot('pairing');
  await button('شروع نشست').tap();
  // The port is known only once the session has started, so it is read from the status: the first
  // run of digits in it, such as 45123, becomes the number the peer joins.
  const status = await page.getByText(/^در انتظار اتصال روی درگاه/).textContent();
  await peer.join(Number(/[0-9]+/.exec(status ?? '')?.[0]));
  await peer.ready;
  await peer.ask({ op: 'product', product_id: '1001' });
  // Not awaited on purpose: the application first asks the person, and the button that answers is
  // tapped only below. Waiting here would keep the walk from ever reaching it.
  void peer.ask({ op: 'set', key: 'haptics', value: false });
  await button('رد درخواست').waitFor();
  await page.waitForTimeout(500);
  await shoot('another-application');
  await button('رد درخواست').tap();
  await host.device.back();
  await page.waitForTimeout(500);
  peer.close();
}

/** From the account tab of somebody who is signed in, and back. */
async function addresses(page: Page, host: Host, shoot: Shoot): Promise<void> {
  const press = async (name: string | RegExp, ms = 1200) => {
    await page.getByRole('button', { name }).filter({ visible: true }).first().tap();
    await page.waitForTimeout(ms);
  };
  await press(/^مشخصات من/);
  await press('نشانی‌های من');
  await shoot('addresses');
  await press(/^خانه تهران/);
  await shoot('address');
  await press('تغییر نقطه', 2500);
  await shoot('address-on-the-map');
  // The names only count the four steps back, from the map on top down to the profile, which ends
  // on the account's tab.
  for (const _ of ['map', 'address', 'addresses', 'profile']) {
    await host.device.back();
    await page.waitForTimeout(500);
  }
}

/** From the cart, in which something lies, to the paid order. */
async function order(page: Page, shoot: Shoot): Promise<void> {
  const press = async (name: string, picture: string) => {
    await page.getByRole('button', { name, exact: true }).filter({ visible: true }).tap();
    await page.waitForTimeout(1500);
    await shoot(picture);
  };
  await page.waitForTimeout(3000); // the cart and the shop agree again
  await press('ادامه خرید', 'checkout-address');
  await press('ادامه', 'checkout-delivery');
  await page.getByText('پرداخت اینترنتی').tap();
  await page.waitForTimeout(600); // two taps in one place and in a row would count as a hasty one
  await press('ادامه', 'checkout-review');
  await page.getByRole('checkbox').filter({ visible: true }).tap();
  await press('ثبت سفارش', 'order-placed');
  await press('پرداخت سفارش', 'payment');
  // The payment page lies in a frame, and locators of the page do not look into frames. The text
  // awaited next stands outside it and shows that the payment has reached the order.
  await page.frameLocator('iframe').getByRole('button', { name: 'پرداخت', exact: true }).tap();
  await page.getByText('در حال آماده‌سازی', { exact: true }).waitFor();
  await press('سفارش‌های من', 'orders-after-payment');
}

/** One of the shop's own people takes over the phone, and corrects a rate and a title where they stand. */
async function administration(page: Page, host: Host, shoot: Shoot): Promise<void> {
  const press = async (name: string | RegExp) => {
    await page.getByRole('button', { name }).filter({ visible: true }).first().tap();
    await page.waitForTimeout(800);
  };
  // Finds a value by its description for screen readers, and presses it with the right button,
  // which opens its editor. The text field is awaited because the callers take a picture or type
  // at once.
  const hold = async (hint: string) => {
    const value = page.locator(`[aria-description="${hint}"]`).filter({ visible: true }).first();
    await value.click({ button: 'right' });
    await page.getByRole('textbox').filter({ visible: true }).first().waitFor();
    await page.waitForTimeout(500);
  };
  await signOut(page);
  await signIn(page, '09120000003', 'مینا کریمی');
  await answerCommand(host, ['link', `https://${buildSettings.webAppHost}/#store-rates`]);
  await hold('ویرایش نرخ ارز');
  await shoot('rate-editor');
  await page.getByLabel('نرخ هر واحد به تومان').fill('۱۳۲۰۰۰');
  await press('بازبینی');
  await shoot('rate-for-the-last-word');
  await press('ثبت تغییر');
  // Taken before the confirmation is awaited, to catch the change on its way. Only the text after
  // it tells that the shop has accepted the rate.
  await shoot('rate-under-way');
  await page.getByText('تغییر در فروشگاه تأیید شد.').waitFor();
  await host.device.back();
  // openProduct types into the search field of the products' page, so their tab has to be open
  // first.
  await page.getByRole('navigation').getByText('جستجو', { exact: true }).tap();
  await openProduct(page, 'UNO-R3-SMD');
  await hold('ویرایش عنوان کالا');
  await shoot('title-editor');
  await press('بستن');
  await managePhotos(page, shoot);
}

/** From a product's page, as one of the shop's own people, to how its photos are chosen and arranged. */
async function managePhotos(page: Page, shoot: Shoot): Promise<void> {
  // What lies on top stands last.
  const press = async (name: string | RegExp) => {
    await page.getByRole('button', { name }).filter({ visible: true }).last().tap();
    await page.waitForTimeout(1200);
  };
  await press(/^تصویر 1 از/);
  await press('گزینه‌های تصویر');
  await page.getByRole('menuitem', { name: 'انتخاب به‌عنوان پیش‌فرض' }).tap();
  await page.waitForTimeout(1500);
  await shoot('photo-manager');
  // Leads to the question for the last word, not yet to a saved change. The walk pictures it and
  // goes back without confirming.
  await press('ثبت تغییرها');
  await shoot('photos-for-the-last-word');
  await press('بازگشت');
  await press('اولویت عکاسی');
  await shoot('photo-priority');
  await press('بستن');
  await press('بستن تصاویر');
}

/** What is to be read about a board: its sample program and its pins. */
async function boardTexts(page: Page, shoot: Shoot): Promise<void> {
  await openProduct(page, 'UNO-R3-SMD');
  await photos(page, shoot);
  for (const [name, picture] of [
    ['راه‌اندازی', 'description'],
    ['پین‌آوت برد', 'pinout'],
  ] as const) {
    const heading = page.getByRole('heading', { name });
    // The pins come when their place does.
    for (; (await heading.count()) === 0; await page.waitForTimeout(200)) await page.mouse.wheel(0, 600);
    await heading.evaluate((element) => element.scrollIntoView());
    await page.waitForTimeout(1000);
    await shoot(picture);
  }
}

/** From a product's page and back. */
async function photos(page: Page, shoot: Shoot): Promise<void> {
  const press = async (name: string, ms = 1000) => {
    await page.getByRole('button', { name, exact: true }).filter({ visible: true }).tap();
    await page.waitForTimeout(ms);
  };
  // The whole name must match, with its count of two photos. Otherwise the shorter name pressed
  // next, which is the end of this one, would fit both buttons.
  await press('تصویر 1 از 2؛ بزرگ‌نمایی', 2000);
  await shoot('gallery');
  await press('بزرگ‌نمایی');
  await press('نمایش نقشهٔ پین‌ها');
  await shoot('pins-over-a-photo');
  await press('گزارش اشکال تصویر');
  await page.getByLabel('توضیح اشکال').fill('جای پایه‌ها در عکس درست نیست.');
  await shoot('photo-report');
  await press('ارسال گزارش');
  await press('بستن');
  await press('بستن تصاویر');
}

/** The shop is asked for the pins of a board that nobody has written down. */
async function missingContent(page: Page, shoot: Shoot): Promise<void> {
  await openProduct(page, 'LEONARDO-R3');
  const ask = page.getByRole('button', { name: 'درخواست تکمیل اطلاعات' });
  for (; (await ask.count()) === 0; await page.waitForTimeout(200)) await page.mouse.wheel(0, 600);
  await ask.tap();
  const taken = page.getByText('درخواست شما ثبت شد.');
  await taken.waitFor();
  // Moves the message to the middle of the screen, so that the picture shows what surrounds it.
  await taken.evaluate((element) => element.scrollIntoView({ block: 'center' }));
  await page.waitForTimeout(500);
  await shoot('missing-content');
}

/** From the page of products, by the part number. */
async function openProduct(page: Page, part: string): Promise<void> {
  // Filling replaces the text of an earlier search. The tap then waits for an item that contains
  // the part number, so a result still left from before is not opened by mistake.
  await page.locator('input[type=search]:not([readonly])').filter({ visible: true }).fill(part);
  await page
    .getByRole('listitem')
    .filter({ visible: true, hasText: part })
    .first()
    .tap({ position: { x: 60, y: 60 } });
}
