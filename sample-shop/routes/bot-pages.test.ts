/*
 * Follows one Telegram login through the bot page of a running shop: the question appears, an
 * answer from elsewhere is turned away, a local one approves, and the page then stops asking.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { NativeMessenger } from '../../app/features/sign-in/native-messenger.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask } from '../test-client.testing.ts';

let shop: SampleShop;
beforeEach(async () => {
  shop = await startSampleShop({ products: 1 });
});
afterEach(() => shop.close());

test('the bot shows the code that the application shows, and hears a person of this machine only', async () => {
  const login = shop.shop.bots.expectAnswer(NativeMessenger.telegram, 'digest');
  // The full address counts as local; the bare path used further down reaches the same route but
  // gets 404.
  const page = `http://127.0.0.1:${shop.port}/_bot/telegram`;
  const shown = await ask(shop, `${page}?start=${login.start}`);
  expect(shown.body.toString()).toContain(login.comparisonCode);
  const body = `start=${login.start}&account=101&answer=yes`;
  expect(await ask(shop, '/_bot/telegram', { body })).toMatchObject({ status: 404 });
  // The refused answer must leave the login open, or the next post would prove nothing.
  expect(login.state).toBe('pending');
  await ask(shop, page, { body });
  expect(login).toMatchObject({ state: 'approved', accountId: 101 });
  expect((await ask(shop, `${page}?start=${login.start}`)).body.toString()).toContain(
    'از برنامهٔ زلورا شروع کنید',
  );
});
