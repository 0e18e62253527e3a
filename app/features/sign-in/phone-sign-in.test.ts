/*
 * Plays sign-in by phone code from the shopper's side, against a shop whose answers are scripted
 * and a clock that moves when a test advances it. A test tells the shop what to answer, calls the
 * auth object, and then compares its visible state, the bodies that were sent and the stored
 * record. The order matters: a code can be checked after a challenge has been issued, and a resend
 * counts from that challenge's times. Tests about late answers hold a request open, change the
 * state meanwhile, and then let the answer go.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { instantText } from '../../base/instant.ts';
import type { JsonObject } from '../../base/json.ts';
import { SecureSessionStorage } from '../../data/session/session-storage.ts';
import { AuthScene, phone } from './auth-scene.testing.ts';

/**
 * The paths as the shop sees them, with /app-api in front of what PhoneSignIn passes to send.
 */
const asks = '/app-api/auth/otp/request';
const checks = '/app-api/auth/otp/verify';
/**
 * Persian digits and spaces, as a shopper may type them. It normalizes to the same phone as
 * '09121234567', which the retry test relies on.
 */
const typed = '۰۹۱۲ ۱۲۳ ۴۵۶۷';

let scene: AuthScene;
beforeEach(() => {
  scene = new AuthScene();
  // The scene must exist before challenge() runs, since the expiry is reckoned from its clock.
  scene.shop.on(asks, { body: challenge() }).on(checks, () => ({ body: scene.session() }));
});

function challenge(more: JsonObject = {}): JsonObject {
  // By default a resend is allowed after 60 seconds and the code lives for 300, counted from the
  // moment this is called and not from when the shop answers. Fields in `more` come last and so
  // win.
  return { challenge_id: 'c1', retry_after: 60, expires_at: inSeconds(300), ...more };
}

function inSeconds(seconds: number): string {
  return instantText(scene.clock.now() + seconds * 1000);
}

/** The bodies that were sent to a path. */
function sent(path: string): JsonObject[] {
  return scene.shop.requests.filter((request) => request.path === path).map(({ body }) => JSON.parse(body));
}

test('the whole road: a phone, its code, and the account', async () => {
  expect(await scene.auth.requestOtp(typed, false)).toBe(true);
  expect(scene.auth.challenge).toMatchObject({ id: 'c1', phone, retryAfter: 60, deliveryStatus: 'pending' });
  expect(await scene.auth.verifyOtp(' ۱۲۳۴۵۶ ')).toBe(true);
  // The code was typed in Persian digits with spaces around it; verifyOtp converts and trims it
  // before its six-digit check. No Google account is held, so the body has neither a continuation
  // token nor a link consent.
  expect(sent(checks)).toEqual([{ challenge_id: 'c1', code: '123456', device_name: 'Zelvora Android' }]);
  expect(scene.auth).toMatchObject({ signedIn: true, busy: false, error: undefined, challenge: undefined });
  expect(await scene.record()).toMatchObject({ access_token: 'token-one', session_id: 'session-one' });
});

