import { expect, test } from 'vitest';
import { Recovery } from '../../../app-state/events/recovery.ts';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { ConnectionError } from '../../../base/errors.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { AuthScene } from '../../sign-in/auth-scene.testing.ts';
import { SessionsState } from './sessions-state.ts';

const clock = new FakeClock();
const signs = { reconnects: new ValueNotifier(0), reached: new ValueNotifier(true) };
const recovery = new Recovery({ clock, foreground: true }, signs);

test('a list of devices without any, which can not be, leaves what was known', async () => {
  const scene = new AuthScene();
  const state = new SessionsState({ auth: await scene.signIn(), recovery });
  const items = [{ id: 'a', current: true }];
  scene.shop.on('/app-api/auth/sessions', { body: { items } });
  await state.load();
  expect([state.sessions, state.error]).toEqual([items, undefined]);
  scene.shop.on('/app-api/auth/sessions', { body: { items: {} } });
  await state.load();
  expect([state.sessions, state.error]).toEqual([items, 'دریافت نشست‌ها انجام نشد.']);
});

test.each([
  ['has ended it, though its answer was lost', ['mine'], true, undefined],
  ['still knows it', ['mine', 'other'], false, 'خروج دستگاه انجام نشد.'],
])('a device counts as signed out when the shop %s', async (_, left, isDone, error) => {
  const scene = new AuthScene();
  const state = new SessionsState({ auth: await scene.signIn(), recovery });
  scene.shop
    .on('/app-api/auth/logout', () => Promise.reject(new ConnectionError('Connection lost')))
    .on('/app-api/auth/sessions', { body: { items: left.map((id) => ({ id, current: id === 'mine' })) } });
  expect([await state.revoke({ id: 'other' }), state.error]).toEqual([isDone, error]);
  expect(state.isCutOff).toBe(!isDone);
  await state.heal();
  expect([state.sessions?.length, state.error, state.isCutOff]).toEqual([left.length, undefined, false]);
});

const items = [{ id: 'mine' }, { id: 'other' }];

/** The list is there; its next reading gets a late answer. */
async function openList() {
  const scene = new AuthScene();
  const state = new SessionsState({ auth: await scene.signIn(), recovery });
  scene.shop.on('/app-api/auth/sessions', { body: { items } }).on('/app-api/auth/logout', { body: {} });
  await state.load();
  return { scene, state, late: scene.hold('/app-api/auth/sessions') };
}

test('an answer from before a device was signed out does not list it again', async () => {
  const { scene, state, late } = await openList();
  const reading = state.load();
  await late.asked;
  scene.shop.on('/app-api/auth/sessions', { body: { items: [items[0] ?? {}] } });
  await state.revoke({ id: 'other' });
  late.give({ items });
  await reading;
  expect(state.sessions).toEqual([items[0]]);
});

test('whoever waits for the list while a device is signed out gets it', async () => {
  const { scene, state, late } = await openList();
  void state.renew();
  await late.asked;
  const reading = state.load();
  scene.shop.on('/app-api/auth/sessions', { body: { items: [{ id: 'mine' }, { id: 'new' }] } });
  await state.revoke({ id: 'other' });
  late.give({ items });
  await reading;
  expect([state.sessions, state.loading]).toEqual([[{ id: 'mine' }, { id: 'new' }], false]);
});

test('a device is signed out although the line is lost and the page is left meanwhile', async () => {
  const scene = new AuthScene();
  const state = new SessionsState({ auth: await scene.signIn(), recovery });
  const lost = scene.hold('/app-api/auth/logout');
  const revoking = state.revoke({ id: 'other' });
  await lost.asked;
  state.dispose();
  scene.shop.online = false;
  lost.fail();
  expect(await revoking).toBe(false);
  await clock.advance(20_000);
  scene.shop.online = true;
  scene.shop.takePaths();
  scene.shop.on('/app-api/auth/logout', {});
  await clock.advance(60_000);
  expect(scene.sent('/auth/logout')).toEqual([{ session_id: 'other' }]);
});
