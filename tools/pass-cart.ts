/**
 * `node tools/pass-cart.ts` has one phone pass its cart to another, by nothing but what the cameras see of the other
 * screen. A third phone sees every code as well, keeps it, and must get nothing of it. It takes the build that is
 * there; with `--source` the sources, and with `--screens FOLDER` it leaves pictures of what the phones show.
 */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { type Browser, chromium, type Page } from 'playwright-core';
import { buildSettings } from '../app/base/build-settings.ts';
import { type Application, startApplication } from '../host/application.ts';
import { answerCommand } from '../host/commands.ts';
import { findChromium } from './chromium.ts';

const { values } = parseArgs({
  options: { source: { type: 'boolean', default: false }, screens: { type: 'string' } },
});

/** A phone in the hand of somebody who sees its screen. */
class Phone {
  readonly name: string;
  readonly page: Page;
  private readonly _application: Application;
  private _shots = 0;

  /**
   * Private because starting a phone has to wait for several things: start hands one out only when
   * its navigation is on the screen.
   */
  private constructor(name: string, application: Application, page: Page) {
    this.name = name;
    this.page = page;
    this._application = application;
  }

  /**
   * Each phone has its own application and its own browser context, and shares only the browser.
   * The name also names its data folder, so no two phones may have the same one.
   */
  static async start(name: string, browser: Browser, folder: string): Promise<Phone> {
    const application = await startApplication({
      port: 0,
      folder: join(folder, name),
      built: !values.source,
    });
    // With a scale of 2 a screenshot measures 720 by 1560 pixels, which gives the codes on it
    // twice the detail for the phone that scans them.
    const context = await browser.newContext({
      viewport: { width: 360, height: 780 },
      deviceScaleFactor: 2,
      hasTouch: true,
      isMobile: true,
      locale: 'fa-IR',
    });
    const page = await context.newPage();
    await page.goto(application.address());
    await page.getByRole('button', { name: 'رد کردن' }).tap();
    await page.getByRole('navigation').waitFor();
    return new Phone(name, application, page);
  }

  async press(name: string | RegExp): Promise<void> {
    // Several buttons may fit the name, some of them hidden; the first visible one is tapped.
    await this.page.getByRole('button', { name }).filter({ visible: true }).first().tap();
  }

  async open(path: string): Promise<void> {
    await answerCommand(this._application.host, ['link', path]);
  }

  /** Waits for the page with this heading. */
  async sees(heading: string): Promise<void> {
    await this.page.getByRole('heading', { name: heading, exact: true }).filter({ visible: true }).waitFor();
    // Half a second more, even without pictures to save, because callers go on to photograph the
    // screen or tap on it.
    await this.page.waitForTimeout(500);
    if (!values.screens) return;
    // Padded to two digits, as in sender-01.png, so that the files sort in the order in which the
    // pages were seen.
    const file = `${this.name}-${String(++this._shots).padStart(2, '0')}.png`;
    await this.page.screenshot({ path: join(values.screens, file) });
  }

  /** What a camera sees of this phone. */
  screen(): Promise<Uint8Array> {
    return this.page.screenshot();
  }

  /** Scans what lies before its camera. */
  async scan(button: string, picture: Uint8Array): Promise<void> {
    // The picture has to be in sight before the tap that starts the scan.
    this._application.host.phone.codesInSight.push(picture);
    await this.press(button);
  }

  /** The codes and numbers of the list that it shows. */
  async list(): Promise<string[]> {
    // This does not wait: if no row is visible yet, the list is empty. Callers therefore wait with
    // sees() first. The parent's text brings in what stands beside the number.
    const rows = this.page.getByText(/^شناسهٔ کالا [0-9]+/).filter({ visible: true });
    return rows.evaluateAll((all) => all.map((row) => row.parentElement?.textContent ?? ''));
  }

  /**
   * Starts a new exchange each time. The heading alone is not enough at the end, since the caller
   * may photograph the screen at once and the code must be on it.
   */
  async receive(): Promise<void> {
    await this.open(`https://${buildSettings.webAppHost}/settings/`);
    await this.press('دریافت فهرست از دستگاه دیگر');
    await this.sees('کد دریافت');
    await this.page.getByRole('img', { name: 'کد دریافت' }).waitFor();
  }

