/*
 * Checks how a phone is linked to the signed-in account, against a fake shop and a clock that the
 * tests move. The steps build on one another: eligibility must be read before a code can be
 * requested, and a code requested before it can be verified. Other tests cover lost, late and
 * malformed answers, phones of another account and a session that ends midway.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { AuthScene, phone } from './auth-scene.testing.ts';
import { PhoneLinkController } from './phone-link-controller.ts';

const eligibility = '/app-api/account/phone/eligibility';
const request = '/app-api/account/phone/request';
const verify = '/app-api/account/phone/verify';
const unverified = { id: 7, identity: { phone_verified: false } };
let scene: AuthScene;
let link: PhoneLinkController;

beforeEach(async () => {
  scene = new AuthScene();
  // The controller keeps the session identity it finds when it is made; made before this sign-in,
  // it would stay inactive.
  await scene.signIn({ profile: unverified });
  link = new PhoneLinkController(scene.auth);
  scene.shop
    .on(eligibility, () => ({ body: standing() }))
    .on(request, () => ({ body: { challenge_id: 'c1', expires_at: scene.inSeconds(300), retry_after: 60 } }))
    .on(verify, () => ({ body: { status: 'linked', profile: scene.profile() } }))
    .on('/app-api/auth/logout', {});
});

function standing(more: JsonObject = {}): JsonObject {
  return {
    reauthentication_required: false,
    phone_verified: false,
    methods: ['google'],
    verified_until: scene.inSeconds(600),
    ...more,
  };
}

/** A phone that belongs to another account. */
function review(id = 'r1'): JsonObject {
  const resolution = { allowed_actions: ['sign_in_phone'], message: 'این شماره حساب دیگری دارد' };
  return { pending_resolution: { status: 'review_required', challenge_id: id, phone, resolution } };
}

test('a phone is linked to the account with a code', async () => {
  expect([link.canRequest, await link.refreshEligibility(), link.canRequest]).toEqual([false, true, true]);
  expect(await link.request('۰۹۱۲ ۱۲۳ ۴۵۶۷', false)).toBe(true);
  expect(link.retrySeconds).toBe(60);
  // Five digits are turned away before the shop is asked, so a single check is found among the
  // sent ones below. The six Persian digits reach it in Latin form.
  expect(await link.verify('۱۲۳۴۵')).toBe(false);
  expect(link.error).toBe('کد شش‌رقمی را وارد کنید.');
  expect(await link.verify('۱۲۳۴۵۶')).toBe(true);
  expect(link).toMatchObject({
    phoneVerified: true,
    resolutionPhone: phone,
    challenge: undefined,
    busy: false,
  });
  expect(scene.auth.phoneVerified).toBe(true);
  expect(scene.sent('/account/phone/verify')).toEqual([{ challenge_id: 'c1', code: '123456' }]);
});

test('a phone whose clock is ahead of the shop by more than the code lives can be linked', async () => {
  // The shop's date is 600 s behind the phone. The proof ends at -60 s by the phone's clock, which
  // is 540 s ahead by the shop's, and the code at -300 s is likewise 300 s ahead. Compared with
  // the phone's own clock both would count as expired.
  const headers = { date: new Date(scene.clock.now() - 600_000).toUTCString() };
  scene.shop
    .on(eligibility, () => ({ headers, body: standing({ verified_until: scene.inSeconds(-60) }) }))
    .on(request, () => ({ headers, body: { challenge_id: 'c1', expires_at: scene.inSeconds(-300) } }));
  await link.refreshEligibility();
  expect(await link.request(phone, false)).toBe(true);
  expect(await link.verify('123456')).toBe(true);
});

describe('asking for a code', () => {
  beforeEach(() => link.refreshEligibility());

  test('again after a lost answer is the same request; another phone or message is a new one', async () => {
    scene.shop.online = false;
    expect(await link.request(phone, false, { androidSms: true })).toBe(false);
    expect(link.error).toBe('پاسخ دریافت نشد. تلاش دوباره همین درخواست را بررسی می‌کند.');
    scene.shop.online = true;
    // As the lost request would be repeated, its own choice of message counts here and not what
    // the controller would choose now.
    expect(link.preferAndroidSms('09121234567', false)).toBe(true);
    await link.request(phone, false);
    expect(await link.request(phone, true)).toBe(false);
    await scene.clock.advance(60_000);
    await link.request(phone, true);
    link.changePhone();
    await link.request('09120000000', false);
    const [first, ...others] = scene.sent('/account/phone/request');
    expect(first).toMatchObject({ phone, sms_format: 'android_hash' });
    expect(others[0]).toEqual(first);
    // Four requests were sent: the lost one and its repeat share an id, while the later message
    // and the other phone each have their own.
    expect(new Set([first, ...others].map((sent) => sent?.request_id)).size).toBe(3);
  });

  test('falls back to a plain message', async () => {
    scene.auth.androidSmsRetriever = true;
    scene.shop.on(request, { status: 409, body: { code: 'android_sms_unavailable', message: 'پیامک ساده' } });
    // This refusal drops the request id and switches the retriever off, so the next call for the
    // same phone is a new request for a plain message.
    expect(await link.request(phone, false, { androidSms: true })).toBe(false);
    expect(link.preferAndroidSms(phone, false)).toBe(false);
    await link.request(phone, false);
    const [first, second] = scene.sent('/account/phone/request');
    expect(second?.request_id).not.toBe(first?.request_id);
    expect(second).not.toHaveProperty('sms_format');
  });

  // A wait of 0 is raised to 1 and one of 1000 cut to 300, while null counts as 60.
  test.each([
    [0, 1],
    [1000, 300],
    [null, 60],
  ])('waits for the next one: %j gives %i s', async (retry_after, seconds) => {
    scene.shop.on(request, () => ({
      body: { challenge_id: 'c', expires_at: scene.inSeconds(300), retry_after },
    }));
    await link.request(phone, false);
    expect(link.retrySeconds).toBe(seconds);
  });

  test('may need a fresh proof of who this is', async () => {
    scene.shop.on(request, { status: 403, body: { code: 'reauth_required', message: 'دوباره تأیید کنید' } });
    await link.request(phone, false);
    expect(link).toMatchObject({ reauthRequired: true, canRequest: false, error: 'دوباره تأیید کنید' });
  });
});

