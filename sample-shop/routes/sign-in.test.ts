/*
 * Runs the application's sign-in controller against a sample shop through a direct client, with
 * one fake clock for both sides. The setup collects the code of each text message and already asks
 * for the first one, so a test starts with messages[0] sent and the waiting time running.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { FakeClock } from '../../app/base/fake-clock.testing.ts';
import { BoundedHttp } from '../../app/data/bounded-http.ts';
import { PendingSessionStorage } from '../../app/data/session/session-storage.ts';
import { shopOrigin } from '../../app/data/shop-address.ts';
import { AuthController } from '../../app/features/sign-in/auth-controller.ts';
import type { Platform } from '../../app/platform/platform.ts';
import { DirectClient } from '../direct-client.ts';
import { type SampleShop, startSampleShop } from '../server.ts';

const phone = '+989120000001';
let clock: FakeClock;
let shop: SampleShop;
let auth: AuthController;
let messages: string[];

beforeEach(async () => {
  clock = new FakeClock();
  shop = await startSampleShop({ products: 1, clock });
  messages = [];
  // Listening has to start before the first code is requested below, or messages[0] would be
  // missing.
  shop.shop.textMessages.listen(({ code }) => messages.push(code));
  auth = new AuthController(shopOrigin.toString(), new BoundedHttp(new DirectClient(shop.shop), clock), {
    platform: {} as Platform,
    storage: new PendingSessionStorage(),
    mergeStorage: new PendingSessionStorage(),
    continuationStorage: new PendingSessionStorage(),
  });
  await auth.requestOtp(phone, false);
});
afterEach(() => shop.close());

test('a shopper who has mistyped the code too often gets another one', async () => {
  // The guess is chosen to differ from the real code, whatever that is.
  const wrong = messages[0] === '000000' ? '111111' : '000000';
  for (let attempt = 0; attempt < 5; attempt++) await auth.verifyOtp(wrong);
  // After five wrong attempts even the right code is refused.
  expect(await auth.verifyOtp(messages[0] ?? '')).toBe(false);
  await clock.advance(60_000);
  expect(await auth.requestOtp(phone, true)).toBe(false); // the old code is over, says the shop
  expect(await auth.requestOtp(phone, false)).toBe(true);
  expect(messages).toHaveLength(2);
  expect(await auth.verifyOtp(messages[1] ?? '')).toBe(true);
});

test('a message that was asked for again, with its answer lost, comes once', async () => {
  await clock.advance(60_000);
  // The shop handles the request and sends the message, but its answer never arrives.
  shop.shop.faults.plan('POST /app-api/auth/otp/request', { kind: 'drop-answer' });
  expect(await auth.requestOtp(phone, true)).toBe(false);
  await clock.advance(10_000);
  expect(await auth.requestOtp(phone, true)).toBe(true);
  // The wait of 60 seconds began with the message whose answer was lost, and 10 have passed since.
  expect(auth.challenge?.retryAfter).toBe(50);
  // One message from the setup and one from both resend attempts together.
  expect(messages).toHaveLength(2);
});
