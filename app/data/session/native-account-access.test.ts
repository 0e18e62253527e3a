/*
 * Checks which answers of the shop grant admin capabilities, which ones suspend the account, and
 * what takes either away again. In the tests that use the scene, `say` sets what the profile route
 * answers, `refreshProfile` reads it, and `scene.auth` shows what came of it. A new answer changes
 * nothing until the next refresh, so the order of these calls is the substance of a test. The last
 * three tests call the parsers directly and need no shop.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { PhotoChoice } from '../../features/administration/photo-choice.ts';
import { AuthScene } from '../../features/sign-in/auth-scene.testing.ts';
import { NativeAccountSuspension } from './native-account-suspension.ts';

let scene: AuthScene;
// A reading belongs to a signed-in session, so without this sign-in there would be no account to
// ask about. A fresh scene keeps a grant or suspension from reaching the next test.
beforeEach(async () => {
  scene = new AuthScene();
  await scene.signIn();
});

/** What the shop says of the account from now on. */
function say(
  body: JsonObject,
  headers: Record<string, string> = { 'cache-control': 'private, No-Store' },
  status = 200,
) {
  // The body is spread last, so a case can replace the whole profile, as the one with the id '7'
  // does. The id 7 has to match the signed-in account, or the answer is ignored.
  scene.shop.on('/app-api/account/profile', { status, headers, body: { profile: { id: 7 }, ...body } });
}

const mayChangeRates = () => scene.auth.allowsNativeAdmin('admin_currency');
const rates = { capabilities: { admin_currency: true } };

describe('the right to administer', () => {
  // Where the headers are undefined, `say` falls back to its own, whose mixed case and second
  // place in the list also exercise the parsing of `no-store`. Each refused case spoils one
  // condition of the fresh answer.
  test.each([
    ['a fresh answer', rates, undefined, true],
    [
      'a fresh answer about an active account',
      { ...rates, account_state: { status: 'active' } },
      undefined,
      true,
    ],
    ['a cached answer', rates, { 'cache-control': 'no-store', age: '3' }, false],
    ['an answer that caches may keep', rates, { 'cache-control': 'no-cache' }, false],
    ['a capability in text', { capabilities: { admin_currency: 'true' } }, undefined, false],
    ['a capability that is not known', { capabilities: { admin_all: true } }, undefined, false],
    ['an account in another state', { ...rates, account_state: { status: 'locked' } }, undefined, false],
    ['an account number in text', { ...rates, profile: { id: '7' } }, undefined, false],
    ['an answer with a code', { ...rates, code: 'x' }, undefined, false],
  ])('from %s: %#', async (_, body, headers, allowed) => {
    say(body, headers);
    await scene.auth.refreshProfile();
    expect(mayChangeRates()).toBe(allowed);
    // Holds even where the shop sends `admin_all: true`, because names outside the fixed list of
    // capabilities are filtered out.
    expect(scene.auth.allowsNativeAdmin('admin_all')).toBe(false);
  });

  test.each([
    ['a code is asked for', () => scene.auth.requestOtp('09121234567', false)],
    ['the application leaves the foreground', () => scene.auth.setNativeAccountForeground(false)],
    ['the session is another', () => scene.signIn({ session_id: 'two' })],
  ])('is withdrawn when %s, and comes back only with a new reading', async (_, disturb) => {
    say(rates);
    await scene.auth.refreshProfile();
    expect(mayChangeRates()).toBe(true);
    await disturb();
    // Puts the application back in front before looking, so that the refusal below comes from the
    // withdrawn grant and not merely from being in the background.
    scene.auth.setNativeAccountForeground(true);
    expect(mayChangeRates()).toBe(false);
    await scene.auth.refreshProfile();
    expect(mayChangeRates()).toBe(true);
  });

  test('is never had through a messenger, nor after a restart', async () => {
    say(rates);
    await scene.auth.duties.acceptance.accept(scene.session(), { canCommit: true });
    await scene.auth.refreshProfile();
    expect(mayChangeRates()).toBe(false);
    await scene.restart().restore();
    // Rules out that the right is missing just because no session was restored. The stored record
    // holds no capabilities, so a restart begins without them.
    expect(scene.auth.signedIn).toBe(true);
    expect(mayChangeRates()).toBe(false);
  });
});

test.each([
  [
    'out of reach',
    () => scene.shop.on('/app-api/account/profile', () => Promise.reject(new ConnectionError('Lost'))),
  ],
  ['too busy', () => say({}, undefined, 503)],
])('a right that could not be read because the shop was %s is due again', async (_, fail) => {
  say(rates);
  await scene.auth.refreshProfile();
  fail();
  const heard = vi.fn();
  // The handler both swallows the rejection and proves that there was one.
  await scene.auth.refreshProfile().catch(heard);
  expect(heard).toHaveBeenCalled();
  // The old grant is gone before the shop is asked, so a failed reading leaves no right behind,
  // and the check stays due.
  expect([mayChangeRates(), scene.auth.needsNativeAccountCheck]).toEqual([false, true]);
  say(rates);
  await scene.auth.refreshProfile();
  expect([mayChangeRates(), scene.auth.needsNativeAccountCheck]).toEqual([true, false]);
});

