/*
 * Takes a verified phone through registration by way of `scene.auth`, with the shop, the storage
 * and the clock under the test's control. A helper leads the scene to a held grant; from there the
 * tests let the request succeed, get lost, be refused or be restored, and compare what the shopper
 * sees with what the shop was sent. Two rules run through them: a submission stays the same,
 * request id included, while its outcome is unknown, and a session that can't be taken up is ended
 * at the shop. Setting an answer for a path again replaces the earlier one.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { AuthScene, phone } from './auth-scene.testing.ts';
import { RegistrationIdentity } from './registration-identity.ts';

const register = '/app-api/auth/register';
const sara = new RegistrationIdentity('sara', 'سارا', true);
/**
 * Asks for just the two names that `sara` carries, so this policy counts as supported.
 */
const policy = {
  credential_policy: 'otp_only',
  passwordless_consent_required: true,
  fields: ['username', 'display_name'],
};
let scene: AuthScene;

/** A phone has been verified for which the shop knows no account. */
async function verifyNewPhone(more: JsonObject = {}): Promise<void> {
  scene.shop.on('/app-api/auth/otp/request', {
    body: { challenge_id: 'c1', expires_at: scene.inSeconds(300) },
  });
  // `more` is spread last, so a test can replace any field of this answer, such as
  // `identity_policy`.
  scene.shop.on('/app-api/auth/otp/verify', {
    body: {
      registered: false,
      registration_token: 'grant',
      expires_at: scene.inSeconds(1800),
      terms: { required: true },
      identity_policy: policy,
      ...more,
    },
  });
  // The order is fixed: the code can be checked only against the challenge that the request
  // brings.
  await scene.auth.requestOtp(phone, false);
  await scene.auth.verifyOtp('123456');
}

beforeEach(() => {
  scene = new AuthScene();
  // Signing out is answered as well, because sessions that are not taken up are ended through it.
  scene.shop.on(register, () => ({ body: scene.session() })).on('/app-api/auth/logout', {});
});

test('a new shopper chooses names and is signed in', async () => {
  await verifyNewPhone();
  expect(scene.auth).toMatchObject({ registrationReady: true, registrationPolicyUnsupported: false });
  expect(await scene.auth.register(sara, false, false)).toBe(false);
  expect(scene.auth.error).toBe('برای ثبت‌نام، شرایط حساب را تأیید کنید.');
  expect(await scene.auth.register(new RegistrationIdentity('x', 'سارا', true), false, true)).toBe(false);
  expect(scene.auth.error).toContain('۳ تا ۶۰ نویسه');
  // Neither the missing consent to the terms nor the name of one letter got past the device.
  expect(scene.sent('/auth/register')).toEqual([]);

  // Consent to linking is given although no Google account is held, and the body below carries no
  // trace of it.
  expect(await scene.auth.register(sara, true, true)).toBe(true);
  expect(scene.sent('/auth/register')).toEqual([
    {
      registration_token: 'grant',
      request_id: expect.stringMatching(/^[a-f0-9-]{36}$/),
      terms_accepted: true,
      device_name: 'Zelvora Android',
      identity: sara.requestIdentity,
    },
  ]);
  expect(scene.auth).toMatchObject({ signedIn: true, registrationGrant: undefined, busy: false });
  expect(await scene.continuationStorage.read()).toBeUndefined();
});

