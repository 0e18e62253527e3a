/*
 * Checks that a second account can be signed in beside an open session and takes its place whole
 * or not at all. The second session lives in the pending sign-in's own controller until `commit`
 * swaps it in, so the tests look at both controllers, at the stored record and at the logouts that
 * reached the shop. Failures inside the swap are brought about by replacing reads or writes of the
 * storage.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { AuthScene, phone } from './auth-scene.testing.ts';
import type { PendingPhoneSignIn } from './pending-phone-sign-in.ts';

const always = () => true;
let scene: AuthScene;
let pending: PendingPhoneSignIn;

beforeEach(async () => {
  scene = new AuthScene();
  scene.shop
    .on('/app-api/auth/otp/request', () => ({
      body: { challenge_id: 'c1', expires_at: scene.inSeconds(300) },
    }))
    .on('/app-api/auth/otp/verify', () => ({ body: second() }))
    .on('/app-api/auth/logout', {});
  // The first session must be open before the pending sign-in is made, which notes that session's
  // identity and generation at once and compares them later.
  await scene.signIn();
  pending = scene.auth.createPendingPhoneSignIn('۰۹۱۲ ۱۲۳ ۴۵۶۷');
});

/** The session of the phone's own account. */
function second(more: JsonObject = {}): JsonObject {
  return scene.session({
    access_token: 'token-two',
    session_id: 'session-two',
    profile: scene.profile(8),
    ...more,
  });
}

async function verify(): Promise<boolean> {
  await pending.auth.requestOtp(phone, false);
  return pending.auth.verifyOtp('123456');
}

/** Which sessions the phone has ended at the shop, with which token. */
function ended(): unknown[] {
  return scene.shop.requests
    .filter(({ path }) => path === '/app-api/auth/logout')
    .map(({ headers, body }) => [headers.Authorization, JSON.parse(body)]);
}

const secondEnd = ['Bearer token-two', { session_id: 'session-two' }];

test('the new account takes the place of the old one in one step', async () => {
  const seen: (string | undefined)[] = [];
  // Added before the code is checked, so a notice sent while the first session was still held
  // would put 'session-one' into the list.
  scene.auth.addListener(() => seen.push(scene.auth.sessionIdentity));
  expect(await verify()).toBe(true);
  expect(scene.auth).toMatchObject({ sessionIdentity: 'session-one', accountId: 7 });
  expect(await pending.commit(always)).toBe(true);
  expect(scene.auth).toMatchObject({ sessionIdentity: 'session-two', accountId: 8, accountRevision: 1 });
  expect(new Set(seen)).toEqual(new Set(['session-two']));
  expect(await scene.record()).toMatchObject({ access_token: 'token-two', session_id: 'session-two' });
  // After a commit `cancel` just disposes of the helper controller; ending the session here would
  // sign out the account that has just taken over.
  pending.cancel();
  expect(ended()).toEqual([]);
});

test('only an open session has room for a second one, and only for one', () => {
  const next = scene.auth.createPendingPhoneSignIn(phone);
  expect([pending.sourceCurrent, next.sourceCurrent]).toEqual([false, true]);
  const message = 'برای ورود به حساب شماره همراه، دوباره تلاش کنید.';
  expect(() => scene.auth.createPendingPhoneSignIn('021 1234')).toThrow(message);
  expect(() => new AuthScene().auth.createPendingPhoneSignIn(phone)).toThrow(message);
});

test('no other phone is asked for a code, nor any other road taken', async () => {
  expect(await pending.auth.requestOtp('09120000000', false)).toBe(false);
  expect(await pending.auth.signInWithGoogle()).toBe(false);
  expect(await pending.auth.register(undefined, false, true)).toBe(false);
  expect(scene.sent('/auth/otp/request')).toEqual([]);
});