describe('asking for a code', () => {
  test('again after a lost answer is the same request', async () => {
    scene.shop.lose(asks, 1);
    expect(await scene.auth.requestOtp(typed, false)).toBe(false);
    expect(scene.auth.error).toContain('تلاش دوباره همین درخواست را بررسی می');
    expect(sent(asks)).toHaveLength(1);
    // The lost answer left the request id in place and brought no challenge, so _requestUnderWay
    // finds the same id for the same normalized phone, however it is typed.
    expect(await scene.auth.requestOtp('09121234567', false)).toBe(true);
    const [first, second] = sent(asks);
    expect(second).toEqual(first);
    expect(first).toEqual({ phone, request_id: expect.stringMatching(/^[0-9a-f-]{36}$/) });
  });

  test('for another phone is a new one', async () => {
    await scene.auth.requestOtp(typed, false);
    await scene.auth.requestOtp('09120000000', false);
    const [first, second] = sent(asks);
    expect(second?.request_id).not.toBe(first?.request_id);
    expect(scene.auth.challenge?.phone).toBe('+989120000000');
  });

  test('to be sent again waits for its time, and never makes the code live longer', async () => {
    await scene.auth.requestOtp(typed, false);
    // With a wait of 60 seconds, resendAt is 60,000 ms after the request. At 59,999 the resend is
    // turned down before anything is sent; one millisecond later it may go.
    await scene.clock.advance(59_999);
    expect(await scene.auth.requestOtp(typed, true)).toBe(false);
    expect(sent(asks)).toHaveLength(1);
    await scene.clock.advance(1);
    const { expiresAt } = scene.auth.challenge ?? {};
    // The first code ends 300 seconds after the start. This answer, given at second 60, claims 900
    // more, thus second 960; readChallenge takes the earlier of the two, so 300 stands.
    scene.shop.on(asks, { body: challenge({ expires_at: inSeconds(900) }) });
    expect(await scene.auth.requestOtp(typed, true)).toBe(true);
    expect(sent(asks)[1]).toEqual({ ...sent(asks)[0], resend: true });
    expect(scene.auth.challenge?.expiresAt).toBe(expiresAt);

    await scene.clock.advance(60_000);
    // A resend must bring the same challenge id. Another one makes readChallenge throw before
    // otp.challenge is assigned, so the shopper keeps c1 and can still use its code.
    scene.shop.on(asks, { body: challenge({ challenge_id: 'another' }) });
    expect(await scene.auth.requestOtp(typed, true)).toBe(false);
    expect(scene.auth).toMatchObject({ error: 'پاسخ ورود معتبر نیست.', challenge: { id: 'c1' } });
  });

  test('after the old one has expired is a new request', async () => {
    await scene.auth.requestOtp(typed, false);
    // A code is live while expiresAt is greater than now, so at exactly 300 seconds it is over.
    // The request then gets a new id and goes without the resend flag, although resend was asked
    // for.
    await scene.clock.advance(300_000);
    await scene.auth.requestOtp(typed, true);
    const [first, second] = sent(asks);
    expect(second?.request_id).not.toBe(first?.request_id);
    expect(second).not.toHaveProperty('resend');
  });

  // Each row gives the odd fields, the expected wait and the expected life in seconds. A missing
  // wait becomes 60, 0 becomes 1, 900 becomes 300, and the text '30' is read as a number. An
  // expiry that is missing or can't be parsed falls back to 300 seconds from now.
  test.each([
    [{ retry_after: undefined }, 60, 300],
    [{ retry_after: 0 }, 1, 300],
    [{ retry_after: 900, expires_at: 'soon' }, 300, 300],
    [{ retry_after: '30', expires_at: undefined }, 30, 300],
  ])('with the answer %j', async (more, retryAfter, life) => {
    const now = scene.clock.now();
    scene.shop.on(asks, { body: { ...challenge(), ...more } });
    await scene.auth.requestOtp(typed, false);
    expect(scene.auth.challenge).toMatchObject({
      retryAfter,
      resendAt: now + retryAfter * 1000,
      expiresAt: now + life * 1000,
    });
  });

  test('falls back to a plain message when the shop has no other', async () => {
    scene.auth.androidSmsRetriever = true;
    expect(scene.auth.preferAndroidSms(typed)).toBe(true);
    scene.shop.on(asks, { status: 409, body: { code: 'android_sms_unavailable', message: 'پیامک ساده' } });
    expect(await scene.auth.requestOtp(typed, false, { androidSms: true })).toBe(false);
    expect(scene.auth).toMatchObject({ error: 'پیامک ساده', androidSmsRetriever: false });
    // The refusal cleared the request id, so no request is under way and the phone's capability
    // decides, which has just been switched off. The next request therefore has no sms_format.
    expect(scene.auth.preferAndroidSms(typed)).toBe(false);
    scene.shop.on(asks, { body: challenge() });
    await scene.auth.requestOtp(typed, false);
    expect(sent(asks).map((body) => body.sms_format)).toEqual(['android_hash', undefined]);
  });

  test('starts afresh when the shop has forgotten the old request', async () => {
    await scene.auth.requestOtp(typed, false);
    await scene.clock.advance(60_000);
    // The code challenge_expired makes _requestFailure drop both the challenge and the request id,
    // so a further attempt would begin under a new id.
    scene.shop.on(asks, { status: 410, body: { code: 'challenge_expired', message: 'تازه بگیرید' } });
    await scene.auth.requestOtp(typed, true);
    expect(scene.auth).toMatchObject({ challenge: undefined, error: 'تازه بگیرید' });
  });

  test('needs an Iranian mobile phone', async () => {
    expect(await scene.auth.requestOtp('021 1234', false)).toBe(false);
    expect(scene.auth).toMatchObject({ busy: false, error: 'شماره همراه را به‌درستی وارد کنید.' });
    expect(scene.shop.requests).toEqual([]);
  });
});

