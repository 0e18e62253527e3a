/*
 * Checks what SessionsState keeps and reports when a reading or a sign-out fails, and when the two
 * overlap. The tests start from open, which signs in and loads two devices, and then change what
 * the shop answers.
 */
import { expect, test } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import type { JsonObject } from '../../../base/json.ts';
import { AuthScene } from '../../sign-in/auth-scene.testing.ts';
import { SessionsState } from './sessions-state.ts';

const items: JsonObject[] = [{ id: 'mine', current: true }, { id: 'other' }];

async function open() {
  const scene = new AuthScene();
  const state = new SessionsState(await scene.signIn());
  scene.shop.on('/app-api/auth/sessions', { body: { items } }).on('/app-api/auth/logout', { body: {} });
  await state.load();
  return { scene, state };
}

test('a list of devices without any, which can not be, leaves what was known', async () => {
  const { scene, state } = await open();
  expect([state.sessions, state.error]).toEqual([items, undefined]);
  // An object in place of the list makes the reading fail: the error is set and both devices stay.
  scene.shop.on('/app-api/auth/sessions', { body: { items: {} } });
  await state.load();
  expect([state.sessions, state.error]).toEqual([items, 'دریافت نشست‌ها انجام نشد.']);
});

test('a device is signed out once; what came of a lost answer is seen in the list that she has read again', async () => {
  const { scene, state } = await open();
  scene.shop.on('/app-api/auth/logout', () => Promise.reject(new ConnectionError('Connection lost')));
  expect([await state.revoke({ id: 'other' }), state.error]).toEqual([false, 'خروج دستگاه انجام نشد.']);
  scene.shop.on('/app-api/auth/sessions', { body: { items: [items[0] ?? {}] } });
  await state.load();
  expect([state.sessions, state.error]).toEqual([[items[0]], undefined]);
  // One request in total: neither the lost answer nor the later reading sends the sign-out again.
  expect(scene.sent('/auth/logout')).toEqual([{ session_id: 'other' }]);
});

test('an answer from before a device was signed out does not list it again', async () => {
  const { scene, state } = await open();
  const late = scene.hold('/app-api/auth/sessions');
  const reading = state.load();
  // Waits until the first reading has reached the shop, so that it is older than the sign-out
  // below.
  await late.asked;
  scene.shop.on('/app-api/auth/sessions', { body: { items: [items[0] ?? {}] } });
  expect(await state.revoke({ id: 'other' })).toBe(true);
  await state.load();
  // The held answer still has both devices. Since revoke started the reading over, it is dropped
  // and the list of one stays.
  late.give({ items });
  await reading;
  expect([state.sessions, state.loading]).toEqual([[items[0]], false]);
});
