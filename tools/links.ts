/**
 * `npx node tools/links.ts` sends the application every kind of link that the shop, a message or another application can
 * hold, good and bad, as a phone does, and looks at what is on the screen afterwards. It takes the build that is
 * there; with `--source` the sources.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright-core';
import { buildSettings } from '../app/base/build-settings.ts';
import { startApplication } from '../host/application.ts';
import { answerCommand } from '../host/commands.ts';
import { findChromium } from './chromium.ts';

const { values } = parseArgs({ options: { source: { type: 'boolean', default: false } } });
const store = `https://${buildSettings.storeHost}`;
const webApp = `https://${buildSettings.webAppHost}`;

/** What must be seen: the heading of the page on top, or a text on it. */
type Sight = { readonly heading: string } | { readonly text: string | RegExp };
const heading = (name: string): Sight => ({ heading: name });
const text = (words: string | RegExp): Sight => ({ text: words });
const notOpened = text('صفحه باز نشد');
/** The phone is asked whether another application knows the link; the page stays. */
const elsewhere = 'elsewhere';

type Row = readonly [link: string, sight: Sight | typeof elsewhere];

const forEverybody = (product: number): readonly Row[] => [
  [`${webApp}/#store-rates`, heading('نرخ ارز فروشگاه')],
  [`${store}/about-us/`, text('درباره زلورا')],
  [`${store}/our-contacts/`, text('راه‌های ارتباطی')],
  [`${webApp}/settings/`, heading('تنظیمات')],
  [`${webApp}/compare/`, heading('مقایسه محصولات')],
  [`${webApp}/product/id/${product}/`, text(/ESP32-DEVKIT-V1/)],
  [`${webApp}/product/id/999999999/`, notOpened],
  [`${store}/product/no-such-product/`, notOpened],
  [`${store}/product-category/no-such-category/`, notOpened],
  [`${store}/shop/?s=esp32`, text(/ESP32/)],
  [`${store}/cart/`, heading('سبد خرید')],
  [`${webApp}/favorites/`, heading('علاقه‌های من')],
  [`${store}/my-account/`, heading('حساب من')],
  ['https://elsewhere.example/product/a/', elsewhere],
  [`http://${buildSettings.storeHost}:8080/cart/`, elsewhere],
  [`https://me@${buildSettings.storeHost}/cart/`, elsewhere],
  [`${store}/a/../cart/`, elsewhere],
  ['javascript:alert(1)', elsewhere],
  [`${store}/cart/${'a'.repeat(2048)}`, elsewhere],
  ['', elsewhere],
];

/**
 * Each of these ends at the form that asks for a phone number. The last row leaves that form open,
 * and the main run signs in through it, so a new row must not come after it unless it ends there
 * too.
 */
const forGuests: readonly Row[] = [
  [`${store}/my-account/orders/`, text('شماره همراه')],
  [`${store}/checkout/`, text('شماره همراه')],
  [`${webApp}/login/`, text('شماره همراه')],
];

const forShoppers: readonly Row[] = [
  [`${store}/my-account/orders/`, heading('سفارش‌های من')],
  [`${store}/my-account/edit-account/`, heading('مشخصات من')],
  [`${store}/my-account/edit-address/billing/`, heading('نشانی‌های من')],
  [`${store}/checkout/`, heading('سبد خرید')],
  [`${webApp}/login/`, heading('حساب من')],
];

/**
 * A new folder for each run keeps an earlier run's data out. Port 0 lets the system choose a free
 * port, which is why the address is asked of the application later.
 */
const data = mkdtempSync(join(tmpdir(), 'zelvora-links-'));
const application = await startApplication({ port: 0, folder: data, built: !values.source });
const { host } = application;
const handedBack: string[] = [];
// Nothing is opened here: each request is only written down, and isHandedBack counts the entries.
host.channels.answer('zelvora/platform', {
  openUnsupportedLink: (argument) => {
    handedBack.push(JSON.stringify(argument));
    return false;
  },
});
const browser = await chromium.launch({ executablePath: findChromium() });
const context = await browser.newContext({
  viewport: { width: 360, height: 780 },
  hasTouch: true,
  isMobile: true,
  locale: 'fa-IR',
});
const page = await context.newPage();
let failed = 0;
let steps = 0;