describe('an answer that comes too late', () => {
  // The changes are functions because this table is built before beforeEach has made a scene.
  const changes: [string, () => unknown][] = [
    ['the shopper went back to the phone', () => scene.auth.resetChallenge()],
    ['the sign-in was given up', () => scene.auth.cancelGoogleContinuation()],
    ['somebody has signed in', () => scene.signIn()],
    ['the shopper has signed out', () => scene.auth.logout()],
  ];

  test.each(changes)('brings no code when %s, and the next request works', async (_, change) => {
    // A late answer leaves requestOtp through its isCurrent check, a late failure through its
    // catch block; neither may leave an error behind. Both rounds share one scene, so the second
    // also shows that the first left nothing busy.
    for (const ending of ['answer', 'failure']) {
      const { asked, give, fail } = scene.hold(asks);
      const requesting = scene.auth.requestOtp(typed, false);
      // The change has to wait until the request is out: requestOtp also checks isCurrent before
      // sending, and an earlier change could keep the request from being sent at all.
      await asked;
      await change();
      if (ending === 'answer') give(challenge());
      else fail();
      expect(await requesting).toBe(false);
      expect(scene.auth).toMatchObject({ busy: false, error: undefined, challenge: undefined });
    }
    scene.shop.on(asks, { body: challenge() });
    expect(await scene.auth.requestOtp(typed, false)).toBe(true);
  });

  test('signs nobody in after a sign-out, and its session is ended at the shop', async () => {
    await scene.auth.requestOtp(typed, false);
    scene.shop.on('/app-api/auth/logout', {});
    const { asked, give } = scene.hold(checks);
    const checking = scene.auth.verifyOtp('123456');
    await asked;
    await scene.auth.logout();
    give(scene.session());
    expect(await checking).toBe(false);
    expect(scene.auth).toMatchObject({ signedIn: false, busy: false });
    expect(await scene.record()).toBeUndefined();
    // When steps.generation has moved on, verifyOtp hands the answer to unadopted.discard and not
    // to accept. The session is ended with its own token, though nobody was ever signed in with it
    // here.
    expect(scene.shop.requests.at(-1)).toMatchObject({
      path: '/app-api/auth/logout',
      body: '{"session_id":"session-one"}',
      headers: { Authorization: 'Bearer token-one' },
    });
  });

  test('signs nobody in when the shopper signs out while the session is being stored', async () => {
    await scene.auth.requestOtp(typed, false);
    const stored = Promise.withResolvers<void>();
    // Bound before the spy takes its place; otherwise the mock would call itself.
    const write = scene.storage.write.bind(scene.storage);
    vi.spyOn(scene.storage, 'write').mockImplementation(async (text) => {
      await stored.promise;
      await write(text);
    });
    const checking = scene.auth.verifyOtp('123456');
    // verifyOtp has several asynchronous steps before it stores anything, so the test polls until
    // a write has begun and is hanging.
    await expect.poll(() => scene.storage.write).toHaveBeenCalled();
    // Not awaited until the write is released: if signing out has to wait for that write, awaiting
    // it here would hang the test.
    const leaving = scene.auth.logout();
    stored.resolve();
    expect(await checking).toBe(false);
    await leaving;
    expect(scene.auth.signedIn).toBe(false);
    expect(await scene.record()).toBeUndefined();
  });
});

test('only one step runs at a time', async () => {
  const { asked, give } = scene.hold(asks);
  const first = scene.auth.requestOtp(typed, false);
  await asked;
  expect(await scene.auth.requestOtp(typed, false)).toBe(false);
  expect(await scene.auth.verifyOtp('123456')).toBe(false);
  give(challenge());
  expect(await first).toBe(true);
  expect(scene.shop.requests).toHaveLength(1);
});

