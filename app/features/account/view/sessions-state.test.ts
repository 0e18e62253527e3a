import { expect, test } from 'vitest';
import { AuthScene } from '../../sign-in/auth-scene.testing.ts';
import { SessionsState } from './sessions-state.ts';

test('a list of devices without any, which can not be, leaves what was known', async () => {
  const scene = new AuthScene();
  const state = new SessionsState(await scene.signIn());
  const items = [{ id: 'a', current: true }];
  scene.shop.on('/app-api/auth/sessions', { body: { items } });
  await state.load();
  expect([state.sessions, state.error]).toEqual([items, undefined]);
  scene.shop.on('/app-api/auth/sessions', { body: { items: {} } });
  await state.load();
  expect([state.sessions, state.error]).toEqual([items, 'دریافت نشست‌ها انجام نشد.']);
});
