/*
 * Checks that a session outlasts a restart of the scene.
 */
import { expect, test } from 'vitest';
import { AuthScene } from './auth-scene.ts';

test('a sign-in lasts over a restart', async () => {
  const scene = new AuthScene();
  await scene.signIn();
  expect(scene.auth.signedIn).toBe(true);
  const next = scene.restart();
  // The new object starts signed out; the session is there only once `restore` has finished.
  expect(next.signedIn).toBe(false);
  await next.restore();
  expect(next).toMatchObject({ signedIn: true, sessionIdentity: 'session-one', accountId: 7 });
  expect(await next.request('GET', '/account/profile')).toMatchObject({ profile: { id: 7 } });
});
