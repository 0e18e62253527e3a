/**
 * `npx node tools/phones/pair-applications.ts` has a product pass from one started application to another, through a
 * program that pairs with both. A stranger who comes to the same door, replays what he has overheard or guesses must
 * get nothing. It takes the build that is there; with `--source` the sources, and with `--screens FOLDER` it leaves
 * pictures.
 */
import { WebSocket } from 'ws';
import { buildSettings } from '../../app/base/build-settings.ts';
import { PeerApplication } from '../../host/peer-application.ts';
import { expectSame, type PhoneInHand, playWithPhones } from './phone-in-hand.ts';

async function openPairing(phone: PhoneInHand): Promise<void> {
  await phone.open(`https://${buildSettings.webAppHost}/settings/`);
  await phone.press(/^اتصال به برنامه‌های دیگر/);
}

/** Has the application wait for the one with this key; gives the port that it shows. */
async function host(phone: PhoneInHand, key: string): Promise<number> {
  await phone.page.getByLabel('کلید موقت برنامهٔ مقابل').fill(key);
  await phone.press('شروع نشست');
  const status = await phone.page.getByText(/^در انتظار اتصال روی درگاه/).textContent();
  return Number(/[0-9]+/.exec(status ?? '')?.[0]);
}

/** Comes to the door, answers the first word with something, and tells how far that led. */
function intrude(port: number, answer: string): Promise<string> {
  return new Promise((resolve) => {
    const socket = new WebSocket(`ws://127.0.0.1:${port}/zelvora/product`);
    const heard: string[] = [];
    socket.on('message', (message) => {
      if (heard.push(String(message)) === 1) socket.send(answer);
    });
    socket.on('error', (error) => heard.push(error.message));
    socket.on('close', () => resolve(heard.map((text) => text.replace(/,.*/, '')).join(' ')));
  });
}

await playWithPhones(async (start) => {
  const giver = await start('giver');
  const taker = await start('taker');
  const first = new PeerApplication();
  await openPairing(giver);
  const port = await host(giver, first.key);
  await first.join(port);
  await first.ready;
  await giver.page.getByText('اتصال تأیید شد').waitFor();
  await giver.shoot();
  expectSame('nobody else gets in', await intrude(port, ''), 'Unexpected server response: 403');

  const second = new PeerApplication();
  await openPairing(taker);
  await taker.page.getByText('اتصال به میزبان', { exact: true }).tap();
  await taker.page.getByLabel('درگاه محلی').fill(String(await second.listen()));
  await taker.page.getByLabel('کلید موقت برنامهٔ مقابل').fill(second.key);
  await taker.press('شروع نشست');
  await second.ready;

  await giver.press('ارسال پیوند کالا');
  await giver.page.getByText('پیوند برای ارسال به برنامهٔ مقابل ثبت شد.').waitFor();
  // The answer to this comes behind the product.
  expectSame('the first application is there', await first.ask({ op: 'ping' }), 'pong');
  const id = String(first.events[0]?.product_id);
  expectSame('the product is taken', await second.ask({ op: 'product', product_id: id }), 'accepted');
  await taker.shoot();
  await taker.press(new RegExp(`^پیوند کالای ${id}`));
  await taker.page.getByRole('button', { name: 'گزینه‌های محصول' }).filter({ visible: true }).waitFor();
  await taker.shoot();
  expectSame('its page has ended the session', await second.ask({ op: 'ping' }), 'closed');

  await giver.press('قطع اتصال');
  for (const [what, answer] of [
    ['who replays gets nothing', first.lastProof],
    ['who guesses gets nothing', JSON.stringify({ nonce: 'n'.repeat(32), proof: '0'.repeat(64) })],
    ['who asks without a proof gets nothing', '{"id":1,"op":"product","product_id":"1"}'],
  ] as const) {
    // Even with the same key this is another conversation.
    expectSame(what, await intrude(await host(giver, first.key), answer), '{"event":"challenge"');
    await giver.page.getByText('نشست بسته شد.', { exact: false }).waitFor();
  }
  await giver.shoot();
  first.close();
  second.close();
});
