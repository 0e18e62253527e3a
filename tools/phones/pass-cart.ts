/**
 * `npx node tools/phones/pass-cart.ts` has one phone pass its cart to another, by nothing but what the cameras see of the
 * other screen. A third phone sees every code as well, keeps it, and must get nothing of it. It takes the build that
 * is there; with `--source` the sources, and with `--screens FOLDER` it leaves pictures of what the phones show.
 */
import { buildSettings } from '../../app/base/build-settings.ts';
import { expectSame, type PhoneInHand, playWithPhones } from './phone-in-hand.ts';

/** What a camera sees of this phone. */
function screenOf({ page }: PhoneInHand): Promise<Uint8Array> {
  return page.screenshot();
}

/** Scans what lies before its camera. */
async function scan(phone: PhoneInHand, button: string, picture: Uint8Array): Promise<void> {
  phone.application.host.phone.codesInSight.push(picture);
  await phone.press(button);
}

/** The codes and numbers of the list that it shows. */
async function listOf({ page }: PhoneInHand): Promise<string[]> {
  const rows = page.getByText(/^شناسهٔ کالا [0-9]+/).filter({ visible: true });
  return rows.evaluateAll((all) => all.map((row) => row.parentElement?.textContent ?? ''));
}

async function receive(phone: PhoneInHand): Promise<void> {
  await phone.open(`https://${buildSettings.webAppHost}/settings/`);
  await phone.press('دریافت فهرست از دستگاه دیگر');
  await phone.sees('کد دریافت');
  await phone.page.getByRole('img', { name: 'کد دریافت' }).waitFor();
}

async function fillCart({ page }: PhoneInHand): Promise<void> {
  await page.getByRole('navigation').getByText('جستجو', { exact: true }).tap();
  const add = page.getByRole('button', { name: 'افزودن', exact: true }).filter({ visible: true });
  for (let count = 0; count < 2; count++) {
    await add.first().tap();
    await page.waitForTimeout(800);
  }
  await page.getByRole('navigation').getByText('سبد خرید', { exact: true }).tap();
}

await playWithPhones(async (start) => {
  const sender = await start('sender');
  const receiver = await start('receiver');
  const listener = await start('listener');

  await fillCart(sender);
  await sender.press('انتقال فهرست سبد با QR');
  await sender.sees('انتخاب کالاها');
  for (const box of await sender.page.getByRole('checkbox').filter({ visible: true }).all()) await box.tap();
  const sent = await listOf(sender);

  await receive(receiver);
  const pairing = await screenOf(receiver);
  await scan(sender, 'اسکن کد گیرنده', pairing);
  await sender.sees('بررسی پیش از ارسال');
  await sender.press('تأیید و نمایش کد ارسال');
  await sender.sees('کد پاسخ');
  const reply = await screenOf(sender);

  await receive(listener);
  await scan(listener, 'اسکن کد پاسخ', reply);
  await listener.sees('تبادل کامل نشد');
  expectSame('who listens gets nothing', String((await listOf(listener)).length), '0');

  await scan(receiver, 'اسکن کد پاسخ', reply);
  await receiver.sees('بررسی فهرست دریافتی');
  await receiver.press('پذیرش فهرست');
  await receiver.sees('فهرست پذیرفته شد');
  expectSame('the cart has passed', (await listOf(receiver)).join(), sent.join());

  await receiver.press('بستن');
  await receive(receiver);
  await scan(receiver, 'اسکن کد پاسخ', reply);
  await receiver.sees('تبادل کامل نشد');
  expectSame('an old code opens nothing', String((await listOf(receiver)).length), '0');
});
