/*
 * Follows a sign-in with Google from the choice of an account to a session, against a fake shop,
 * phone and clock. The shop answers a proof in one of three ways: with a session, with a demand
 * for a fresher proof, or with a continuation that first needs a verified phone. The last way is
 * tested furthest, through codes, consent, registration, expiry and restarts. `start` begins a new
 * run over the same storage and replaces `scene.auth`, so values of the old run must be taken
 * before it.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { HostError } from '../../platform/platform.ts';
import { AuthScene, phone } from './auth-scene.testing.ts';
import { RegistrationIdentity } from './registration-identity.ts';

const google = '/app-api/auth/google';
const nonce = 'n'.repeat(32);
let scene: AuthScene;

beforeEach(() => {
  scene = new AuthScene();
  start();
  scene.host
    .set('initialize', () => null)
    .set('signOut', () => null)
    .set('authenticate', () => ({ idToken: 'proof' }))
    .set('cancelGoogleReauthentication', () => null);
  scene.shop
    .on(google, () => ({ body: scene.session() }))
    .on('/app-api/auth/otp/request', () => ({
      body: { challenge_id: 'c1', expires_at: scene.inSeconds(300) },
    }))
    .on('/app-api/auth/otp/verify', () => ({ body: scene.session() }))
    .on('/app-api/auth/logout', {});
});

/** The next run of the application, as the hub sets it up. */
function start() {
  const auth = scene.restart();
  // Not part of the stored record, so each run needs it anew; without it `signInWithGoogle`
  // returns false.
  auth.googleServerClientId = 'client';
  return auth;
}

/** The shop knows the Google account, and wants a phone with it. */
function continuation(more: JsonObject = {}): JsonObject {
  // By default it lasts 600 seconds from the moment of the answer, within the 660 that are
  // accepted. `more` comes last, so that a test can spoil single fields.
  return {
    registered: false,
    identity_verification_required: true,
    continuation_token: 'waiting',
    continuation_expires_at: scene.inSeconds(600),
    registration_method: 'phone',
    existing_account_detected: true,
    ...more,
  };
}

test('a Google account opens the account that is linked to it', async () => {
  const initialize = vi.fn(() => null);
  scene.host.set('initialize', initialize);
  expect(await scene.auth.signInWithGoogle()).toBe(true);
  expect(scene.auth).toMatchObject({ signedIn: true, busy: false, error: undefined });
  expect(scene.sent('/auth/google')).toEqual([{ id_token: 'proof', device_name: 'Zelvora Android' }]);
  await scene.auth.logout();
  expect(await scene.auth.signInWithGoogle()).toBe(true);
  // Two sign-ins, one call: `GoogleAccounts` does not keep count itself, so its caller has to.
  expect(initialize.mock.calls).toEqual([[{ serverClientId: 'client' }]]);
});

test('without a client id there is no Google', async () => {
  scene.auth.googleServerClientId = undefined;
  expect(await scene.auth.signInWithGoogle()).toBe(false);
  expect(scene.auth.error).toBeUndefined();
});

// Choosing no account is the shopper's own decision and leaves no message; the other two cases do.
// In none of them does the shop hear of the attempt.
test.each<[string, () => JsonObject, string | undefined]>([
  ['the shopper chooses no account', () => fail('canceled'), undefined],
  ['Google fails', () => fail('network_error'), 'ورود با Google انجام نشد. دوباره تلاش کنید.'],
  ['Google gives no proof', () => ({ idToken: null }), 'تأیید Google دریافت نشد.'],
])('when %s, nobody is signed in', async (_, authenticate, error) => {
  scene.host.set('authenticate', authenticate);
  expect(await scene.auth.signInWithGoogle()).toBe(false);
  expect(scene.auth).toMatchObject({ signedIn: false, busy: false, error });
  expect(scene.sent('/auth/google')).toEqual([]);
});

function fail(code: string): never {
  // Returning `never` lets this be used in handlers of any return type.
  throw new HostError(code);
}

