/*
 * Tests the state of the sign-in page against a simulated shop, clock and phone. Each test gets a
 * fresh scene; `askForCode` brings a page up to the request for a code, and a message, a press or
 * the clock then moves it on. The checks read the page's state, the requests that reached the shop
 * and the order of `events`. Work runs through promises and frames, so a test has to let it settle
 * before it looks.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { settle } from '../../../base/fake-clock.testing.ts';
import { NativeMessenger } from '../native-messenger.ts';
import { LoginScene } from './login-scene.testing.ts';
import type { LoginScreenState } from './login-screen-state.ts';

/**
 * In Persian digits, as a shopper may type it; `code` is in Latin ones, the form in which it has
 * to reach the shop.
 */
const phone = '۰۹۱۲۱۲۳۴۵۶۷';
const code = '482913';

let scene: LoginScene;
beforeEach(() => {
  scene = new LoginScene();
});

/** Up to the step in which the code is awaited. */
async function askForCode(login?: LoginScreenState): Promise<LoginScreenState> {
  // Takes an open page when a test has already prepared one. It doesn't insist on success: offline
  // or without consent the page stays where it was, and the test checks that.
  const state = login ?? (await scene.open());
  state.editPhone(phone);
  await state.code.request();
  await settle();
  return state;
}

describe('the phone', () => {
  test.each([
    ['  ', 'شماره همراهتان را وارد کنید.'],
    ['۰۲۱۱۲۳۴۵۶۷۸', 'یک شماره همراه معتبر وارد کنید.'],
  ])('%s is refused before anything is sent', async (text, fault) => {
    const state = await scene.open();
    state.editPhone(text);
    await state.code.request();
    expect(state.phoneError).toBe(fault);
    // `request` returns before `sms.start`: the focus goes to the phone field, the phone watches
    // for nothing and the shop hears nothing.
    expect([scene.events, scene.listening, scene.shop.requests.length]).toEqual([['phone'], false, 0]);
    // Still no valid number, but an edit is enough to take the fault away.
    state.editPhone('۰۹');
    expect(state.phoneError).toBeUndefined();
  });

  test('is still there when the page is opened again, and after the code was given up', async () => {
    const state = await askForCode();
    expect(state.step).toBe('otp');
    // This call has an effect: it gives up the code and returns true. The next one, on the phone
    // step, returns false, so the page can be left.
    expect(state.refusesBack()).toBe(true);
    expect([state.step, state.phone, state.refusesBack()]).toEqual(['phone', phone, false]);
    state.dispose();
    // A new state on the same `auth` knows the number, so it has outlived the disposed page.
    expect((await scene.open()).phone).toBe(phone);
  });
});