test('a right that was withdrawn while something else was under way comes with the next reading after it', async () => {
  say(rates);
  await scene.auth.refreshProfile();
  const pending = scene.auth.createPendingPhoneSignIn('09121234567');
  scene.auth.notifyListeners();
  await scene.auth.refreshProfile();
  // The answer is accepted but its capabilities are not taken while a sign-in is pending. The
  // reading still counts as done, hence no right and no check due.
  expect([mayChangeRates(), scene.auth.needsNativeAccountCheck]).toEqual([false, false]);
  pending.cancel();
  await scene.auth.refreshProfile();
  expect([mayChangeRates(), scene.auth.needsNativeAccountCheck]).toEqual([true, false]);
});

test('a reading is due once for each sign-in, and only in the foreground', async () => {
  expect(scene.auth.needsNativeAccountCheck).toBe(true);
  scene.auth.setNativeAccountForeground(false);
  expect(scene.auth.needsNativeAccountCheck).toBe(false);
  scene.auth.setNativeAccountForeground(true);
  await scene.auth.refreshProfile();
  expect(scene.auth.needsNativeAccountCheck).toBe(false);
  // What has been read is remembered together with its session id, so the same account under the
  // session 'two' has to be read again.
  await scene.signIn({ session_id: 'two' });
  expect(scene.auth.needsNativeAccountCheck).toBe(true);
});

test('a suspension is shown at once, kept over a restart, and lifted by the shop', async () => {
  const state = { status: 'suspended', until: null, reason: 'بررسی سفارش‌ها' };
  say({ code: 'account_suspended', account_state: state }, undefined, 403);
  const heard = vi.fn();
  scene.auth.addListener(heard);
  // The refresh fails with 403 although its answer has been understood: the suspension is taken
  // from the body of that failure.
  await expect(scene.auth.refreshProfile()).rejects.toMatchObject({ status: 403 });
  expect(heard).toHaveBeenCalled();
  expect(scene.auth.accountSuspension).toMatchObject({ until: undefined, reason: 'بررسی سفارش‌ها' });

  // With the shop offline, the suspension seen after the restart can come only from the stored
  // record, which leaves out the reason.
  scene.shop.online = false;
  await scene.restart().restore();
  expect(scene.auth.accountSuspension).toMatchObject({ until: undefined, reason: undefined });
  scene.shop.online = true;
  say({ account_state: { status: 'active' } });
  await scene.auth.refreshProfile();
  expect(scene.auth.accountSuspension).toBeUndefined();
  expect(await scene.record()).not.toHaveProperty('account_restriction');
});

// Months count from 0 in `Date.UTC`, so 1 is February. In the first case 10:00 less the offset of
// 3:30 gives 6:30 UTC. 30 February has the right shape but fails as a calendar day.
test.each([
  ['2027-02-28T10:00:00+03:30', Date.UTC(2027, 1, 28, 6, 30)],
  ['2027-02-28T10:00:00.5Z', Date.UTC(2027, 1, 28, 10, 0, 0, 500)],
  ['2027-02-30T10:00:00Z', undefined],
  ['2027-02-28T10:00:00', undefined],
  ['2027-02-28T24:00:00Z', undefined],
  [1_800_000_000, undefined],
])('a suspension until %s', (until, instant) => {
  // An `until` that cannot be read yields no suspension at all, rather than one until further
  // notice; `?.` turns that into the expected undefined.
  expect(NativeAccountSuspension.parse({ status: 'suspended', until })?.until).toBe(instant);
});

test.each([
  ['پیام\u200cهای ناخواسته.', 'پیام\u200cهای ناخواسته.'],
  ['تا ۳ روز', undefined],
  ['visit example.com', undefined],
  [' '.repeat(3), undefined],
  ['ب'.repeat(180), 'ب'.repeat(180)],
  ['ب'.repeat(181), undefined],
])('the reason of a suspension: %s', (reason, shown) => {
  const suspension = NativeAccountSuspension.parse({ status: 'suspended', until: null, reason });
  expect(suspension?.reason).toBe(shown);
  // A refused reason is dropped alone: the suspension itself still stands.
  expect(suspension).toBeDefined();
});

test('a photo choice names each photo once', () => {
  const choice = PhotoChoice.parse({ default: null, order: ['a', 'b'] });
  expect(choice.same(PhotoChoice.parse({ default: null, order: ['a', 'b'] }))).toBe(true);
  expect(choice.same(PhotoChoice.parse({ default: 'a', order: ['a', 'b'] }))).toBe(false);
  expect(choice.same(PhotoChoice.parse({ default: null, order: ['b', 'a'] }))).toBe(false);
  // The 251 names all differ, so it is their number that is refused and not a repetition.
  const tooMany = Array.from({ length: 251 }, (_, at) => String(at));
  for (const wrong of [
    { order: [] },
    { default: null, order: ['a', 'a'] },
    { default: null, order: tooMany },
  ]) {
    expect(() => PhotoChoice.parse(wrong)).toThrow('پاسخ معتبر فروشگاه دریافت نشد.');
  }
});