describe('a shop that wants a fresh proof', () => {
  beforeEach(() => {
    // Replaces the route of the outer setup. A proof without a challenge is refused, so each
    // sign-in here has to go the long way: first proof, 403, challenge, second proof.
    scene.shop
      .on(google, ({ body }) =>
        'challenge_id' in JSON.parse(body)
          ? { body: scene.session() }
          : { status: 403, body: { code: 'fresh_google_required' } },
      )
      .on(`${google}/challenge`, () => ({
        body: { challenge_id: 'fresh', nonce, expires_at: scene.inSeconds(60) },
      }));
    scene.host.set('reauthenticateGoogle', () => ({ idToken: 'fresher' }));
  });

  test('gets one with its nonce in it', async () => {
    const prove = vi.fn(() => ({ idToken: 'fresher' }));
    scene.host.set('reauthenticateGoogle', prove);
    expect(await scene.auth.signInWithGoogle()).toBe(true);
    expect(prove.mock.calls).toEqual([[{ serverClientId: 'client', nonce }]]);
    // The first request, at index 0, is the one that was refused.
    expect(scene.sent('/auth/google')[1]).toMatchObject({ id_token: 'fresher', challenge_id: 'fresh' });
  });

  // Closing this window does leave a message, unlike choosing no account at the start. The nonce
  // "b" is far below the 32 characters that `readChallenge` asks for.
  test.each<[string, () => void, string]>([
    [
      'the shopper closes the window',
      () => scene.host.set('reauthenticateGoogle', () => fail('cancelled')),
      'ورود با Google انجام نشد.',
    ],
    [
      'it comes too late',
      () =>
        scene.host.set('reauthenticateGoogle', async () => {
          // The challenge lasts 60 seconds, so a proof that takes exactly as long is already too
          // late.
          await scene.clock.advance(60_000);
          return { idToken: 'fresher' };
        }),
      'تأیید تازه Google دریافت نشد. دوباره تلاش کنید.',
    ],
    [
      'its nonce is too short',
      () => scene.shop.on(`${google}/challenge`, { body: { challenge_id: 'a', nonce: 'b' } }),
      'درخواست تأیید تازه Google معتبر نیست.',
    ],
  ])('gets none when %s', async (_, change, error) => {
    change();
    expect(await scene.auth.signInWithGoogle()).toBe(false);
    expect(scene.auth).toMatchObject({ signedIn: false, busy: false, error });
  });
});

test('a session that comes after the shopper has left is ended at the shop, once', async () => {
  for (let attempt = 0; attempt < 2; attempt++) {
    const { asked, give } = scene.hold(google);
    const signingIn = scene.auth.signInWithGoogle();
    // The shopper must leave while the shop is still working on the answer; otherwise no session
    // would come late.
    await asked;
    await scene.auth.cancelGoogleContinuation();
    give(scene.session());
    expect(await signingIn).toBe(false);
  }
  expect(scene.auth).toMatchObject({ signedIn: false, busy: false });
  // Both rounds are given the same session, and the second does not send its logout again.
  expect(scene.sent('/auth/logout')).toEqual([{ session_id: 'session-one' }]);
});

describe('a Google account that needs a phone', () => {
  beforeEach(async () => {
    scene.shop.on(google, () => ({ body: continuation() }));
    // False means only that there is no session yet; the sign-in goes on with the phone.
    expect(await scene.auth.signInWithGoogle()).toBe(false);
  });

  test('is linked to the account of the phone, with consent', async () => {
    expect(scene.auth).toMatchObject({
      googleContinuation: { token: 'waiting', existingAccountDetected: true },
      error: undefined,
      busy: false,
    });
    expect(await scene.auth.requestOtp(phone, false)).toBe(true);
    // Refused before anything is sent: the list of requests below holds just the attempt with
    // consent.
    expect(await scene.auth.verifyOtp('123456')).toBe(false);
    expect(scene.auth.error).toBe('برای ادامه، اتصال Google به حساب شماره همراه را تأیید کنید.');
    expect(await scene.auth.verifyOtp('123456', { linkConsent: true })).toBe(true);
    expect(scene.sent('/auth/otp/request')[0]).toMatchObject({ continuation_token: 'waiting' });
    expect(scene.sent('/auth/otp/verify')).toEqual([
      {
        challenge_id: 'c1',
        code: '123456',
        device_name: 'Zelvora Android',
        continuation_token: 'waiting',
        link_consent: true,
      },
    ]);
    expect(scene.auth.googleContinuation).toBeUndefined();
    // With the record gone as well, a restart does not bring the finished sign-in back.
    expect(await scene.continuationStorage.read()).toBeUndefined();
  });

  test('goes on after a restart with the same phone and code', async () => {
    await scene.auth.requestOtp(phone, false, { androidSms: true });
    // Taken from the old run, to be compared with what the new one has read from the record.
    const { challenge, googleContinuation } = scene.auth;
    await start().restore();
    expect(scene.auth).toMatchObject({ challenge, googleContinuation });
    expect(scene.auth.preferAndroidSms(phone)).toBe(true);
    expect(await scene.auth.verifyOtp('123456', { linkConsent: true })).toBe(true);
  });

  test('may open a new account, also over restarts', async () => {
    // The phone has no account yet, so a correct code brings a permission to register and no
    // session.
    scene.shop.on('/app-api/auth/otp/verify', () => ({
      body: { registered: false, registration_token: 'r', expires_at: scene.inSeconds(1800) },
    }));
    await scene.auth.requestOtp(phone, false);
    await scene.auth.verifyOtp('123456', { linkConsent: true });
    await start().restore();
    // The consent given with the code is in the record too, so the restart does not lose it.
    expect(scene.auth).toMatchObject({ registrationReady: true, linkConsent: true });
    scene.shop.on('/app-api/auth/register', () => ({ body: scene.session() }));
    const nobody = RegistrationIdentity.empty;
    // Without consent nothing is sent; the single request below comes from the second call.
    expect(await scene.auth.register(nobody, false, false)).toBe(false);
    expect(await scene.auth.register(nobody, true, false)).toBe(true);
    expect(scene.sent('/auth/register')).toEqual([
      expect.objectContaining({ continuation_token: 'waiting', link_consent: true }),
    ]);
  });

  test('gets no new code in its last minute, but the last one can still be typed', async () => {
    // Of 600 seconds 120 are left, more than the 60 that a new code needs.
    await scene.clock.advance(480_000);
    await scene.auth.requestOtp(phone, false);
    // Now 59 seconds are left: too few to ask for a code, enough to check one. The code itself
    // lasts 300 seconds and is still good.
    await scene.clock.advance(61_000);
    expect(await scene.auth.requestOtp(phone, true)).toBe(false);
    expect(scene.auth.error).toBe('برای ادامه اتصال حساب، Google را دوباره تأیید کنید.');
    expect(await scene.auth.verifyOtp('123456', { linkConsent: true })).toBe(true);
  });

  test('waits no longer than the shop has said, whether the application runs or not', async () => {
    const next = start();
    await next.restore();
    const record = await scene.continuationStorage.read();
    // Exactly the lifetime, which leaves 0 milliseconds; the timer of the running application ends
    // the wait and overwrites the record without the token.
    await scene.clock.advance(600_000);
    expect(next).toMatchObject({ googleContinuation: undefined, googleContinuationExpired: true });
    expect(await scene.continuationStorage.read()).toBe('{"version":1,"expired":true}');

    // Puts the old record back, as if the application had not been running when the time ran out.
    // The first restart recognises it by its own `expires_at` and replaces it, the second reads
    // the replacement.
    await scene.continuationStorage.write(record ?? '');
    for (let run = 0; run < 2; run++) {
      await start().restore();
      expect(scene.auth).toMatchObject({ googleContinuationExpired: true, error: undefined });
      expect(await scene.continuationStorage.read()).toBe('{"version":1,"expired":true}');
    }
    // An expired continuation blocks the phone steps, so that the shopper does not go on without
    // the Google link unawares. Cancelling drops it, and the phone can then be used alone.
    expect(await scene.auth.requestOtp(phone, false)).toBe(false);
    await scene.auth.cancelGoogleContinuation();
    expect(await scene.auth.requestOtp(phone, false)).toBe(true);
  });

  // In turn: no JSON, an unknown version, a phone that is no text, and a record of 65,538
  // characters with its quotes, just over the limit of 65,536.
  test.each([
    'nonsense',
    JSON.stringify({ version: 2, token: 'a', expires_at: '2030-01-01T00:00:00Z' }),
    JSON.stringify({ version: 1, token: 'a', expires_at: '2030-01-01T00:00:00Z', phone: 5 }),
    `"${'x'.repeat(65_536)}"`,
  ])('is asked for anew when its record is broken: %#', async (text) => {
    await scene.continuationStorage.write(text);
    await start().restore();
    // The phone in the third record is read before the continuation is taken over, so a record
    // that fails half-way leaves none behind.
    expect(scene.auth).toMatchObject({
      googleContinuation: undefined,
      googleContinuationExpired: true,
      error: 'ادامه ورود از ذخیره امن خوانده نشد. Google را دوباره تأیید کنید.',
    });
  });
});