  close(): Promise<void> {
    return this._application.close();
  }
}

async function fillCart({ page }: Phone): Promise<void> {
  await page.getByRole('navigation').getByText('جستجو', { exact: true }).tap();
  const add = page.getByRole('button', { name: 'افزودن', exact: true }).filter({ visible: true });
  // The button is looked up anew for each tap, so the second tap goes to whichever one is first by
  // then. The pause gives the page time to change in between.
  for (let count = 0; count < 2; count++) {
    await add.first().tap();
    await page.waitForTimeout(800);
  }
  await page.getByRole('navigation').getByText('سبد خرید', { exact: true }).tap();
}

/**
 * Compares order as well as content. An empty expectation fails, because two empty lists would
 * agree without proving anything; that is why the checks for nothing compare a count, with '0' as
 * its text.
 */
function expectSame(what: string, seen: readonly string[], meant: readonly string[]): void {
  if (meant.length === 0 || seen.join() !== meant.join()) {
    throw new Error(`${what}: ${seen.join()} instead of ${meant.join()}`);
  }
  console.log(`✓ ${what}`);
}

if (values.screens) mkdirSync(values.screens, { recursive: true });
const data = mkdtempSync(join(tmpdir(), 'zelvora-pass-cart-'));
const browser = await chromium.launch({ executablePath: findChromium() });
const phones: Phone[] = [];
let hasFailed = false;
try {
  for (const name of ['sender', 'receiver', 'listener']) phones.push(await Phone.start(name, browser, data));
  // The loop has either added three phones in this order or thrown.
  const [sender, receiver, listener] = phones as [Phone, Phone, Phone];

  await fillCart(sender);
  await sender.press('انتقال فهرست سبد با QR');
  await sender.sees('انتخاب کالاها');
  for (const box of await sender.page.getByRole('checkbox').filter({ visible: true }).all()) await box.tap();
  // Kept from the sender's own screen as the measure for what the receiver shows at the end.
  const sent = await sender.list();

  await receiver.receive();
  const pairing = await receiver.screen();
  await sender.scan('اسکن کد گیرنده', pairing);
  await sender.sees('بررسی پیش از ارسال');
  await sender.press('تأیید و نمایش کد ارسال');
  await sender.sees('کد پاسخ');
  // This one picture is used three times: by the listener, by the receiver, and by the receiver
  // again in a later exchange.
  const reply = await sender.screen();

  // The listener tries before the receiver does, so its failure cannot come from the reply having
  // been used up. It opens an exchange of its own first, as a real receiver would.
  await listener.receive();
  await listener.scan('اسکن کد پاسخ', reply);
  await listener.sees('تبادل کامل نشد');
  expectSame('who listens gets nothing', [String((await listener.list()).length)], ['0']);

  await receiver.scan('اسکن کد پاسخ', reply);
  await receiver.sees('بررسی فهرست دریافتی');
  await receiver.press('پذیرش فهرست');
  await receiver.sees('فهرست پذیرفته شد');
  expectSame('the cart has passed', await receiver.list(), sent);

  // The same phone and the same reply, but a new exchange: what worked a moment ago must fail now.
  await receiver.press('بستن');
  await receiver.receive();
  await receiver.scan('اسکن کد پاسخ', reply);
  await receiver.sees('تبادل کامل نشد');
  expectSame('an old code opens nothing', [String((await receiver.list()).length)], ['0']);
} catch (error) {
  // Remembered rather than thrown on, so that the pictures of the failure and the cleanup come
  // before the exit code.
  hasFailed = true;
  console.log(`✗ ${error instanceof Error ? error.message : error}`);
  for (const { name, page } of phones) {
    if (values.screens) await page.screenshot({ path: join(values.screens, `${name}-failed.png`) });
  }
} finally {
  await browser.close();
  for (const phone of phones) await phone.close();
  rmSync(data, { recursive: true, force: true });
}
process.exit(hasFailed ? 1 : 0);
