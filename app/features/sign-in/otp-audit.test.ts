/*
 * Runs sign-ins against a simulated shop and a simulated phone, and checks what the audit trail
 * holds afterwards. The real `PlatformNativeOtpWitness` sits between them, so events pass through
 * the platform channel into `events`, and `answer` decides what the host replies. Tests replace
 * `answer` midway to make a record fail at a chosen step, then look at whether the shop was still
 * asked. The last group covers how codes from messages reach the application.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { createTestPlatform, type TestPlatform } from '../../../host/test-platform.testing.ts';
import { nativeOtpChallengeDigest, nativeOtpRecipientDigest } from '../../data/session/otp-digests.ts';
import { type HostValue, NoHandlerError } from '../../platform/platform.ts';
import { AuthScene, phone } from './auth-scene.testing.ts';
import { NativeOtpWitnessAttempt, PlatformNativeOtpWitness } from './native-otp-witness.ts';
import { SmsAutofill } from './sms-autofill.ts';

const asks = '/app-api/auth/otp/request';
const checks = '/app-api/auth/otp/verify';
const challengeId = 'c'.repeat(32);

let device: TestPlatform;
let scene: AuthScene;
let events: { readonly [key: string]: HostValue }[];
/**
 * The host's reply to a witness event. It is looked up at each call, so a test can change it
 * between two steps.
 */
let answer: (event: (typeof events)[number]) => HostValue;

beforeEach(() => {
  events = [];
  // Gives each witness event its place in the list, from 1 up, because the event is pushed before
  // this is called.
  answer = () => events.length;
  device = createTestPlatform({
    channels: {
      'zelvora/platform': {
        // The event is kept even when `answer` then refuses it, so `events` shows what was sent to
        // the host, not what it accepted.
        recordNativeOtpWitness: (event) => {
          const known = event as (typeof events)[number];
          events.push(known);
          return answer(known);
        },
        // These land in the same list and so use up a number, although the answer itself carries
        // none.
        recordNativeOtpAutofill: (event) => {
          events.push(event as (typeof events)[number]);
          return null;
        },
      },
    },
  });
  scene = new AuthScene({ otpWitness: new PlatformNativeOtpWitness(device.platform.channels) });
  // Only the answer to a code request carries the reference header, hence a `reference` in its
  // `headers` event and null in that of the check.
  scene.shop
    .on(asks, { body: { challenge_id: challengeId }, headers: { 'x-zelvora-auth-request': 'a'.repeat(24) } })
    .on(checks, () => ({ body: scene.session() }));
});
afterEach(() => device.dispose());

test('every step of a sign-in is on record, with neither phone nor code', async () => {
  await scene.auth.requestOtp(phone, false, { androidSms: true });
  await scene.auth.recordRetrieverAutofill();
  await scene.auth.verifyOtp('123456');
  // Read from the body the shop received, which proves that the record and the request share one
  // id.
  const request_id = JSON.parse(scene.shop.requests[0]?.body ?? '').request_id;
  const challenge_digest = nativeOtpChallengeDigest(challengeId);
  const asked = { request_id, kind: 'request', sequence: 1 };
  // The sequence is 5 because four entries come before it: the request's begin, headers and
  // outcome take 1 to 3, and the autofill takes 4.
  const checked = { request_id, kind: 'verify', sequence: 5 };
  // Compares the whole list, so a missing, additional or misplaced event fails the test.
  expect(events).toEqual([
    {
      event: 'begin_request',
      request_id,
      recipient_sha256: nativeOtpRecipientDigest(phone),
      format: 'android_hash',
      resend: false,
    },
    { event: 'headers', ...asked, http_status: 200, reference: 'a'.repeat(24) },
    { event: 'outcome', ...asked, outcome: 'challenge_received', challenge_digest },
    { request_id, challenge_digest },
    { event: 'begin_verify', request_id, challenge_digest },
    { event: 'headers', ...checked, http_status: 200, reference: null },
    { event: 'outcome', ...checked, outcome: 'authenticated', challenge_digest },
  ]);
  // Searches the list as one text, so a secret is found in whichever field it might slip into. The
  // phone is given without a prefix, to match after either 0 or +98.
  const written = JSON.stringify(events);
  for (const secret of ['9121234567', '123456', challengeId, 'token-one'])
    expect(written).not.toContain(secret);
});

// The status decides the outcome: 429 lies outside 200 to 299, 200 comes without a challenge id,
// and 0 stands for a shop that can't be reached, which leaves no status at all.
test.each([
  ['http_error', 429, {}],
  ['response_unusable', 200, {}],
  ['transport_unknown', 0, {}],
])('a failed request ends on record as "%s"', async (outcome, status, body) => {
  scene.shop.online = status > 0;
  scene.shop.on(asks, { status, body });
  await scene.auth.requestOtp(phone, false);
  // The digest is null because no challenge was received that it could name.
  expect(events.at(-1)).toMatchObject({ event: 'outcome', outcome, challenge_digest: null });
  // This text belongs to the blocked state. A failure that was properly recorded must not lead
  // there.
  expect(scene.auth.error).not.toContain('پیامک دیگری ارسال نشد');
});

