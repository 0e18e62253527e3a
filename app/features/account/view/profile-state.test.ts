/*
 * Checks ProfileState against a scripted shop: a failed save keeps the typed names for another
 * press, and it is not repeated on behalf of a session that began meanwhile.
 */
import { expect, test } from 'vitest';
import { ConnectionError } from '../../../base/errors.ts';
import { parseObject } from '../../../base/json.ts';
import { AuthScene } from '../../sign-in/auth-scene.testing.ts';
import { ProfileState } from './profile-state.ts';

const path = '/app-api/account/profile';

test('names whose answer is lost wait for the next press', async () => {
  const scene = new AuthScene();
  const state = new ProfileState(await scene.signIn());
  scene.shop
    .on(path, ({ body }) => ({ body: { profile: { ...scene.profile(), ...parseObject(body) } } }))
    .lose(path, 1);
  state.edit('display_name', ' سارا خانم ');
  expect([await state.save(), state.error]).toEqual([false, 'ذخیره مشخصات انجام نشد.']);
  // Ten minutes of fake time bring no second request: nothing is sent again until save is called.
  await scene.clock.advance(600_000);
  expect(scene.shop.takePaths()).toEqual([path]);
  expect([await state.save(), state.error]).toEqual([true, undefined]);
  expect(scene.auth.profile.display_name).toBe('سارا خانم');
});

test('names whose way was lost are never written into the account that has signed in meanwhile', async () => {
  const scene = new AuthScene();
  const state = new ProfileState(await scene.signIn());
  scene.shop.on(path, async ({ method }) => {
    // The second sign-in lands while the PUT is under way, and then the PUT fails. A repeat would
    // carry the second token, so the test expects a single PUT with the first.
    if (method === 'PUT') await scene.signIn({ access_token: 'two', session_id: 'two', profile: { id: 8 } });
    throw new ConnectionError('Connection lost');
  });
  state.edit('display_name', 'سارا خانم');
  expect(await state.save()).toBe(false);
  const writes = scene.shop.requests.filter(({ method }) => method === 'PUT');
  expect(writes.map(({ headers }) => headers?.Authorization)).toEqual(['Bearer token-one']);
});
