import { expect, test } from 'vitest';
import { Recovery } from '../../../app-state/events/recovery.ts';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { ConnectionError } from '../../../base/errors.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { parseObject } from '../../../base/json.ts';
import { AuthScene } from '../../sign-in/auth-scene.testing.ts';
import { ProfileState } from './profile-state.ts';

const clock = new FakeClock();
const signs = { reconnects: new ValueNotifier(0), reached: new ValueNotifier(true) };
const recovery = new Recovery({ clock, foreground: true }, signs);

test.each([
  [1, true, undefined],
  [2, false, 'ذخیره مشخصات انجام نشد.'],
])('names are saved through a line that loses %i of their answers: %s', async (losses, isSaved, error) => {
  const scene = new AuthScene();
  const state = new ProfileState({ auth: await scene.signIn(), recovery });
  const path = '/app-api/account/profile';
  scene.shop
    .on(path, ({ body }) => ({ body: { profile: { ...scene.profile(), ...parseObject(body) } } }))
    .lose(path, losses);
  state.edit('display_name', ' سارا خانم ');
  expect([await state.save(), state.error]).toEqual([isSaved, error]);
  if (isSaved) expect(scene.auth.profile.display_name).toBe('سارا خانم');
});

test('names whose way was lost are never written into the account that has signed in meanwhile', async () => {
  const scene = new AuthScene();
  const state = new ProfileState({ auth: await scene.signIn(), recovery });
  scene.shop.on('/app-api/account/profile', async ({ method }) => {
    if (method === 'PUT') await scene.signIn({ access_token: 'two', session_id: 'two', profile: { id: 8 } });
    throw new ConnectionError('Connection lost');
  });
  state.edit('display_name', 'سارا خانم');
  expect(await state.save()).toBe(false);
  const writes = scene.shop.requests.filter(({ method }) => method === 'PUT');
  expect(writes.map(({ headers }) => headers?.Authorization)).toEqual(['Bearer token-one']);
});

test.each([
  ['reach the shop once that can be reached', {}, 'سارا خانم'],
  ['give way to newer ones', { display_name: 'بانو' }, 'بانو'],
])('names that were on their way when their page was left %s', async (_, newer, expected) => {
  const scene = new AuthScene();
  const auth = await scene.signIn();
  const state = new ProfileState({ auth, recovery });
  const lost = scene.hold('/app-api/account/profile');
  state.edit('display_name', 'سارا خانم');
  const saving = state.save();
  await lost.asked;
  state.dispose();
  scene.shop.online = false;
  lost.fail();
  expect(await saving).toBe(false);
  await clock.advance(20_000);
  scene.shop.online = true;
  scene.shop.on('/app-api/account/profile', ({ body }) => ({
    body: { profile: { ...scene.profile(), ...parseObject(body) } },
  }));
  await auth.saveProfile(newer);
  await clock.advance(20_000);
  expect(auth.profile.display_name).toBe(expected);
});