async function check(rows: readonly Row[], who: string): Promise<void> {
  for (const [link, sight] of rows) {
    // Neighbouring rows may expect the same sight, as all those for guests do, so the old page has
    // to go first. A link for elsewhere is judged by the count of requests and needs no clean
    // screen.
    if (sight !== elsewhere) await leave();
    // Read before the link is sent; a request that came in while the command was being answered
    // would otherwise be counted as an old one.
    const asked = handedBack.length;
    await answerCommand(host, ['link', link]);
    const isRight = await (sight === elsewhere ? isHandedBack(asked) : isSeen(sight));
    // A wrong link is counted and the run goes on, so one run reports all rows. An error thrown by
    // a step, such as a failed leave(), does end it.
    if (!isRight) failed++;
    const seen = await page.locator('h1, h2').filter({ visible: true }).allInnerTexts();
    // Only the printed form is cut: the link with 2048 letters went to the application whole.
    const words = link.length > 90 ? `${link.slice(0, 90)}…` : link;
    console.log(
      `${isRight ? '✓' : '✗'} ${who}: ${words || 'an empty link'} → ${seen.slice(0, 2).join(' / ')}`,
    );
  }
}

/** A link in a product's description leads to its shelf, and not back to the product. */
async function followToShelf(product: number): Promise<void> {
  // Starts from the product's own page, so the heading of the category can only appear after the
  // tap has led away from it.
  await answerCommand(host, ['link', `${webApp}/product/id/${product}/`]);
  await page.getByRole('button', { name: 'همهٔ محصولات برد ESP32 و ESP8266' }).tap();
  const isRight = await isSeen(heading('برد ESP32 و ESP8266'));
  if (!isRight) failed++;
  console.log(`${isRight ? '✓' : '✗'} guest: from a product's description to its category`);
}

/** So that nothing is taken for the answer to the next link. */
async function leave(): Promise<void> {
  // The search word counts up, 0 at the first call and 1 at the next, so no two calls send the
  // same link.
  await answerCommand(host, ['link', `${store}/shop/?s=${steps++}`]);
  await page.getByRole('heading', { name: 'جستجوی محصولات' }).filter({ visible: true }).waitFor();
  await page.waitForTimeout(400); // the page that left has faded
}

async function isHandedBack(asked: number): Promise<boolean> {
  // Looks every 50 ms for up to 20 seconds and stops at the first change. With 3 requests before,
  // 4 is right, 3 means that none came in time, and 5 means that one link was handed over twice.
  const end = performance.now() + 20_000;
  while (handedBack.length === asked && performance.now() < end) await page.waitForTimeout(50);
  return handedBack.length === asked + 1;
}

function isSeen(sight: Sight): Promise<boolean> {
  // A heading must match in full. A text may also be the label of a field or the name of a button,
  // as with the phone number that the sign-in form asks for.
  const target =
    'heading' in sight
      ? page.getByRole('heading', { name: sight.heading, exact: true })
      : page
          .getByText(sight.text)
          .or(page.getByLabel(sight.text))
          .or(page.getByRole('button', { name: sight.text }));
  // The filter comes before first(), or a hidden match could be chosen and waited for in vain.
  // Without first(), Playwright would reject several matches. A timeout becomes false, so that
  // check can count it instead of ending the run.
  return target
    .filter({ visible: true })
    .first()
    .waitFor({ timeout: 20_000 })
    .then(
      () => true,
      () => false,
    );
}

try {
  await page.goto(application.address());
  await page.getByRole('button', { name: 'رد کردن' }).tap();
  await page.getByRole('navigation').waitFor();
  await page.waitForTimeout(2000);
  // The example product's number comes from the shop that was started along with the application.
  // Without a shop address the fetch fails and the run ends by way of the cleanup.
  const shop = await (await fetch(application.shopAddress ?? '')).json();
  await check(forEverybody(shop.examples.sale), 'guest');
  await followToShelf(shop.examples.sale);
  await check(forGuests, 'guest');
  await page.getByLabel('شماره همراه').fill('09120000001');
  await page.getByRole('button', { name: 'دریافت کد ورود' }).tap();
  // The greeting shows that the sign-in is complete; links sent sooner could still be treated as a
  // guest's.
  await page.getByText('سلام، سارا احمدی').waitFor();
  await check(forShoppers, 'shopper');
} finally {
  // The folder goes last, after the application that was started on it has closed.
  await browser.close();
  await application.close();
  rmSync(data, { recursive: true, force: true });
}
// Reached only if no step threw; an error runs the cleanup and then ends the process by itself.
console.log(failed === 0 ? 'Every link leads where it should' : `${failed} links lead elsewhere`);
process.exit(failed === 0 ? 0 : 1);
