/*
 * Holds back a picture until the screen shows the words that belong to its name. The caller gives
 * a name, waitForSight looks up its words and has isSeen try them inside the page until they are
 * found or time runs out. isSeen picks the layer on top, answers no while that is awaited or
 * moving, and only then compares texts. Nothing is kept between tries, so each one judges the
 * screen afresh.
 */
import type { Page } from 'playwright-core';

/** What tells that a picture shows what it is named after: words on what lies on top, or the name of a control there. */
const sights = {
  // The visitor
  welcome: 'خوش آمدید',
  home: 'دسته‌بندی محصولات',
  story: 'بستن داستان',
  categories: 'بردهای توسعه',
  drawer: 'درباره و تماس با ما',
  products: 'همه محصولات',
  'put-into-the-cart': 'اضافه شد',
  comparison: 'مقایسه محصولات',
  search: 'محصول پیدا شد',
  filters: 'فقط کالاهای موجود',
  product: 'انتخاب مدل',
  'product-code': 'کپی پیوند',
  favourites: 'علاقه‌ها همراه حساب شما',
  cart: 'جمع کالاها',
  account: 'حساب کاربری',
  'cart-to-another-phone': 'انتخاب کالاها',
  // The reader
  gallery: 'بستن تصاویر',
  'pins-over-a-photo': 'IOREF',
  'photo-report': 'توضیح اشکال',
  description: 'راه‌اندازی',
  pinout: 'پین‌آوت برد',
  downloads: 'آماده استفاده',
  'missing-content': 'درخواست شما ثبت شد.',
  // The customer
  'sign-in': 'شماره همراهتان را وارد کنید',
  'signed-in': 'سلام، سارا احمدی',
  orders: 'در حال آماده‌سازی',
  order: 'کالاهای سفارش',
  notifications: 'پیگیری سفارش',
  devices: 'این دستگاه',
  messages: 'کنار شما هستیم',
  conversation: 'گفت‌وگو با پشتیبانی',
  'new-conversation': 'چطور می‌توانیم کمک کنیم؟',
  'board-request': 'برد بعدی‌تان را بسازید',
  'board-file': 'فایل ساخت و توضیحات',
  'board-file-chosen': 'Thermostat-Gerber.zip',
  'board-review': 'راه ارتباطی و بازبینی',
  'board-faults': 'نیاز به بررسی',
  'parts-request': 'چه قطعاتی نیاز دارید؟',
  requests: 'درخواست‌های ساخت برد',
  contact: 'راه‌های ارتباطی',
  about: 'درباره زلورا',
  rates: 'دلار آمریکا',
  addresses: 'خانه',
  address: 'نشانی پستی',
  'address-on-the-map': 'موقعیت نشانی',
  // The recipient
  'notice-arrived': 'وضعیت سفارش شما',
  // The buyer
  'without-network': 'نتایج جستجو',
  'offer-of-order-notices': 'از وضعیت سفارشتان باخبر شوید',
  'cart-status': 'در انتظار همگام‌سازی',
  'checkout-address': 'نشانی صورت‌حساب',
  'checkout-delivery': 'روش دریافت',
  'checkout-review': 'مرور سفارش',
  'order-placed': 'سفارش ثبت شد',
  payment: 'پرداخت امن',
  'orders-after-payment': 'در حال آماده‌سازی',
  'moved-to-another-window': 'ادامه در همین پنجره',
  // The owner of two accounts
  'phone-of-another-account': 'شماره شما تأیید شد',
  'merge-of-accounts': 'مرور اطلاعات ادغام',
  'merge-for-the-last-word': 'سوابق هر دو حساب',
  'accounts-merged': 'حساب‌ها یکپارچه شدند',
  // The shopkeeper
  'rate-editor': 'نرخ هر واحد به تومان',
  'rate-for-the-last-word': 'تأیید نهایی',
  'rate-under-way': 'ویرایش نرخ USD',
  'title-editor': 'ویرایش عنوان کالا',
  'photo-manager': 'مدیریت تصاویر',
  'photos-for-the-last-word': 'تأیید نهایی',
  'photo-priority': 'تعیین نشده',
  // The neighbour
  settings: 'ظاهر و دسترسی',
  'list-from-another-phone': 'کد دریافت',
  'product-from-a-phone-nearby': 'دستگاه‌های نزدیک',
  'widgets-of-the-home-screen': 'ظاهر و دسترسی',
  'catalog-handed-over': 'فایل به برنامهٔ انتخاب‌شده تحویل داده شد.',
  'catalog-received': 'فهرست دریافتی',
  'catalog-of-another-phone': 'فقط خواندنی',
  pairing: 'اتصال محلی',
  'another-application': 'اتصال تأیید شد',
  update: 'نسخهٔ نصب‌شده',
} as const;

/**
 * Names come from the table's keys, so a picture without an entry fails type checking. Two names
 * may share words, as both "for-the-last-word" entries do; the check can't tell such screens
 * apart.
 */
export type Sight = keyof typeof sights;

/** Waits until the screen shows what the picture is to be named after, and that has come to rest. */
export async function waitForSight(page: Page, sight: Sight): Promise<void> {
  const words = sights[sight];
  // The function is sent to the page as source text, so it can use nothing from this module; the
  // words have to go along as its argument. It is tried every 100 ms, for 30 seconds at most.
  const seen = page.waitForFunction(isSeen, words, { polling: 100, timeout: 30_000 });
  await seen.catch(() => Promise.reject(new Error(`«${sight}» was not to be seen: ${words}`)));
}

/** Runs in the page. */
function isSeen(words: string): boolean {
  const layers = document.querySelectorAll<HTMLElement>(
    ':is([data-kind=page], [data-kind=dialog], [data-kind=sheet], [data-kind=menu]):not([inert])',
  );
  // Matches come in document order, so the last one counts as the top: with a page and then a
  // dialog, the dialog. Inert layers are left out beforehand, and without any layer the whole body
  // is searched.
  const top = [...layers].at(-1) ?? document.body;
  // Only the layer's own animations count, since getAnimations leaves out descendants unless asked
  // for the subtree. An endlessly turning icon inside it therefore doesn't hold up the picture.
  if (
    top.hasAttribute('data-awaited') ||
    top.getAnimations().some(({ playState }) => playState === 'running')
  )
    return false;
  // These are looked up in the whole document, so their words count even when they stand outside
  // the top layer.
  const overPages = document.querySelectorAll<HTMLElement>('[data-key=zv-toast-surface], #first-cart-prompt');
  const names = [...top.querySelectorAll('[aria-label]')].filter((control) => control.checkVisibility());
  const texts = [
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden does not count
    ...[top, ...overPages].map(({ innerText }) => innerText),
    ...names.map(({ ariaLabel }) => ariaLabel),
  ];
  // Part of a text is enough, but one text must hold all the words: halves in two elements of the
  // list don't add up.
  return texts.some((text) => text?.includes(words));
}
