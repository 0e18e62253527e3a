/*
 * Goes through the settings that deal with other devices and applications: lists, nearby phones, a
 * catalog file, a paired application and updates. The other side is played here too, by handing
 * the host a file in catalogFile and by a PeerApplication in pairing. Both helpers start from the
 * settings and return there, since the next label is looked for on that page.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { answerCommand } from '../../host/commands.ts';
import { PeerApplication } from '../../host/peer-application.ts';
import type { Walker } from './walker.ts';

/** Somebody shares with other phones and applications, which begins in the settings. */
export async function neighbour(walker: Walker): Promise<void> {
  await walker.enter();
  await walker.signIn('09120000001', 'سارا احمدی');
  await walker.press('منوی فروشگاه');
  await walker.open('تنظیمات', 'settings');
  await walker.open('دریافت فهرست از دستگاه دیگر', 'list-from-another-phone');
  await walker.back();
  await walker.press(/^دریافت کالا با بلوتوث/);
  await walker.open('شروع جست‌وجو', 'product-from-a-phone-nearby');
  await walker.back();
  await walker.page.getByRole('switch', { name: 'وضعیت و فهرست سفارش‌ها' }).tap();
  await walker.rest();
  await walker.shoot('widgets-of-the-home-screen');
  await catalogFile(walker);
  await pairing(walker);
  await walker.open(/^به‌روزرسانی برنامه/, 'update');
}

/** The offline catalog leaves as a file, and comes back as if another phone had sent it. */
async function catalogFile(walker: Walker): Promise<void> {
  const { page, host } = walker;
  const shared = page.getByText('فایل به برنامهٔ انتخاب‌شده تحویل داده شد.');
  await walker.press('ارسال فهرست آفلاین', 0);
  // The file is either handed over at once or must be fetched first, so this waits for whichever
  // shows up. Only in the second case is the button pressed, and both ways end in the same
  // message.
  await shared.or(page.getByRole('button', { name: 'دریافت', exact: true })).waitFor();
  if (!(await shared.isVisible())) await walker.press('دریافت', 0);
  await shared.waitFor();
  await walker.shoot('catalog-handed-over');
  const folder = join(host.folder.path, 'Shared');
  // Read only after the message, when the file has been handed over. Of several catalogs the last
  // one listed is taken.
  const file = readdirSync(folder).findLast((name) => name.endsWith('.catalog')) ?? '';
  // The same host gets its own file back, so the catalog received holds what was just sent.
  await answerCommand(host, ['receive', join(folder, file)]);
  await page.getByRole('button', { name: 'مشاهدهٔ فهرست' }).waitFor();
  await walker.rest(500);
  await walker.shoot('catalog-received');
  await walker.open('مشاهدهٔ فهرست', 'catalog-of-another-phone');
  await walker.back();
}

/** Another application on the phone pairs with this one. */
async function pairing(walker: Walker): Promise<void> {
  const { page } = walker;
  const peer = new PeerApplication();
  await walker.press(/^اتصال به برنامه‌های دیگر/);
  // Both sides need the same key, so the peer's is entered before the session starts.
  await page.getByLabel('کلید موقت برنامهٔ مقابل').fill(peer.key);
  await page.getByRole('switch', { name: 'اجازهٔ پیشنهاد تنظیمات' }).tap();
  await walker.rest();
  await walker.shoot('pairing');
  await walker.press('شروع نشست', 0);
  // The port is known only once the session waits, and is read from the text: a status ending in
  // 40123 makes the peer join there.
  const status = await page.getByText(/^در انتظار اتصال روی درگاه/).textContent();
  await peer.join(Number(/[0-9]+/.exec(status ?? '')?.[0]));
  // Nothing is asked before the peer reports that it is ready.
  await peer.ready;
  await peer.ask({ op: 'product', product_id: '1001' });
  // Not awaited, unlike the product above: a person has to decide on this one, and waiting here
  // would keep the walk from ever reaching the button that refuses it.
  void peer.ask({ op: 'set', key: 'haptics', value: false });
  await walker.seen('button', 'رد درخواست').waitFor();
  await walker.rest(500);
  await walker.shoot('another-application');
  await walker.press('رد درخواست', 0);
  await walker.back();
  // The peer stays until its request has been refused and the page left.
  peer.close();
}
