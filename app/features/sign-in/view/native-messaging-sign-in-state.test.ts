/*
 * Tries the messenger sign-in without its view, on a fake clock, with a scripted shop and a
 * `Phone` that the tests turn by hand. Telegram takes the way on which the shop is polled for the
 * bot's answer, Bale the one on which the shopper types a code from the bot. `beforeEach` prepares
 * both, but `state` exists only after `open()`, which each test calls first and `afterEach` relies
 * on.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { settle } from '../../../base/fake-clock.testing.ts';
import type { ApplicationState } from '../../../platform/platform.ts';
import { NativeMessenger } from '../native-messenger.ts';
import { LoginScene } from './login-scene.testing.ts';
import { NativeMessagingSignInState } from './native-messaging-sign-in-state.ts';
import { PrivateBotCodeState } from './private-bot-code-state.ts';

const { telegram, bale } = NativeMessenger;

/**
 * One object plays the application's lifecycle, the opener of links and the clipboard. The methods
 * read the fields when called, so a test can change the outcome between two calls.
 */
class Phone extends ChangeNotifier {
  state: ApplicationState = 'resumed';
  clipboard = '';
  messengerIsThere = true;
  openExternally = async () => this.messengerIsThere;
  pasteText = async () => this.clipboard;

  turn(state: ApplicationState): void {
    this.state = state;
    this.notifyListeners();
  }
}

let scene: LoginScene;
let device: Phone;
let state: NativeMessagingSignInState;
beforeEach(() => {
  scene = new LoginScene();
  device = new Phone();
  const offer = (messenger: NativeMessenger) => ({
    enabled: true,
    providers: { [messenger.name]: { bot_url: messenger.botLink() } },
  });
  // The capability under which a messenger is offered decides its way of signing in.
  scene.auth.configureNativeMessaging({
    capabilities: { messaging_login: offer(telegram), messaging_login_browser_code: offer(bale) },
  });
  const id = 'a'.repeat(43);
  scene.shop
    .on('/app-api/auth/messaging/begin', {
      body: {
        challenge_id: id,
        provider: 'telegram',
        start_parameter: `zvnative_${id}`,
        comparison_code: '123456',
        expires_in: 180,
        poll_after: 2,
      },
    })
    .on('/app-api/auth/messaging/status', { body: { state: 'pending' } })
    .on('/wp-json/zelvora/v1/federated-login/prepare', {
      headers: { 'content-type': 'application/json', 'cache-control': 'private, no-store' },
      body: {
        nonce: '00'.repeat(32),
        expires_in: 300,
        bot_url: bale.botLink(`zvlogin_${'A'.repeat(43)}`),
      },
    });
});
afterEach(() => state.dispose());

/**
 * Returns once the first requests have been answered, so that tests begin from a settled state.
 */
async function open(messenger: NativeMessenger): Promise<void> {
  const login = scene.auth.startMessagingLogin(messenger);
  if (!login) throw new Error('No sign-in could begin');
  state = new NativeMessagingSignInState(login, scene.page, device, scene.clock);
  state.start();
  await settle();
}

/**
 * Counts from the beginning of the test, hence the comparisons with an earlier count.
 */
const polls = () => scene.sent('/auth/messaging/status').length;

test('the bot’s answer is asked for only while the shopper looks on, and at once when she is back', async () => {
  await open(telegram);
  // Six seconds are three times the `poll_after` of 2, yet nothing is asked before the bot has
  // been opened.
  await scene.clock.advance(6000);
  expect([state.login.phase, polls()]).toEqual(['waiting', 0]);
  device.messengerIsThere = false;
  await state.open();
  expect(state.status).toBe('ربات باز نشد. برنامهٔ پیام‌رسان را بررسی کنید و دوباره بزنید.');
  device.messengerIsThere = true;
  await state.open();
  expect(state.status).toContain('منتظر تأیید شما');
  const before = polls();
  device.turn('paused');
  // Ten polling intervals pass in the background without a single request.
  await scene.clock.advance(20_000);
  expect(polls()).toBe(before);
  device.turn('resumed');
  await settle();
  // The clock has not moved since the return, so this one poll did not wait for its interval.
  expect(polls()).toBe(before + 1);
  // The application is in front here, but a covered page is enough to stop the polling.
  scene.page.isCurrent = false;
  await scene.clock.advance(6000);
  expect(polls()).toBe(before + 1);
});

test('a code from the bot is judged as it is typed, and gone once it is sent', async () => {
  await open(bale);
  await state.open();
  expect(state.status).toContain('کد ۱۲ کاراکتری');
  const entry = new PrivateBotCodeState(state.login, state.isVisible, device);
  const rule = 'کد باید شامل ۱۲ حرف انگلیسی A تا F یا رقم باشد.';
  // A code that is merely too short is no fault yet: `12AB` passes, while `12AG` fails at once for
  // its G. Twelve characters are the limit, so the thirteenth brings the error back.
  for (const [text, error] of [
    ['12AB', undefined],
    ['12AG', rule],
    ['0123456789AB', undefined],
    ['0123456789ABC', rule],
  ] as const) {
    entry.edit(text);
    expect([text, entry.error]).toEqual([text, error]);
  }
  device.clipboard = 'سلام';
  await entry.paste();
  expect(entry.error).toBe('کد معتبر در حافظهٔ کپی پیدا نشد.');
  // Space and line break around the code are dropped, and small letters count as valid and stay
  // small.
  device.clipboard = ' 0123456789ab\n';
  await entry.paste();
  expect([entry.code, entry.valid, entry.error]).toEqual(['0123456789ab', true, undefined]);
  // The code is cleared even though the outcome stays unknown.
  await entry.submit();
  expect(entry.code).toBe('');
  // The shop has not answered as it should, so nobody knows whether there is a session now.
  expect(state.status).toContain('نتیجهٔ ورود مشخص نیست');
});
