/*
 * Checks the order, the error and the refusal that a reading holds after loading, healing and
 * failing. The shop answers by path, and the requests of the sign-in are taken off the record
 * first, so that later only those of the reading are seen.
 */
import { beforeEach, expect, test } from 'vitest';
import { AuthScene } from '../sign-in/auth-scene.testing.ts';
import { OrderReading } from './order-reading.ts';

const path = '/app-api/account/orders';

let scene: AuthScene;

beforeEach(async () => {
  scene = new AuthScene();
  scene.shop.on(path, { body: { items: [{ id: 12, number: '12' }] } });
  await scene.signIn();
  scene.shop.takePaths();
});

async function load(orderId: string, linkedSession?: string) {
  const reading = new OrderReading(scene.auth, orderId, linkedSession);
  await reading.load();
  return reading;
}

/**
 * Order and error are compared side by side because a reading can hold both at once. The id comes
 * out as the text '12', though the shop sends a number.
 */
const outcomeOf = ({ order, error, isRefused }: OrderReading) => [order?.id, error, isRefused];
const notYours = [undefined, 'این سفارش در حساب شما در دسترس نیست.', true];
const failed = 'دریافت سفارش انجام نشد.';

test('the order is fetched for the one who was told of it', async () => {
  const reading = await load('12');
  expect([reading.session, reading.isCurrent]).toEqual([scene.auth.sessionIdentity, true]);
  expect(outcomeOf(reading)).toEqual(['12', undefined, false]);
});

// A foreign session, an id of 20 digits and one with a leading zero all end in refusal with no
// request made.
test.each([
  ['12', 'another session'],
  ['1'.repeat(20), undefined],
  ['012', undefined],
])('order %s for %s is refused without asking the shop', async (orderId, session) => {
  expect(outcomeOf(await load(orderId, session))).toEqual(notYours);
  expect(scene.shop.takePaths()).toEqual([]);
});

test('an order that is gone needs no second attempt; a shop that fails gets one, and takes nothing away', async () => {
  expect(outcomeOf(await load('13'))).toEqual(notYours);
  scene.shop.on(path, { status: 500 });
  const reading = await load('12');
  expect(outcomeOf(reading)).toEqual([undefined, failed, false]);
  scene.shop.on(path, { body: { items: [{ id: 12 }] } });
  await reading.heal();
  expect(outcomeOf(reading)).toEqual(['12', undefined, false]);
  // The shop fails after the order was found: the order stays, the error joins it, and it is no
  // refusal.
  scene.shop.on(path, { status: 500 });
  await reading.load();
  expect(outcomeOf(reading)).toEqual(['12', failed, false]);
});
