/**
 * `npx node tools/phones/pass-product.ts` has one phone pass a product to another by Bluetooth. A third one listens, and
 * must get nothing but what the sender shows to everybody near, no longer than it does. It takes the build that is
 * there; with `--source` the sources, and with `--screens FOLDER` it leaves pictures of what the phones show.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildSettings } from '../../app/base/build-settings.ts';
import { expectSame, type PhoneInHand, playWithPhones } from './phone-in-hand.ts';

async function listen(phone: PhoneInHand): Promise<void> {
  await phone.open(`https://${buildSettings.webAppHost}/settings/`);
  await phone.press(/^دریافت کالا با بلوتوث/);
  await phone.press('شروع جست‌وجو');
}

await playWithPhones(async (startPhone, data) => {
  const air = join(data, 'air');
  const start = async (name: string) => {
    const phone = await startPhone(name);
    phone.application.host.phone.air = air;
    return phone;
  };
  const sender = await start('sender');
  const receiver = await start('receiver');
  const listener = await start('listener');

  await sender.page.getByRole('navigation').getByText('جستجو', { exact: true }).tap();
  const first = sender.page.getByRole('listitem').filter({ visible: true }).first();
  await first.tap({ position: { x: 60, y: 60 } });
  await sender.press('گزینه‌های محصول');
  await sender.page.getByRole('menuitem', { name: 'ارسال با بلوتوث' }).tap();
  const product = await sender.page.getByRole('dialog').locator('[dir]').first().textContent();
  await sender.press('شروع ارسال');
  const code = await sender.page
    .getByRole('dialog')
    .getByText(/^[0-9]{6,13}$/)
    .textContent();
  await sender.shoot();

  await listen(listener);
  await listener.page.getByRole('button', { name: code ?? '' }).waitFor();
  await listener.shoot();
  const sent = readdirSync(air).map((name) => JSON.parse(readFileSync(join(air, name), 'utf8')) as object);
  const words = sent.flatMap((beacon) =>
    Object.entries(beacon)
      .filter(([name]) => name !== 'until')
      .flat(),
  );
  const link = words.at(-1) ?? '';
  expectSame(
    'nothing but a code and a public link is in the air',
    words.join(' ').replace(/[0-9]+\/$/, 'ID/'),
    `code ${code} url https://${buildSettings.webAppHost}/product/id/ID/`,
  );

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

  await sender.press('توقف');
  await listener.page.getByText('فرستنده‌ای پیدا نشد. بلوتوث هر دو دستگاه را بررسی کنید.').waitFor();
  await listener.shoot();
  expectSame('who comes late finds nobody', String(readdirSync(air).length), '0');
});