describe('checking a code', () => {
  // Runs after the outer beforeEach, so each test below starts with challenge c1. Returning the
  // promise makes Vitest wait for it.
  beforeEach(() => scene.auth.requestOtp(typed, false));

  test.each([
    ['five digits', '12345', {}, 'کد شش‌رقمی را وارد کنید.'],
    ['a wrong code', '123456', { status: 422, body: { message: 'کد نادرست است' } }, 'کد نادرست است'],
    [
      'a session that is over',
      '123456',
      { body: { expires_at: '2020-01-01T00:00:00Z' } },
      'اطلاعات نشست معتبر نیست.',
    ],
    [
      'a session that no header can carry',
      '123456',
      { body: { access_token: 'a\0' } },
      'اطلاعات نشست معتبر نیست.',
    ],
    ['a session without an account', '123456', { body: { profile: {} } }, 'اطلاعات نشست معتبر نیست.'],
    [
      'a phone without an account',
      '123456',
      { body: { registered: false, registration_method: 'phone' } },
      'برای ادامه، شماره همراه حساب فروشگاه را تأیید کنید.',
    ],
  ])('%s leaves the shopper where they were', async (_, code, answer, message) => {
    // The row's fields are laid over a complete session, so a row spoils just what it names. The
    // first row has no body; spreading false adds nothing, and its five digits are refused before
    // the shop is asked.
    scene.shop.on(checks, { ...answer, body: { ...scene.session(), ...('body' in answer && answer.body) } });
    expect(await scene.auth.verifyOtp(code)).toBe(false);
    expect(scene.auth).toMatchObject({
      signedIn: false,
      busy: false,
      error: message,
      challenge: { id: 'c1' },
    });
  });

  test('of a new phone opens the way to an account until its time is over', async () => {
    const grant = { registered: false, registration_token: 'r', expires_at: inSeconds(600) };
    scene.shop.on(checks, { body: { ...grant, identity_policy: null } });
    // False means that nobody is signed in, not that something failed: the grant is open and there
    // is no error.
    expect(await scene.auth.verifyOtp('123456')).toBe(false);
    expect(scene.auth).toMatchObject({ registrationReady: true, error: undefined });
    // The grant keeps what _readGrant picks: `registered` is dropped, missing terms become an
    // empty object, and a policy of null stays because the key was present.
    expect(scene.auth.registrationGrant).toEqual({
      registration_token: 'r',
      expires_at: grant.expires_at,
      terms: {},
      identity_policy: null,
    });
    // At 600 seconds the expiry timer resets the draft, which raises the revision from 0 to 1, but
    // keeps the grant so that the screen can say what happened.
    await scene.clock.advance(600_000);
    expect(scene.auth).toMatchObject({ registrationReady: false, registrationDraftRevision: 1 });
  });

  test('that cannot be kept signs nobody in', async () => {
    vi.spyOn(scene.storage, 'write').mockRejectedValueOnce(new Error('disk full'));
    expect(await scene.auth.verifyOtp('123456')).toBe(false);
    expect(scene.auth).toMatchObject({ signedIn: false, busy: false });
    expect(scene.auth.error).toBe('تأیید ورود انجام نشد. دوباره تلاش کنید.');
  });
});

test('a full phone is told as such, and not as a bad line', async () => {
  const full = new SecureSessionStorage({
    read: async () => undefined,
    write: () => Promise.reject(new Error('database or disk is full')),
    delete: async () => undefined,
    readAll: async () => new Map(),
  });
  // This scene has a clock of its own, so the expiry below comes from phone.inSeconds; the helper
  // above reads the clock of the shared scene. The name also hides the imported phone number here.
  const phone = new AuthScene({ storage: full });
  phone.shop.on('/app-api/auth/otp/request', {
    body: { challenge_id: 'c', expires_at: phone.inSeconds(300) },
  });
  phone.shop.on('/app-api/auth/otp/verify', { body: phone.session() });
  expect(await phone.auth.requestOtp(typed, false)).toBe(true);
  expect(await phone.auth.verifyOtp('123456')).toBe(false);
  // The wording of the storage error leads to advice about free space, in place of verifyOtp's
  // general fallback message.
  expect(phone.auth.error).toBe('ذخیره روی دستگاه انجام نشد. فضای خالی را بررسی کنید.');
});

test('a half-typed phone waits for the shopper, but only a phone, and only until somebody is signed in', async () => {
  // Accepted text is kept as typed, without converting its digits. Refused text empties the draft
  // and doesn't bring back the previous one. The last row leaves '0912' behind on purpose for the
  // check at the end, which shows that it is gone after signing in and out.
  for (const [text, kept] of [
    ['۰۹۱۲ ۳', '۰۹۱۲ ۳'],
    ['0912x', ''],
    ['1'.repeat(33), ''],
    ['0912', '0912'],
  ] as const) {
    scene.auth.updateLoginPhoneDraft(text);
    expect(scene.auth.loginPhoneDraft).toBe(kept);
  }
  scene.shop.on('/app-api/auth/logout', {});
  await scene.auth.requestOtp(typed, false);
  await scene.auth.verifyOtp('123456');
  await scene.auth.logout();
  expect(scene.auth.loginPhoneDraft).toBe('');
});
