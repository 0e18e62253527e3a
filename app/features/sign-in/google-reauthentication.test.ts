/*
 * Runs the fresh Google proof of a signed-in shopper against a fake shop, phone and clock. The
 * setup lets every step succeed: the shop gives a challenge, the phone a proof, and the shop
 * accepts it with a new profile. The other tests replace one handler and expect a `false`, a
 * message for the shopper, and the stage and code of the failure.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { HostError } from '../../platform/platform.ts';
import { AuthScene } from './auth-scene.testing.ts';

const challenge = '/app-api/account/reauth/google/challenge';
const check = '/app-api/account/reauth/google';
const nonce = 'n'.repeat(32);
let scene: AuthScene;

beforeEach(async () => {
  vi.spyOn(console, 'debug').mockImplementation(() => undefined);
  scene = new AuthScene();
  await scene.signIn();
  scene.auth.googleServerClientId = 'client';
  scene.host
    .set('reauthenticateGoogle', () => ({ idToken: 'proof' }))
    .set('cancelGoogleReauthentication', () => null);
  // The challenge is answered by a function, so that its 60 seconds count from the moment it is
  // asked for.
  scene.shop
    .on(challenge, () => ({ body: { challenge_id: 'c', nonce, expires_at: scene.inSeconds(60) } }))
    .on(check, { body: { reauthenticated: true, profile: { id: 7, display_name: 'نو' } } });
});

test('the shopper proves to hold the Google account, and the profile is new', async () => {
  expect(await scene.auth.reauthenticateGoogle()).toBe(true);
  expect(scene.auth).toMatchObject({ busy: false, error: undefined, reauthenticationFailure: undefined });
  expect(scene.auth.profile.display_name).toBe('نو');
  expect(scene.sent('/account/reauth/google')).toEqual([{ id_token: 'proof', challenge_id: 'c' }]);
});

// The cases follow the stages in which a proof can fail. "net work" has a space, which a recorded
// code may not have, so it becomes "unknown". The slow phone answers after exactly 60 seconds,
// when the challenge has just expired; that failure is found here and not by the shop, yet is
// recorded as `server_403`, still in stage "google".
test.each<[string, () => unknown, string, string, string]>([
  [
    'closes the window',
    () => prompt(new HostError('cancelled')),
    'google',
    'native_cancelled',
    'تأیید حساب لغو شد.',
  ],
  [
    'meets a Google that fails',
    () => prompt(new HostError('net work')),
    'google',
    'unknown',
    'تأیید Google انجام نشد. دوباره تلاش کنید.',
  ],
  [
    'has a phone without Google',
    () => scene.host.delete('reauthenticateGoogle'),
    'google',
    'native_method_missing',
    'تأیید Google در این نسخه اجرا نشد. برنامه را دوباره باز کنید.',
  ],
  [
    'takes too long',
    () =>
      scene.host.set('reauthenticateGoogle', () =>
        scene.clock.advance(60_000).then(() => ({ idToken: 'a' })),
      ),
    'google',
    'server_403',
    'زمان تأیید حساب پایان یافت. دوباره تلاش کنید.',
  ],
  [
    'has no connection',
    () => scene.shop.on(challenge, () => Promise.reject(new ConnectionError('Offline'))),
    'challenge',
    'connection_failed',
    'ارتباط با فروشگاه برقرار نشد. اتصال مستقیم یا پروکسی را بررسی کنید.',
  ],
  [
    'is not believed',
    () => scene.shop.on(check, { body: {} }),
    'verify',
    'server_502',
    'پاسخ تأیید حساب معتبر نبود.',
  ],
  [
    'gets the profile of somebody else',
    () => scene.shop.on(check, { body: { reauthenticated: true, profile: { id: 8 } } }),
    'storage',
    'server_401',
    'نشست تغییر کرده است. دوباره وارد شوید.',
  ],
])('a shopper who %s has proved nothing', async (_, change, stage, code, error) => {
  change();
  expect(await scene.auth.reauthenticateGoogle()).toBe(false);
  // A failed proof does not end the session, not even one recorded as `server_401`.
  expect(scene.auth).toMatchObject({
    signedIn: true,
    busy: false,
    error,
    reauthenticationFailure: { stage, code },
  });
  expect(console.debug).toHaveBeenCalledWith(`Zelvora Google reauth: ${stage}/${code}`);
});

function prompt(failure: Error): void {
  scene.host.set('reauthenticateGoogle', () => Promise.reject(failure));
}

test.each<[string, () => unknown]>([
  ['leaves the page', () => scene.auth.cancelGoogleReauthentication()],
  ['signs out', () => scene.auth.logout()],
])('the window closes when the shopper %s', async (_, leave) => {
  const opened = Promise.withResolvers<void>();
  const closed = Promise.withResolvers<never>();
  scene.host.set('reauthenticateGoogle', () => {
    opened.resolve();
    return closed.promise;
  });
  // Acts like a phone that closes its window: the open question fails only because it is taken
  // back, so the test would hang if leaving did not reach the phone.
  scene.host.set('cancelGoogleReauthentication', () => {
    closed.reject(new HostError('cancelled'));
    return null;
  });
  const proving = scene.auth.reauthenticateGoogle();
  // Leaving any earlier would meet the request for the challenge and not the open window.
  await opened.promise;
  await leave();
  expect(await proving).toBe(false);
  expect(scene.auth).toMatchObject({ busy: false, error: 'تأیید حساب لغو شد.' });
});
