/*
 * Checks how a linked order is loaded, refused or tried again, against a shop whose answers are
 * set by path. Each test begins signed in and with the sign-in's own requests taken off the
 * record, so that an empty list of paths proves that loading asked for nothing.
 */
import { beforeEach, expect, test } from 'vitest';
import { AuthScene } from '../sign-in/auth-scene.testing.ts';
import { LinkedOrderState } from './linked-order-state.ts';
import { Order } from './order.ts';

const path = '/app-api/account/orders';
const notYours = { phase: 'failed', message: 'این سفارش در حساب شما در دسترس نیست.', retry: false };

let scene: AuthScene;

beforeEach(async () => {
  scene = new AuthScene();
  scene.shop.on(path, { body: { items: [{ id: 12, number: '12' }] } });
  await scene.signIn();
  scene.shop.takePaths();
});

async function load(orderId: string, linkedSession?: string) {
  const linked = new LinkedOrderState(scene.auth, orderId, linkedSession);
  await linked.load();
  return linked;
}

test('the order is fetched for the one who was told of it', async () => {
  const { session, state, isCurrent } = await load('12');
  expect([session, isCurrent]).toEqual([scene.auth.sessionIdentity, true]);
  expect(state).toEqual({ phase: 'found', order: new Order({ id: 12, number: '12' }) });
});

// The first row fails because its session is not the present one, before the order is asked for.
// The others carry ids that are turned down without a request: one of 20 digits, one with a
// leading zero.
test.each([
  ['12', 'another session'],
  ['1'.repeat(20), undefined],
  ['012', undefined],
])('order %s for %s is refused without asking the shop', async (orderId, session) => {
  expect((await load(orderId, session)).state).toEqual(notYours);
  expect(scene.shop.takePaths()).toEqual([]);
});

test('an order that is gone needs no second attempt; a shop that fails gets one', async () => {
  // The shop's list holds only order 12, so 13 counts as not available and `retry` is false.
  expect((await load('13')).state).toEqual(notYours);
  scene.shop.on(path, { status: 500 });
  const linked = await load('12');
  expect(linked.state).toEqual({ phase: 'failed', message: 'دریافت سفارش انجام نشد.', retry: true });
  scene.shop.on(path, { body: { items: [{ id: 12 }] } });
  await linked.load();
  expect(linked.state.phase).toBe('found');
});
