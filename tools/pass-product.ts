/**
 * `node tools/pass-product.ts` has one phone pass a product to another by Bluetooth. A third one listens, and must get
 * nothing but what the sender shows to everybody near, no longer than it does. It takes the build that is there; with
 * `--source` the sources, and with `--screens FOLDER` it leaves pictures of what the phones show.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { chromium } from 'playwright-core';
import { buildSettings } from '../app/base/build-settings.ts';
import { findChromium } from './chromium.ts';
import { PhoneInHand } from './phone-in-hand.ts';

const { values } = parseArgs({
  options: { source: { type: 'boolean', default: false }, screens: { type: 'string' } },
});
if (values.screens) mkdirSync(values.screens, { recursive: true });

const data = mkdtempSync(join(tmpdir(), 'zelvora-pass-product-'));
/**
 * One folder stands for the radio: every phone is given the same one, and what is being sent lies
 * in it as JSON files.
 */
const air = join(data, 'air');
const browser = await chromium.launch({ executablePath: findChromium() });
const phones: PhoneInHand[] = [];

async function start(name: string): Promise<PhoneInHand> {
  const phone = await PhoneInHand.start(name, browser, { data, ...values });
  // Has to be set before the phone sends or listens, or it would not share the folder with the
  // others.
  phone.application.host.phone.air = air;
  phones.push(phone);
  return phone;
}

async function listen(phone: PhoneInHand): Promise<void> {
  await phone.open(`https://${buildSettings.webAppHost}/settings/`);
  await phone.press(/^دریافت کالا با بلوتوث/);
  await phone.press('شروع جست‌وجو');
}

function expectSame(what: string, seen: string | null, meant: string | null): void {
  // A text that was not found is null, and an expectation of null or '' fails even if both sides
  // agree.
  if (!meant || seen !== meant) throw new Error(`${what}: ${seen} instead of ${meant}`);
  console.log(`✓ ${what}`);
}

let hasFailed = false;
try {
  const sender = await start('sender');
  const receiver = await start('receiver');
  const listener = await start('listener');

  await sender.page.getByRole('navigation').getByText('جستجو', { exact: true }).tap();
  const first = sender.page.getByRole('listitem').filter({ visible: true }).first();
  // Taps near the upper left corner of the item; without a position Playwright would tap its
  // centre.
  await first.tap({ position: { x: 60, y: 60 } });
  await sender.press('گزینه‌های محصول');
  await sender.page.getByRole('menuitem', { name: 'ارسال با بلوتوث' }).tap();
  // Kept until the end, when the receiver's page must show the same text.
  const product = await sender.page.getByRole('dialog').locator('[dir]').first().textContent();
  await sender.press('شروع ارسال');
  const code = await sender.page
    .getByRole('dialog')
    .getByText(/^[0-9]{6,13}$/)
    .textContent();
  await sender.shoot();

  await listen(listener);
  // Once the listener shows the code, the sender's message must be in the folder, so it can be
  // read below.
  await listener.page.getByRole('button', { name: code ?? '' }).waitFor();
  await listener.shoot();
  const sent = readdirSync(air).map((name) => JSON.parse(readFileSync(join(air, name), 'utf8')) as object);
  // Turns each message into names and values in a row, such as code, its digits, url, the link.
  // The field "until" is left out of the comparison.
  const words = sent.flatMap((beacon) =>
    Object.entries(beacon)
      .filter(([name]) => name !== 'until')
      .flat(),
  );
  // The link is the last value, so this relies on url being the last field that is kept.
  const link = words.at(-1) ?? '';
  // The product's number differs between runs: a link that ends in /id/57/ is compared as /id/ID/.
  // Any further field would make the text longer and fail the check.
  expectSame(
    'nothing but a code and a public link is in the air',
    words.join(' ').replace(/[0-9]+\/$/, 'ID/'),
    `code ${code} url https://${buildSettings.webAppHost}/product/id/ID/`,
  );

  // The receiver starts only now, while the sender is still sending.
  await listen(receiver);
  await receiver.press(code ?? '');
  await receiver.page.getByText(link).waitFor();
  await receiver.shoot();
  await receiver.press('باز کردن کالا');
  await receiver.page
    .getByText(product ?? '')
    .filter({ visible: true })
    .first()
    .waitFor();
  await receiver.shoot();
  console.log('✓ the product has passed');

  // The listener is still searching and must lose the sender from its screen; after that the
  // folder itself must be empty.
  await sender.press('توقف');
  await listener.page.getByText('فرستنده‌ای پیدا نشد. بلوتوث هر دو دستگاه را بررسی کنید.').waitFor();
  await listener.shoot();
  expectSame('who comes late finds nobody', String(readdirSync(air).length), '0');
} catch (error) {
  hasFailed = true;
  console.log(`✗ ${error instanceof Error ? error.message : error}`);
  // The pictures need the pages, so they are taken before the browser closes.
  for (const phone of phones) await phone.shoot('failed');
} finally {
  await browser.close();
  for (const phone of phones) await phone.close();
  rmSync(data, { recursive: true, force: true });
}
process.exit(hasFailed ? 1 : 0);