describe('when the answer is lost', () => {
  beforeEach(async () => {
    await verifyNewPhone();
    // Only this one attempt is offline. It still counts in `scene.sent`, so the tests below find
    // two bodies to compare.
    scene.shop.online = false;
    expect(await scene.auth.register(sara, false, true)).toBe(false);
    scene.shop.online = true;
  });

  test('the same is sent again, and nothing else', async () => {
    expect(scene.auth.error).toContain('تلاش دوباره همین درخواست را بررسی می‌کند');
    expect(await scene.auth.register(new RegistrationIdentity('reza', 'سارا', true), false, true)).toBe(
      false,
    );
    expect(scene.auth.error).toBe('نتیجه درخواست قبلی هنوز مشخص نیست. همان اطلاعات را دوباره بررسی کنید.');
    // Without an identity the draft's is taken, which is still `sara`, so the repeated request
    // matches the one that was sent.
    expect(await scene.auth.register(undefined, false, true)).toBe(true);
    const [first, ...others] = scene.sent('/auth/register');
    // Exactly one more body went out and it equals the first, request id included. The attempt as
    // 'reza' therefore sent nothing.
    expect(others).toEqual([first]);
  });

  test('the next run of the application sends the same', async () => {
    // The new controller shares only the storage with the old one, so the names and the submission
    // found below come from the record written before sending.
    await scene.restart().restore();
    expect(scene.auth.registrationIdentity).toEqual(sara);
    expect(scene.auth.registrationSubmission).toEqual(scene.sent('/auth/register')[0]);
    expect(await scene.auth.register(scene.auth.registrationIdentity, false, true)).toBe(true);
    const [first, second] = scene.sent('/auth/register');
    expect(second).toEqual(first);
  });
});

test.each(['supplied_identity_invalid', 'terms_required'])(
  'after the refusal "%s" the shopper may change everything',
  async (code) => {
    await verifyNewPhone();
    scene.shop.on(register, { status: 422, body: { code, message: 'نام دیگری بنویسید' } });
    expect(await scene.auth.register(sara, false, true)).toBe(false);
    expect(scene.auth).toMatchObject({ error: 'نام دیگری بنویسید', registrationSubmission: undefined });
    scene.shop.on(register, () => ({ body: scene.session() }));
    expect(await scene.auth.register(new RegistrationIdentity('sara2', 'سارا', true), false, true)).toBe(
      true,
    );
    const [first, second] = scene.sent('/auth/register');
    // One id stands for one request, which counts once; changed names are another request and need
    // another id.
    expect(second?.request_id).not.toBe(first?.request_id);
  },
);

test('any other refusal keeps what was sent, and names the incident', async () => {
  await verifyNewPhone();
  // A 403 is not among the refusals that ask for changes, so the submission stays held and the
  // next press repeats it. The incident's id comes from the header, as the body is no object to
  // read it from.
  scene.shop.on(register, {
    status: 403,
    body: 'broken',
    headers: { 'x-zelvora-auth-incident': 'a'.repeat(17) },
  });
  expect(await scene.auth.register(sara, false, true)).toBe(false);
  expect(scene.auth.error).toContain(`شناسه پیگیری: ${'a'.repeat(17)}`);
  expect(scene.auth.registrationSubmission).toBeDefined();
});

test.each([
  ['asks for no names', undefined, true, false],
  ['asks for something new', { fields: ['photo'] }, false, true],
])('a shop that %s', async (_, identityPolicy, accepted, unsupported) => {
  // The null has to be explicit: with the field left out, the helper's default policy would still
  // ask for two names.
  await verifyNewPhone(identityPolicy ? { identity_policy: identityPolicy } : { identity_policy: null });
  expect(scene.auth.registrationPolicyUnsupported).toBe(unsupported);
  expect(await scene.auth.register(undefined, false, true)).toBe(accepted);
  if (unsupported) expect(scene.auth.error).toBe('برای ادامه ثبت‌نام، برنامه را به‌روز کنید.');
  else expect(scene.sent('/auth/register')[0]).not.toHaveProperty('identity');
});

test('what was filled in outlives the application, but not its time', async () => {
  await verifyNewPhone();
  await scene.auth.updateRegistrationDraft(sara, false, true);
  await scene.restart().restore();
  expect(scene.auth).toMatchObject({
    registrationReady: true,
    registrationIdentity: { username: 'sara' },
    registrationTermsAccepted: true,
    challenge: { id: 'c1', phone },
  });
  const { registrationDraftRevision } = scene.auth;
  // The grant was given 1800 seconds, so 1,800,000 milliseconds bring the clock to its end, which
  // already counts as over.
  await scene.clock.advance(1_800_000);
  expect(scene.auth).toMatchObject({
    registrationReady: false,
    registrationIdentity: RegistrationIdentity.empty,
  });
  // The grant outlasts its time while the readiness, the draft and the stored record are gone,
  // which lets a screen tell an expired registration from none.
  expect(scene.auth.registrationGrant).toBeDefined();
  expect(scene.auth.registrationDraftRevision).toBeGreaterThan(registrationDraftRevision);
  expect(await scene.continuationStorage.read()).toBeUndefined();
});