describe('a message with the code', () => {
  test('opens the account without a touch, once', async () => {
    // A refused code keeps the page open, which lets the test see that no second attempt follows.
    scene.shop.on('/app-api/auth/otp/verify', { status: 422, body: { message: 'کد درست نیست' } });
    const state = await askForCode();
    expect(scene.events).toEqual(['code']);
    expect(state.code.status.text).toContain('یک بار خودکار بررسی');
    scene.message('۴۸۲۹۱۳');
    // Dropped, because the first message has already cleared `_autofillChallenge`.
    scene.message('111111');
    // The automatic check waits for `recordRetrieverAutofill` and then for a frame before it sends
    // the code, so it needs more than one turn.
    await settle();
    await settle();
    expect(scene.sent('/auth/otp/verify')).toMatchObject([{ code }]);
    // `_fromSms` outlasts the failed check, so the status now asks the shopper to press the
    // button.
    expect(state.code.status).toMatchObject({ isNews: true });
    expect(state.code.status.text).toContain('ورود خودکار انجام نشد');
    scene.message('222222');
    expect(state.code.digits.value).toBe(code);
  });

  test('that comes before the answer waits for it; only the first one counts', async () => {
    // Holds the answer back, so that the messages arrive while `_requesting` is still true.
    const answer = scene.hold('/app-api/auth/otp/request');
    const state = await scene.open();
    state.editPhone(phone);
    const asked = state.code.request();
    await answer.asked;
    scene.message(code);
    scene.message('111111');
    // Set aside in `_pendingSmsCode`: before the answer there is no challenge to match it with.
    expect(state.code.digits.value).toBe('');
    answer.give(scene.challenge());
    await asked;
    // The `finally` of `request` has handed the kept code to `receive`, after `_await` emptied the
    // cells.
    expect(state.code.digits.value).toBe(code);
  });

  test('of a request that failed is worth nothing', async () => {
    const answer = scene.hold('/app-api/auth/otp/request');
    const state = await scene.open();
    state.editPhone(phone);
    const asked = state.code.request();
    await answer.asked;
    scene.message(code);
    answer.fail();
    await asked;
    // As `isSent` stayed false, the early code was thrown away and the phone was told to stop
    // watching.
    expect([state.code.digits.value, scene.listening, state.busy]).toEqual(['', false, false]);
  });

  // Each row meets another guard in `receive`: the cleared challenge, `isCurrent`, cells that
  // aren't empty, and expiry, where 301 seconds exceed the challenge's 300.
  test.each<[string, (state: LoginScreenState) => void]>([
    ['the shopper has begun to type', (state) => state.code.edited()],
    ['something lies over the page', () => void (scene.page.isCurrent = false)],
    ['there are digits already', (state) => void (state.code.digits.value = '1')],
    ['its time is over', () => scene.clock.setWallClock(scene.clock.now() + 301_000)],
  ])('is left alone when %s', async (_, happen) => {
    const state = await askForCode();
    happen(state);
    // Read after `happen`, since one of the rows puts a digit into the cells itself.
    const before = state.code.digits.value;
    scene.message(code);
    await settle();
    expect(state.code.digits.value).toBe(before);
    expect(scene.sent('/auth/otp/verify')).toEqual([]);
  });

  test('can be stopped from being checked by a touch of the cells', async () => {
    const state = await askForCode();
    scene.message(code);
    // The check has begun with 482913 but still waits for a frame; `_isStillWanted` then finds
    // 48291 and ends it before anything is sent.
    state.code.digits.value = '48291';
    await settle();
    await settle();
    expect([state.busy, scene.sent('/auth/otp/verify')]).toEqual([false, []]);
  });

  test('means nothing to a phone that can not read messages', async () => {
    scene.mode = 'manual';
    const state = await askForCode();
    scene.message(code);
    // In manual mode `_await` sets no `_autofillChallenge`, so `receive` ignores the message and
    // the status asks for typing.
    expect(state.code.digits.value).toBe('');
    expect(state.code.status.text).toBe('کد را وارد کنید و «تأیید و ورود» را بزنید.');
  });
});

describe('the code', () => {
  test('that could not be asked for waits for the next press, which sends the same request', async () => {
    scene.shop.online = false;
    const state = await askForCode();
    expect([state.step, scene.auth.error]).toEqual(['phone', expect.stringContaining('دریافت نشد')]);
    scene.shop.online = true;
    // Ten minutes online without a press: nothing is sent again by itself.
    await scene.clock.advance(600_000);
    expect(scene.sent('/auth/otp/request')).toHaveLength(1);
    await state.code.request();
    expect([state.step, scene.auth.error]).toEqual(['otp', undefined]);
    const [first, ...others] = scene.sent('/auth/otp/request');
    // Exactly one more request, equal to the first: a press after a failure repeats it instead of
    // starting a new one.
    expect(others).toEqual([first]);
  });

  test('must be whole, and is sent with digits of any kind', async () => {
    const state = await askForCode();
    state.code.digits.value = '48291';
    await state.code.verify();
    expect(state.code.error).toBe('کد شش‌رقمی را کامل وارد کنید.');
    state.code.digits.value = '۴۸۲۹۱۳';
    await state.code.verify();
    await settle();
    expect(scene.sent('/auth/otp/verify')).toMatchObject([{ code }]);
    // The first focus comes with the challenge, the second from the code that was too short, and
    // the end from the accepted one.
    expect(scene.events).toEqual(['code', 'code', 'finished']);
  });

  test('can be asked for again when its wait is over, and only then', async () => {
    const state = await askForCode();
    expect(state.code.retrySeconds).toBe(60);
    // Ignored, as 60 seconds are left; the two requests counted below are the first one and the
    // later repeat.
    await state.code.request({ resend: true });
    await scene.clock.advance(59_500);
    // Half a second is left and counts as 1, so rounding up keeps the button closed until the wait
    // is fully over.
    expect(state.code.retrySeconds).toBe(1);
    await scene.clock.advance(500);
    await state.code.request({ resend: true });
    expect(scene.sent('/auth/otp/request')).toHaveLength(2);
    await scene.clock.advance(300_000);
    expect(state.code.expired).toBe(true);
    expect(state.code.status.text).toBe('زمان اعتبار کد تمام شد. کد تازه‌ای درخواست کنید.');
  });
});