describe('a step that is not on record', () => {
  // The three refusals take different ways through the witness: null fails the type check, 0 the
  // lower bound, and the rejection is caught in `_invoke`.
  test.each([
    ['nothing', () => null],
    ['0', () => 0],
    ['a failure', () => Promise.reject(new Error('disk full')) as never],
  ])('is not sent, and blocks all further ones: the host answers %s', async (_, refusal) => {
    answer = refusal;
    expect(await scene.auth.requestOtp(phone, false)).toBe(false);
    // The host works again from here, yet the second request must still fail, since
    // `OtpAudit.blocked` stays set.
    answer = () => 1;
    expect(await scene.auth.requestOtp(phone, false)).toBe(false);
    expect(scene.auth).toMatchObject({
      busy: false,
      error: 'نتیجهٔ تلاش قبلی باید بررسی شود. پیامک دیگری ارسال نشد.',
    });
    expect(scene.shop.requests).toEqual([]);
  });

  test('blocks the next ones, but does not take back a sign-in that has succeeded', async () => {
    await scene.auth.requestOtp(phone, false);
    // Refuses just the final record: 0 is no valid sequence, while the steps before it get their
    // usual numbers.
    answer = (event) => (event.outcome === 'authenticated' ? 0 : events.length);
    expect(await scene.auth.verifyOtp('123456')).toBe(true);
    // The gap in the records shows no error yet; it comes up when the next code is requested.
    expect(scene.auth).toMatchObject({ signedIn: true, busy: false, error: undefined });
    expect(await scene.auth.requestOtp(phone, false)).toBe(false);
    expect(scene.auth.error).toBe('نتیجهٔ تلاش قبلی باید بررسی شود. پیامک دیگری ارسال نشد.');
  });

  test('such as the check of a code whose name is not known, is not sent', async () => {
    // With this id, unlike the 32 characters used elsewhere, the check must stop before it is
    // sent. The paths below hold the code request alone.
    scene.shop.on(asks, { body: { challenge_id: 'C1' } });
    await scene.auth.requestOtp(phone, false);
    expect(await scene.auth.verifyOtp('123456')).toBe(false);
    expect(scene.auth.error).toBe('نتیجهٔ تلاش قبلی باید بررسی شود. تأیید دیگری ارسال نشد.');
    expect(scene.shop.takePaths()).toEqual([asks]);
  });
});

test('an attempt has one outcome, a proper id and a place in the record', async () => {
  const witness = new PlatformNativeOtpWitness(device.platform.channels);
  const id = 'aaaaaaaa-aaaa-4aaa-8aaa-aaaaaaaaaaaa';
  const attempt = await witness.beginVerify({ requestId: id, challengeDigest: 'd' });
  await witness.outcome(attempt, 'stale');
  await expect(witness.outcome(attempt, 'stale')).rejects.toThrow();
  // Capital letters are enough to make the id improper.
  expect(() => new NativeOtpWitnessAttempt(id.toUpperCase(), 'verify', 1)).toThrow();
  // The cast gets an unknown kind past the compiler, to reach the check in the constructor.
  expect(() => new NativeOtpWitnessAttempt(id, 'resend' as 'request', 1)).toThrow();
  expect(String(attempt)).toBe('NativeOtpWitnessAttempt(private)');
});

describe('codes from messages', () => {
  // Sets what the phone can do: true or false is the method's answer, undefined stands for a phone
  // that has no such method.
  const phoneCan = (startSmsRetriever: boolean | undefined, startSmsConsent: boolean | undefined) => {
    const method = (can: boolean | undefined) => () => {
      if (can === undefined) throw new NoHandlerError('zelvora/auth', '');
      return can;
    };
    device.host.channels.answer('zelvora/auth', {
      startSmsRetriever: method(startSmsRetriever),
      startSmsConsent: method(startSmsConsent),
    });
  };

  // The retriever is used when it is wanted and starts. Otherwise consent is tried, even where the
  // retriever would have worked, and typing by hand remains when neither method exists.
  test.each([
    [true, true, true, 'retriever'],
    [false, true, true, 'consent'],
    [true, false, true, 'consent'],
    [true, undefined, undefined, 'manual'],
  ] as const)('wanted %s, retriever %s, consent %s: %s', async (wanted, retriever, consent, mode) => {
    phoneCan(retriever, consent);
    expect(await new SmsAutofill(device.platform.channels).start(wanted)).toBe(mode);
  });

  test('reach the application as texts only', async () => {
    const heard: string[] = [];
    const stop = new SmsAutofill(device.platform.channels).codes((code) => heard.push(code));
    // A number is dropped even though its digits would make a code; the same digits as text get
    // through.
    await device.host.channels.emit('zelvora/otp', 123456);
    await device.host.channels.emit('zelvora/otp', '123456');
    stop();
    // Sent after `stop()`, so it must not be heard.
    await device.host.channels.emit('zelvora/otp', '654321');
    expect(heard).toEqual(['123456']);
  });
});