describe('without a second account', () => {
  // The last column lists the logouts expected at the shop. The unverified account still came with
  // a named session, which has to be ended there; with `session_id` null there is no name to end
  // it by.
  test.each<[string, JsonObject, string, unknown[]]>([
    [
      'the shop knows none for this phone',
      { registered: false, registration_token: 'r' },
      'حساب موجودی برای این شماره تأیید نشد. به مرحله قبل برگردید.',
      [],
    ],
    [
      'its phone is not verified',
      { profile: { id: 8, identity: { phone_verified: false } } },
      'اطلاعات حساب شماره همراه معتبر نیست.',
      [secondEnd],
    ],
    ['its session has no name', { session_id: null }, 'اطلاعات حساب شماره همراه معتبر نیست.', []],
  ])('because %s', async (_, answer, message, ends) => {
    scene.shop.on('/app-api/auth/otp/verify', { body: { ...second(), ...answer } });
    expect(await verify()).toBe(false);
    expect(pending.auth).toMatchObject({ signedIn: false, error: message });
    expect(ended()).toEqual(ends);
    expect(await pending.commit(always)).toBe(false);
    expect(scene.auth.sessionIdentity).toBe('session-one');
  });
});

test('who signs out while the code is checked is signed out everywhere', async () => {
  await pending.auth.requestOtp(phone, false);
  const { asked, give } = scene.hold('/app-api/auth/otp/verify');
  const checking = pending.auth.verifyOtp('123456');
  await asked;
  await scene.auth.logout();
  give(second());
  expect(await checking).toBe(false);
  expect(scene.auth.signedIn).toBe(false);
  expect(ended()).toContainEqual(secondEnd);
});

test('who gives up ends the second session once', async () => {
  await verify();
  pending.cancel();
  pending.cancel();
  expect(ended()).toEqual([secondEnd]);
  expect(await pending.commit(always)).toBe(false);
});

describe('the old account stays', () => {
  beforeEach(verify);

  test('when the new one cannot be stored; the next try works', async () => {
    // One write fails, that of the new session. The next write puts the former record back and
    // succeeds, so the first session stays and `commit` may be called again.
    vi.spyOn(scene.storage, 'write').mockRejectedValueOnce(new Error('disk full'));
    expect(await pending.commit(always)).toBe(false);
    expect(pending.auth.error).toBe('ورود ذخیره نشد. حساب قبلی شما همچنان باز است؛ دوباره تلاش کنید.');
    expect(scene.auth.sessionIdentity).toBe('session-one');
    expect(await scene.record()).toMatchObject({ session_id: 'session-one' });
    expect(await pending.commit(always)).toBe(true);
  });

  test('when the page is left while the new one is being stored', async () => {
    const record = await scene.record();
    let isOpen = true;
    const write = scene.storage.write.bind(scene.storage);
    // `valid` holds at both checks before the write and fails at the one after it, when the new
    // record is already stored; the former text must then be written back.
    vi.spyOn(scene.storage, 'write').mockImplementationOnce(async (text) => {
      await write(text);
      isOpen = false;
    });
    expect(await pending.commit(() => isOpen)).toBe(false);
    expect(scene.auth.sessionIdentity).toBe('session-one');
    expect(await scene.record()).toEqual(record);
  });

  test('only as long as it can be put back', async () => {
    // Now the write that puts the old record back fails too. The store could hold either session,
    // so it is cleared, the first session is signed out and the second is ended at the shop.
    vi.spyOn(scene.storage, 'write').mockRejectedValue(new Error('disk full'));
    expect(await pending.commit(always)).toBe(false);
    // `commit` does not wait for that clearing, which has its turn after the swap.
    await settle();
    expect(scene.auth).toMatchObject({
      signedIn: false,
      error: 'ذخیره امن ورود انجام نشد. برای ادامه دوباره وارد حساب شوید.',
    });
    expect(await scene.record()).toBeUndefined();
    expect(ended()).toEqual([secondEnd]);
  });
});

test('a sign-out while the new account takes over has the last word', async () => {
  await verify();
  const read = scene.storage.read.bind(scene.storage);
  // The sign-out starts between the two checks of `_swap`, during its read. It is not awaited,
  // because the swap keeps the storage to itself until this read returns. The second check then
  // finds the first session gone, and nothing is written.
  vi.spyOn(scene.storage, 'read').mockImplementationOnce(async () => {
    void scene.auth.logout();
    await settle();
    return read();
  });
  expect(await pending.commit(always)).toBe(false);
  await settle();
  expect(scene.auth.signedIn).toBe(false);
  expect(await scene.record()).toBeUndefined();
  expect(ended()).toContainEqual(secondEnd);
});