test('the proof of who this is ends by itself', async () => {
  await link.refreshEligibility();
  // The proof was given 600 s, and one that ends at this very moment already counts as too old. No
  // new answer is needed: the getters compare with the clock at each reading.
  await scene.clock.advance(600_000);
  expect(link).toMatchObject({ reauthRequired: true, canRequest: false });
});

// The end of the last proof may be absent when the shop asks for a new one or the phone is
// verified; the defaults of `standing` say neither, so null is refused.
test.each<[string, JsonObject]>([
  ['without an end of the last proof', { verified_until: null }],
  ['with words in the place of truth values', { phone_verified: 'no' }],
  ['with methods that are no names', { methods: [1] }],
])('an answer %s tells nothing', async (_, more) => {
  scene.shop.on(eligibility, { body: standing(more) });
  expect(await link.refreshEligibility()).toBe(false);
  expect(link).toMatchObject({
    eligibilityError: 'وضعیت تأیید حساب معتبر نیست.',
    checking: false,
    canRequest: false,
  });
});

describe('a phone of another account', () => {
  test('needs a decision, and the code is used up', async () => {
    await link.refreshEligibility();
    await link.request(phone, false);
    scene.shop.on(verify, {
      body: {
        status: 'merge_required',
        message: 'پیام',
        resolution: { allowed_actions: ['merge_accounts'] },
      },
    });
    // False without an `error`: a phone of another account is a question and not a failure. The
    // message beside the resolution is copied into it because the resolution has none of its own.
    expect(await link.verify('123456')).toBe(false);
    expect(link).toMatchObject({
      reviewRequired: true,
      resolutionPhone: phone,
      resolution: { message: 'پیام' },
      challenge: undefined,
      error: undefined,
    });
    expect([link.allowsResolution('merge_accounts'), link.allowsResolution('sign_in_phone')]).toEqual([
      true,
      false,
    ]);
  });

  test('is asked about again at the next visit, until the shopper turns to another phone', async () => {
    scene.shop.on(eligibility, () => ({ body: standing(review()) }));
    await link.refreshEligibility();
    expect(link).toMatchObject({ reviewRequired: true, resolutionPhone: phone, canRequest: false });
    link.changePhone();
    await link.refreshEligibility();
    expect(link).toMatchObject({ reviewRequired: false, canRequest: true });
    // No question is open at this point, so the id dismissed earlier has to be kept; losing it
    // would bring 'r1' back at the next reading.
    link.changePhone(); // and to yet another
    await link.refreshEligibility();
    expect(link.reviewRequired).toBe(false);
    scene.shop.on(eligibility, () => ({ body: standing(review('r2')) }));
    await link.refreshEligibility();
    expect(link.reviewRequired).toBe(true);
  });

  test('is no question while accounts are being merged', async () => {
    scene.shop.on(eligibility, () => ({ body: standing(review()) }));
    const merging = new PhoneLinkController(scene.auth, true);
    await merging.refreshEligibility();
    expect(merging.reviewRequired).toBe(false);
  });
});

test('of two readings the newer one counts', async () => {
  const { asked, give } = scene.hold(eligibility);
  const first = link.refreshEligibility();
  await asked;
  scene.shop.on(eligibility, () => ({ body: standing({ phone_verified: true }) }));
  expect(await link.refreshEligibility()).toBe(true);
  // The older answer comes last and says that the phone is not verified. Taking it would undo the
  // newer reading, so it is dropped.
  give(standing());
  expect(await first).toBe(false);
  expect(link.phoneVerified).toBe(true);
});

test('nothing happens any more once the shopper has signed out', async () => {
  await link.refreshEligibility();
  const { asked, give } = scene.hold(request);
  const requesting = link.request(phone, false);
  await asked;
  await scene.auth.logout();
  give({ challenge_id: 'c1', expires_at: scene.inSeconds(300) });
  // The answer arrives after the sign-out and is dropped without an error, yet `busy` is still
  // released.
  expect(await requesting).toBe(false);
  expect([link.active, link.busy, link.challenge, link.error]).toEqual([false, false, undefined, undefined]);
  expect(await link.refreshEligibility()).toBe(false);
  const heard = vi.fn();
  link.addListener(heard);
  link.dispose();
  link.notifyListeners();
  expect(heard).not.toHaveBeenCalled();
});