describe('once the shopper is signed in', () => {
  test('a page that something lies over waits until it is on top again', async () => {
    const state = await scene.open();
    scene.page.isCurrent = false;
    await scene.signIn();
    await settle();
    expect(scene.events).toEqual([]);
    scene.page.isCurrent = true;
    // The session is the same as before; this notification only makes the page look again, now
    // that it is on top.
    scene.auth.notifyListeners();
    await settle();
    expect(scene.events).toEqual(['finished']);
    expect(state.finishing).toBe(true);
  });

  test.each([
    ['what is left to do failed', async () => false],
    [
      'somebody else is signed in by then',
      async () => {
        // Changes the session while the page waits for the callback, so even the `true` that
        // follows must not finish the page.
        await scene.signIn({ session_id: 'session-two' });
        return true;
      },
    ],
  ])('the page stays, and can be used, when %s', async (_, onAuthenticated) => {
    const state = await scene.open({ onAuthenticated, phoneAccount: true });
    await scene.signIn();
    await settle();
    expect(scene.events).toEqual([]);
    // The page must not stay locked: the completion step offers a button to try again.
    expect([state.step, state.busy]).toEqual(['completion', false]);
  });
});

describe('a Google account that waits for its phone', () => {
  beforeEach(async () => {
    // Gives a continuation instead of a session. As a function it counts the 600 seconds from the
    // answer and not from the setup.
    scene.shop.on('/app-api/auth/google', () => ({
      body: {
        registered: false,
        identity_verification_required: true,
        continuation_token: 'token',
        continuation_expires_at: scene.inSeconds(600),
        registration_method: 'phone',
      },
    }));
    scene.auth.googleServerClientId = 'client';
    scene.host.set('initialize', () => null).set('authenticate', () => ({ idToken: 'proof' }));
  });

  test('is linked only with the shopper’s word, and only as long as Google’s proof is good', async () => {
    const state = await scene.open();
    await state.signInWithGoogle();
    expect([state.googlePending, state.requestAllowed]).toEqual([true, false]);
    // Without the consent `requestAllowed` is false, so `request` returns before it reaches the
    // shop.
    await askForCode(state);
    expect(scene.sent('/auth/otp/request')).toEqual([]);
    state.linkConsent = true;
    await askForCode(state);
    expect(scene.sent('/auth/otp/request')).toMatchObject([{ continuation_token: 'token' }]);
    await scene.clock.advance(545_000);
    // 55 of the 600 seconds are left: linking is still allowed, asking for another message is not.
    expect([state.linkAllowed, state.requestAllowed]).toEqual([true, false]);
    await scene.clock.advance(60_000);
    // After 605 seconds the proof has run out, yet the account stays pending until the shopper
    // cancels, which takes the consent back too.
    expect([state.googlePending, state.linkAllowed]).toEqual([true, false]);
    await state.cancelGoogle();
    expect([state.googlePending, state.linkConsent]).toEqual([false, false]);
  });

  test('is given up when the page is left', async () => {
    const state = await scene.open();
    await state.signInWithGoogle();
    state.dispose();
    state.left();
    await settle();
    // The continuation is held by `auth`, which outlives the page, so leaving has to clear it
    // there.
    expect(scene.auth.googleContinuation).toBeUndefined();
  });
});

test('who signs in to another account keeps the present one until that is done', async () => {
  await scene.signIn({ access_token: 'present', session_id: 'present' });
  const login = await scene.open({ replacing: true });
  // With `replacing`, the present session doesn't count as signed in; otherwise the page would
  // finish as soon as it opened.
  expect([login.signedIn, scene.events]).toEqual([false, []]);
  const state = await askForCode(login);
  // Asking for a code leaves the present session in place; only the verified code replaces it.
  expect([state.step, scene.auth.sessionIdentity]).toEqual(['otp', 'present']);
  scene.message(code);
  await scene.clock.advance(100);
  expect(scene.auth.sessionIdentity).toBe('session-one');
  expect(scene.events).toContain('finished');
});

test('a page that is opened over a sign-in through a messenger is free, and can be left', async () => {
  const { telegram } = NativeMessenger;
  const messaging_login = { enabled: true, providers: { telegram: { bot_url: telegram.botLink() } } };
  scene.auth.configureNativeMessaging({ capabilities: { messaging_login } });
  const below = await scene.open();
  below.startMessagingLogin(telegram);
  expect(below.busy).toBe(true);
  const above = await scene.open();
  // Opening the second page has cancelled the messenger sign-in of the one below, so it neither
  // blocks the new page nor holds it open.
  expect([above.busy, above.refusesBack(), below.messagingLogin?.phase]).toEqual([false, false, 'cancelled']);
});
