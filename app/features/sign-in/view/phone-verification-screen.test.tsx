/*
 * Runs the whole verification screen in a browser against a scripted shop, from asking for a code
 * to leaving for the phone's other account. The platform's listen channel is replaced, so the test
 * can deliver a code itself. The steps depend on each other: the code is received after the
 * request, checked with Enter, and the review it brings offers the way out.
 */
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import type { HostValue } from '../../../platform/platform.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { AuthScene, phone } from '../auth-scene.testing.ts';
import { PhoneVerificationScreen } from './phone-verification-screen.tsx';
import '../../../design/theme/theme.css';

test('a code that comes by itself is told of and still checked by hand; the phone’s other account is opened on request', async () => {
  const scene = new AuthScene();
  scene.clock.setWallClock(Date.now()); // the page itself looks at the browser's clock
  const challenge = { challenge_id: 'c1', expires_at: scene.inSeconds(300) };
  // No new proof of identity is needed and the phone is not linked yet, so the page opens on the
  // phone step.
  const eligibility = { reauthentication_required: false, phone_verified: false, methods: [] };
  scene.shop
    .on('/app-api/account/phone/eligibility', {
      body: { ...eligibility, verified_until: scene.inSeconds(600) },
    })
    .on('/app-api/account/phone/request', { body: challenge })
    .on('/app-api/account/phone/verify', {
      body: { status: 'review_required', resolution: { allowed_actions: ['sign_in_phone'] } },
    });
  const auth = await scene.signIn();
  // Does nothing until the app calls listen, which puts the app's own listener here; calling
  // receive then acts as an incoming message.
  let receive: (event: HostValue) => void = () => undefined;
  const listen = (_: string, listener: typeof receive) => {
    receive = listener;
    return () => undefined;
  };
  const channels = { ...scene.platform.channels, listen };
  const hub = { auth, platform: { ...scene.platform, channels } } as Partial<AppState>;
  const { screen, stack } = await renderPage('حساب من', undefined, (pages) => (
    <TestHub hub={hub}>{pages}</TestHub>
  ));
  const phones: string[] = [];
  // push returns the new length, so onSignInPhone answers true for a first call and false for a
  // second, which would leave the page open.
  const { result } = stack.open<boolean>({
    view: () => (
      <PhoneVerificationScreen
        initialPhone={phone}
        onSignInPhone={async (asked) => phones.push(asked) === 1}
      />
    ),
  });

  await screen.getByRole('button', { name: 'دریافت کد تأیید' }).click();
  await expect.element(screen.getByRole('textbox', { name: 'رقم ۱ از ۶' })).toHaveFocus();
  // The status element is taken while still empty, and the same element is watched for the text,
  // so it has to be in the page before the news comes.
  const news = screen.getByRole('status').element();
  receive('482913');
  await expect.poll(() => news.textContent).toBe('کد وارد شد؛ برای تأیید ادامه دهید.');
  // The code has been filled in, yet nothing may have been sent before Enter is pressed.
  expect(scene.sent('/account/phone/verify')).toEqual([]);
  await userEvent.keyboard('{Enter}');
  await expect.element(screen.getByRole('form', { name: 'شماره شما تأیید شد' })).toHaveFocus();

  const signIn = screen.getByRole('button', { name: 'ورود به حساب قبلی' });
  await signIn.click();
  await screen.getByRole('button', { name: 'فعلاً نه' }).click();
  await signIn.click();
  await screen.getByRole('button', { name: 'ادامه ورود' }).click();
  // One phone in the list shows that answering "not now" the first time did not start the sign-in.
  expect([await result, phones]).toEqual([true, [phone]]);
});