// Only `true` counts as a detected account; "yes" is read as false but does not spoil the answer.
// An empty token, another method or a time already past does.
test.each<[JsonObject, boolean]>([
  [{}, true],
  [{ existing_account_detected: 'yes' }, true],
  [{ continuation_token: '' }, false],
  [{ registration_method: 'email' }, false],
  [{ continuation_expires_at: '2020-01-01T00:00:00Z' }, false],
])('the shop asks for a phone with %j: %s', async (more, isValid) => {
  scene.shop.on(google, () => ({ body: continuation(more) }));
  await scene.auth.signInWithGoogle();
  expect(scene.auth.googleContinuation !== undefined).toBe(isValid);
  if (!isValid) expect(scene.auth.error).toBe('ادامه تأیید Google معتبر نیست. دوباره تلاش کنید.');
});

// The limit itself is allowed: 660 seconds is not more than 660,000 milliseconds, 661 is.
test.each([
  [660, true],
  [661, false],
])('a Google account waits %i seconds for its phone: %s', async (seconds, isValid) => {
  scene.shop.on(google, () => ({
    body: continuation({ continuation_expires_at: scene.inSeconds(seconds) }),
  }));
  await scene.auth.signInWithGoogle();
  expect(scene.auth.googleContinuation !== undefined).toBe(isValid);
});

test('a Google account that cannot be remembered must be confirmed again', async () => {
  scene.shop.on(google, () => ({ body: continuation() }));
  // Only the first write fails, so the second sign-in below can be remembered.
  vi.spyOn(scene.continuationStorage, 'write').mockRejectedValueOnce(new Error('disk full'));
  await scene.auth.signInWithGoogle();
  // A continuation that was not written down would be lost at a restart, so it is dropped at once
  // and counts as expired.
  expect(scene.auth).toMatchObject({ googleContinuation: undefined, googleContinuationExpired: true });
  // Being expired holds up the phone steps but not Google, which is the way out of it. The answer
  // is again a continuation, hence false.
  expect(await scene.auth.signInWithGoogle()).toBe(false);
  expect(scene.auth).toMatchObject({
    googleContinuation: { token: 'waiting' },
    googleContinuationExpired: false,
  });
});
