/*
 * Runs the sign-in page in a real browser, inside a page stack, over the scripted shop and the
 * controller of an `AuthScene`. The scene's `auth` and `platform` go into a `TestHub`, where
 * `LoginScreen` finds its controller and its SMS channels. The tests then act through the page or
 * straight on the controller, and judge the focus, the visible text or the result of the pushed
 * route. Where the page has to close, another one lies below it, since the first page of a stack
 * never finishes.
 */
import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { AppState } from '../../../app-state/app-state.ts';
import { TestHub } from '../../../app-state/test-hub.testing.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { TestFinger } from '../../../toolkit/gestures/test-finger.testing.ts';
import { renderPage } from '../../../toolkit/pages/test-page.testing.tsx';
import { say } from '../../../toolkit/say.ts';
import { AuthScene } from '../auth-scene.testing.ts';
import { LoginScreen } from './login-screen.tsx';
import '../../../design/theme/theme.css';

test('a finger that scrolls the page puts the keyboard away', async () => {
  const { auth, platform } = new AuthScene();
  const hub = { auth, platform } as unknown as Partial<AppState>;
  const { screen } = await renderPage(<LoginScreen />, undefined, (pages) => (
    <TestHub hub={hub}>{pages}</TestHub>
  ));
  const phone = screen.getByRole('textbox', { name: 'شماره همراه' });
  await phone.click();
  await expect.element(phone).toHaveFocus();
  // The finger starts on the greeting because `hideKeyboard` leaves the focus alone when the
  // cancelled pointer began on an input.
  const { x, y } = screen.getByText('سلام، خوش آمدید').element().getBoundingClientRect();
  const finger = new TestFinger();
  await finger.down(x + 10, y + 10);
  // The page listens for `pointercancel` only, so the move must be long enough for the browser to
  // take it over as a scroll.
  await finger.move(0, -80);
  await finger.up();
  await expect.element(phone).not.toHaveFocus();
});

test('whoever was signed in while another page lay over this one sees it close on coming back', async () => {
  const scene = new AuthScene();
  const { auth, platform } = scene;
  const hub = { auth, platform } as unknown as Partial<AppState>;
  const { stack } = await renderPage(<p>فروشگاه</p>, undefined, (pages) => (
    <TestHub hub={hub}>{pages}</TestHub>
  ));
  const signedIn = stack.push({ view: () => <LoginScreen /> });
  const cover = stack.open({ view: () => <p>محصول</p> });
  // The sign-in has to come while the page is covered: `complete()` then finds `isCurrent` false
  // and refuses to close.
  await expect.poll(() => cover.isSettled).toBe(true);
  await scene.signIn();
  // `authChanged()` puts `complete()` off by a frame, so the refused attempt is over after this
  // wait. All three routes are still there.
  await new Promise<void>(afterFrame);
  expect(stack.routes).toHaveLength(3);
  // Being current again calls `authChanged()` once more. It can try anew because the refused
  // `complete()` set `_finishing` back to false.
  stack.pop();
  expect(await signedIn).toBe(true);
});

// Each row prepares its step and returns the act that signs in, so that the page can open in
// between. The first row needs no preparation, as the requested code already leads to the code's
// step.
test.each<[string, string, (scene: AuthScene) => Promise<() => Promise<unknown>>]>([
  ['signed in', 'کد ورود را وارد کنید', async (scene) => () => scene.signIn()],
  [
    'opened an account',
    'شماره شما تأیید شد',
    async (scene) => {
      const { auth, shop } = scene;
      // An unregistered phone gets a grant instead of a session, which moves the page to the
      // registration step.
      const grant = { registered: false, registration_token: 'new', expires_at: scene.inSeconds(600) };
      shop
        .on('/app-api/auth/otp/verify', { body: grant })
        .on('/app-api/auth/register', { body: scene.session() });
      await auth.verifyOtp('482913');
      return () => auth.register(undefined, false, false);
    },
  ],
])('the page that closes behind who has %s asks for no phone again', async (_, title, reach) => {
  const scene = new AuthScene();
  const { auth, platform } = scene;
  const hub = { auth, platform } as unknown as Partial<AppState>;
  const { screen, stack } = await renderPage(<p>فروشگاه</p>, undefined, (pages) => (
    <TestHub hub={hub}>{pages}</TestHub>
  ));
  scene.shop.on('/app-api/auth/otp/request', { body: { challenge_id: 'one' } });
  await auth.requestOtp('09120000001', false);
  const finish = await reach(scene);
  const signedIn = stack.push({ view: () => <LoginScreen /> });
  await expect.element(screen.getByText(title)).toBeVisible();
  const steps: (string | null)[] = [];
  // The form's text is kept at every batch of changes, since a phone step that flashed by would be
  // gone once the route has answered.
  const watch = new MutationObserver(() =>
    steps.push(screen.container.querySelector('form')?.textContent ?? ''),
  );
  watch.observe(screen.container, { childList: true, subtree: true, characterData: true });
  await finish();
  expect(await signedIn).toBe(true);
  watch.disconnect();
  // With neither challenge nor grant, `step` falls back to the phone. `LoginScreen` keeps its last
  // content once signed in, so that step must never have been drawn.
  expect(steps.filter((step) => step?.includes('شماره همراهتان را وارد کنید'))).toEqual([]);
});

test('the same wrong number sent again is told again', async () => {
  onTestFinished(() => say(''));
  const { auth, platform } = new AuthScene();
  const hub = { auth, platform } as unknown as Partial<AppState>;
  const { screen } = await renderPage(<LoginScreen />, undefined, (pages) => (
    <TestHub hub={hub}>{pages}</TestHub>
  ));
  await screen.getByRole('textbox', { name: 'شماره همراه' }).fill('0912');
  // A function, so that each poll reads the status elements afresh.
  const said = () =>
    screen
      .getByRole('status')
      .elements()
      .map(({ textContent }) => textContent);
  await userEvent.keyboard('{Enter}');
  const fault = screen.getByRole('alert');
  await expect.element(fault).toBeVisible();
  const text = fault.element().textContent;
  // The first time the alert itself tells the fault, and the status must not repeat it.
  expect(said()).not.toContain(text);
  // The same number gives the same alert text, so a listener would notice nothing new; the status
  // has to say it this time.
  await userEvent.keyboard('{Enter}');
  await expect.poll(said).toContain(text);
});

test('whoever listens hears that a Google account waits for its phone, and not first how to give it up', async () => {
  const scene = new AuthScene();
  scene.clock.setWallClock(Date.now()); // the page itself looks at the browser's clock
  const { auth, platform } = scene;
  auth.googleServerClientId = 'client';
  scene.host.set('initialize', () => null).set('authenticate', () => ({ idToken: 'proof' }));
  // No session comes back but a continuation, so the account stays pending until a phone is linked
  // with it.
  scene.shop.on('/app-api/auth/google', {
    body: {
      registered: false,
      identity_verification_required: true,
      continuation_token: 'waiting',
      continuation_expires_at: scene.inSeconds(600),
      registration_method: 'phone',
    },
  });
  const hub = { auth, platform } as unknown as Partial<AppState>;
  const { screen } = await renderPage(<LoginScreen />, undefined, (pages) => (
    <TestHub hub={hub}>{pages}</TestHub>
  ));
  await screen.getByRole('button', { name: 'ادامه با Google' }).click();
  // The focus belongs on the region as a whole, whose name is read first, and not on a button
  // inside it.
  await expect.element(screen.getByRole('region', { name: 'تکمیل ورود با Google' })).toHaveFocus();
});
