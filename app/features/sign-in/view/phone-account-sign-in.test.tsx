/*
 * Tests the sign-in to a phone's account from inside another open account, on a real page stack
 * with a scripted shop behind it. Every test enters through the same button, and the promise that
 * button waits for ends up in results: true once the other account is open, false when the page
 * closes without it. The tests then bring about the different endings, such as a code, a step back
 * or a sign-out.
 */
import { beforeEach, expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { AuthScene, phone } from '../auth-scene.testing.ts';
import { showPhoneAccountSignIn } from './show-phone-account-sign-in.ts';
import '../../../design/theme/theme.css';

let scene: AuthScene;
let results: boolean[];

beforeEach(async () => {
  scene = new AuthScene();
  scene.clock.setWallClock(Date.now()); // the page itself looks at the browser's clock
  results = [];
  // The session handed out for the code is 'two' with profile 8, so a test can tell it from the
  // 'session-one' that is open at the start.
  scene.shop
    .on('/app-api/auth/otp/request', () => ({
      body: { challenge_id: 'c1', expires_at: scene.inSeconds(300) },
    }))
    .on('/app-api/auth/otp/verify', () => ({
      body: scene.session({ access_token: 'two', session_id: 'two', profile: scene.profile(8) }),
    }))
    .on('/app-api/auth/logout', {});
  await scene.signIn();
});

/** A page of the open account from which the shopper turns to the account of a phone. */
function Account() {
  const context = usePageContext();
  const open = async () => results.push(await showPhoneAccountSignIn(context, scene.auth, phone));
  return (
    <button type="button" onClick={open}>
      حساب دیگر
    </button>
  );
}

/**
 * Returns only once the sign-in page is visible, so a test can act on it straight away.
 */
async function enter() {
  const { platform } = scene;
  const hub = { auth: scene.auth, platform } as unknown as Partial<AppState>;
  const { screen, stack, device } = await renderPage(<Account />, undefined, (pages) => (
    <TestHub hub={hub}>{pages}</TestHub>
  ));
  await screen.getByRole('button', { name: 'حساب دیگر' }).click();
  await expect.element(screen.getByText('ورود به حساب شماره همراه')).toBeVisible();
  return { screen, stack, device };
}

test('a code opens the other account, and the page closes', async () => {
  const { screen } = await enter();
  await screen.getByRole('button', { name: 'دریافت کد ورود' }).click();
  // The whole code goes into the first cell, and OtpCells spreads it over all six.
  await screen.getByRole('textbox', { name: /رقم ۱/ }).fill('123456');
  await screen.getByRole('button', { name: 'تأیید و ورود' }).click();
  await expect.poll(() => results).toEqual([true]);
  expect(scene.auth).toMatchObject({ sessionIdentity: 'two', accountId: 8 });
});

test('back keeps the open account', async () => {
  const { device } = await enter();
  device.back();
  await expect.poll(() => results).toEqual([false]);
  expect(scene.auth.sessionIdentity).toBe('session-one');
});

test('a sign-out elsewhere closes the page', async () => {
  await enter();
  await scene.auth.logout();
  await expect.poll(() => results).toEqual([false]);
});

test('a sign-out under another page closes this one as soon as it is seen again', async () => {
  const { stack } = await enter();
  // With this page on top, the sign-in page isn't current when the sign-out comes: it cancels the
  // pending sign-in but doesn't close.
  stack.open({ view: () => <p>محصول</p> });
  await scene.auth.logout();
  // Lets the close that was put off to the next frame come and go while the page is still covered.
  // The close seen after the pop must then come from the page being current again.
  await new Promise<void>(afterFrame);
  stack.pop();
  await expect.poll(() => results).toEqual([false]);
});

test('an account that cannot be left now says so, and nothing opens', async () => {
  const { screen, stack } = await enter();
  stack.pop();
  await expect.poll(() => results).toEqual([false]);
  await scene.auth.logout();
  await screen.getByRole('button', { name: 'حساب دیگر' }).click();
  await expect.poll(() => results).toEqual([false, false]);
  // Nothing to pop means that the account page is alone on the stack: the second press gave false
  // without leaving a sign-in page behind.
  expect(stack.canPop).toBe(false);
});
