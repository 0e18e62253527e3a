/*
 * Tests PhoneVerificationState without drawing anything, against a scripted shop and a page object
 * that merely records how it was closed. Before each test the account is signed in and its
 * standing is reset; open builds and starts a state, and review decides what the shop answers to a
 * right code. The tests then call the state's methods in the order a shopper would and read its
 * step, fields and results.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { settle } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { LoginScene } from './login-scene.testing.ts';
import { type PhoneVerificationOptions, PhoneVerificationState } from './phone-verification-state.ts';

const code = '482913';
/**
 * What the page was closed with, in order. The array is shared by the tests, so it is emptied
 * before each one.
 */
const results: (true | undefined)[] = [];
let scene: LoginScene;
/** How the account stands, in the shop's words. */
let standing: JsonObject;

beforeEach(async () => {
  results.length = 0;
  scene = new LoginScene();
  standing = {
    reauthentication_required: false,
    phone_verified: false,
    methods: ['google'],
    verified_until: scene.inSeconds(600),
  };
  // Answered by a function, so each request reads standing anew and a test can replace it between
  // two checks.
  scene.shop
    .on('/app-api/account/phone/eligibility', () => ({ body: standing }))
    .on('/app-api/account/phone/request', () => ({ body: scene.challenge() }));
  // With no initialPhone given, the state takes this billing phone, which is why the field starts
  // with ۰۹۱۲۱۲۳۴۵۶۷.
  await scene.signIn({ profile: { id: 7, billing: { phone: '09121234567' } } });
});

/**
 * The given options are spread last and so win over the defaults, even over page. start does not
 * wait for its eligibility check; settle lets that finish, or the step would still be "checking".
 */
async function open(options: Partial<PhoneVerificationOptions> = {}): Promise<PhoneVerificationState> {
  const state = new PhoneVerificationState({
    auth: scene.auth,
    sms: scene.sms,
    page: {
      get isCurrent() {
        return scene.page.isCurrent;
      },
      close: (result) => void results.push(result),
      confirmSignIn: async () => true,
      focusCode: () => undefined,
      blur: () => undefined,
    },
    ...options,
  });
  state.start();
  await settle();
  return state;
}

/**
 * Called without actions it gives an empty list: the phone is proved, but no way out is allowed.
 */
function review(...actions: string[]): void {
  scene.shop.on('/app-api/account/phone/verify', {
    body: { status: 'review_required', resolution: { allowed_actions: actions } },
  });
}

test('a code is filled in but never sent by itself; back leads to the phone, then away', async () => {
  const state = await open();
  expect([state.step, state.phone]).toEqual(['phone', '۰۹۱۲۱۲۳۴۵۶۷']);
  // The answer is held back so that the messages arrive while the request is still running.
  const asked = scene.hold('/app-api/account/phone/request');
  const request = state.request();
  await asked.asked;
  expect(state.refusesBack()).toBe(true);
  // During a request a code is just kept, not filled in: 111111 is kept first, then replaced by
  // 482913, and the latter goes into the cells once the request has succeeded.
  scene.message('111111');
  scene.message(code);
  asked.give(scene.challenge());
  await request;
  // Here the newest message counts.
  expect([state.step, state.code.value, state.codeFromSms]).toEqual(['code', code, true]);
  expect(scene.sent('/account/phone/verify')).toEqual([]);
  // The order inside the array matters: refusesBack runs first and itself leads back to the phone,
  // so the step and the code read after it are already the new ones.
  expect([state.refusesBack(), state.step, state.code.value]).toEqual([true, 'phone', '']);
  // With no challenge left and nothing running, the second back is let through, and listening for
  // messages has ended.
  expect([state.refusesBack(), scene.listening]).toEqual([false, false]);
});

describe('a phone that belongs to another account', () => {
  const signIn = async () => true;
  const merge = async () => true;

  test.each([
    ['merging comes before signing in', ['merge_accounts', 'sign_in_phone'], { merge: true, signIn: false }],
    ['signing in is offered alone', ['sign_in_phone', 'try_another_phone'], { merge: false, signIn: true }],
  ])('%s', async (_, actions, offered) => {
    review(...actions);
    const state = await open({ onMerge: merge, onSignInPhone: signIn });
    await state.request();
    state.code.value = code;
    await state.verify();
    expect(state.step).toBe('resolution');
    // Both callbacks are given and the first case allows both actions, yet signing in is not
    // offered there, because canSignInPrevious is false wherever canMerge is true.
    expect({ merge: state.canMerge, signIn: state.canSignInPrevious }).toEqual(offered);
    expect(state.canTryAnotherPhone).toBe(actions.includes('try_another_phone'));
    await (offered.merge ? state.mergeAccounts() : state.signInPrevious());
    expect(results).toEqual([true]);
  });

  test('can be left for another one, also after a way out has failed', async () => {
    review('sign_in_phone', 'try_another_phone');
    // The rejection is caught inside the state, so signInPrevious itself still resolves and leaves
    // its message in resolutionError.
    const state = await open({ onSignInPhone: () => Promise.reject(new Error('no')) });
    await state.request();
    state.code.value = code;
    await state.verify();
    await state.signInPrevious();
    expect([state.resolutionError, state.resolving, results]).toEqual([
      'باز کردن ورود انجام نشد. دوباره تلاش کنید.',
      false,
      [],
    ]);
    state.tryAnotherPhone();
    expect([state.step, state.phone, state.resolutionError]).toEqual(['phone', '', undefined]);
  });

  test('is proved all the same for a merge of accounts', async () => {
    // No action is allowed, so none of the ways out could close the page; it closes because verify
    // does so itself when mergeReview is set and the phone is proved.
    review();
    const state = await open({ mergeReview: true });
    await state.request();
    state.code.value = code;
    await state.verify();
    expect(results).toEqual([true]);
  });
});

test('what the shop can not tell now is asked again; a proof that is too old comes first', async () => {
  // The shop must be offline before open, since the first check starts there.
  scene.shop.online = false;
  const state = await open();
  expect([state.step, state.flow.eligibilityError]).toEqual([
    'unknown',
    'بررسی حساب انجام نشد. دوباره تلاش کنید.',
  ]);
  scene.shop.online = true;
  // A new object rather than a changed one; the next eligibility request picks it up.
  standing = { ...standing, reauthentication_required: true };
  await state.refreshEligibility();
  expect(state.step).toBe('google');
});
