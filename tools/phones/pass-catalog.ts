/**
 * `npx node tools/phones/pass-catalog.ts` has one phone hand its offline catalog to another as a file, and then sends that
 * one files that are no catalogs: they must be refused and change nothing. It takes the build that is there; with
 * `--source` the sources, and with `--screens FOLDER` it leaves pictures of what the phones show.
 */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buildSettings } from '../../app/base/build-settings.ts';
import { answerCommand } from '../../host/commands.ts';
import { expectSame, type PhoneInHand, playWithPhones } from './phone-in-hand.ts';

/** What the phone has stored of the shop. */
function storeOf({ application }: PhoneInHand): string {
  const folder = application.host.folder.databases;
  const hash = createHash('sha256');
  // The third file of a database only says who is reading it.
  for (const name of readdirSync(folder).filter((name) => !name.endsWith('-shm')))
    hash.update(name).update(readFileSync(join(folder, name)));
  return hash.digest('hex');
}

await playWithPhones(async (start, data) => {
  const sender = await start('sender');
  const receiver = await start('receiver');

  await sender.open(`https://${buildSettings.webAppHost}/settings/`);
  const outcome = sender.page.getByText('فایل به برنامهٔ انتخاب‌شده تحویل داده شد.');
  const agree = sender.page.getByRole('button', { name: 'دریافت', exact: true });
  await sender.press('ارسال فهرست آفلاین');
  await outcome.or(agree).first().waitFor();
  if (await agree.isVisible()) await agree.tap();
  await outcome.waitFor();
  await outcome.scrollIntoViewIfNeeded();
  await sender.shoot();
  const shared = join(data, 'sender', 'Shared');
  const file = join(shared, readdirSync(shared).find((name) => name.endsWith('.catalog')) ?? '');
  const catalog = readFileSync(file, 'utf8');
  const { rows } = JSON.parse(catalog) as { rows: [number, string, string][] };

  receiver.application.host.network.online = false;
  await receiver.page.waitForTimeout(2000); // what was on its way has been stored
  const store = storeOf(receiver);
  const receive = (path: string) => answerCommand(receiver.application.host, ['receive', path]);
  await receive(file);
  await receiver.sees('فهرست دریافتی');
  await receiver.press('مشاهدهٔ فهرست');
  const count = receiver.page.getByText(/^[0-9]+ مورد/);
  expectSame(
    'the whole catalog has passed',
    (await count.textContent())?.split(' ')[0] ?? '',
    `${rows.length}`,
  );
  const [id, code] = rows.at(-1) ?? [];
  await receiver.page.getByLabel('جستجوی نام یا کد کالا').fill(`${id}`);
  await receiver.page.getByText(`کد کالا  \u2066${code}\u2069  ·  شناسهٔ ${id}`).waitFor();
  await receiver.shoot();
  await receiver.application.host.device.back();

  const bad = join(data, 'bad');
  for (const [kind, content] of [
    ['broken', catalog.slice(0, -100)],
    ['changed', catalog.replace(`[${id},`, `[${Number(id) + 1},`)],
    ['foreign', '{"kind":"another"}'],
    ['too large', catalog + ' '.repeat(4 * 2 ** 20)],
  ] as const) {
    writeFileSync(bad, content);
    await receive(bad);
    await receiver.sees('فایل خوانده نشد');
    await receiver.press('بستن');
    await receiver.page.getByRole('dialog').waitFor({ state: 'detached' });
    console.log(`✓ ${kind}: refused`);
  }
  expectSame('nothing of the shop has changed', storeOf(receiver), store);
});