test('a session that comes after the shopper has left is ended at the shop', async () => {
  await verifyNewPhone();
  // `hold` keeps the answer back: `asked` settles once the request has arrived, and `give` then
  // answers it. Cancelling before `asked` could stop the request itself, and there would be no
  // late session to end.
  const { asked, give } = scene.hold(register);
  const registering = scene.auth.register(sara, false, true);
  await asked;
  await scene.auth.cancelGoogleContinuation();
  give(scene.session());
  expect(await registering).toBe(false);
  expect(scene.auth).toMatchObject({ signedIn: false, busy: false });
  expect(scene.sent('/auth/logout')).toEqual([{ session_id: 'session-one' }]);
});

test('a session that cannot be kept is ended at the shop, and the next try works', async () => {
  await verifyNewPhone();
  // The write that fails once is that of the session, not of the continuation, so the request
  // still goes out and the shop opens a session that the device can't keep.
  vi.spyOn(scene.storage, 'write').mockRejectedValueOnce(new Error('disk full'));
  expect(await scene.auth.register(sara, false, true)).toBe(false);
  expect(scene.sent('/auth/logout')).toEqual([{ session_id: 'session-one' }]);
  expect(await scene.auth.register(sara, false, true)).toBe(true);
});

describe('a stored registration', () => {
  let record: JsonObject;
  beforeEach(async () => {
    await verifyNewPhone();
    await scene.auth.updateRegistrationDraft(sara, false, true);
    // Taken from a real draft, so that each case below spoils one field of an otherwise valid
    // record and the refusal can be put down to that field.
    record = JSON.parse((await scene.continuationStorage.read()) ?? '');
  });

  test.each<[string, JsonObject]>([
    ['an id in capitals', { registration_request_id: 'A'.repeat(36) }],
    ['half a draft', { registration_draft: { username: 'sara' } }],
    ['something else sent than filled in', { registration_submission: { request_id: 'x' } }],
    ['a phone that is no text', { phone: 5 }],
    ['a form that this version does not know', { version: 2 }],
  ])('with %s begins anew', async (_, change) => {
    await scene.continuationStorage.write(JSON.stringify({ ...record, ...change }));
    await scene.restart().restore();
    expect(scene.auth).toMatchObject({ registrationGrant: undefined, challenge: undefined });
    expect(scene.auth.error).toBe('اطلاعات ثبت‌نام خوانده نشد. شماره همراهتان را دوباره تأیید کنید.');
    // The second start finds nothing left to complain about: the unreadable record was removed by
    // the first, and the shopper is told once.
    await scene.restart().restore();
    expect(scene.auth.error).toBeUndefined();
  });

  test('is gone once somebody is signed in', async () => {
    await scene.signIn();
    // Written back after the sign-in, so that a session and a registration lie in the storage
    // together. The session wins and the record goes.
    await scene.continuationStorage.write(JSON.stringify(record));
    await scene.restart().restore();
    expect(scene.auth).toMatchObject({ signedIn: true, registrationGrant: undefined });
    expect(await scene.continuationStorage.read()).toBeUndefined();
  });

  test('never disturbs a sign-in that has begun', async () => {
    const next = scene.restart();
    const restored = next.restore();
    // Deliberately not awaited: the request must begin while the restoring is still under way, and
    // the stored grant may then not be put over it.
    void next.requestOtp('09120000000', false);
    await restored;
    expect(next.registrationGrant).toBeUndefined();
  });
});
