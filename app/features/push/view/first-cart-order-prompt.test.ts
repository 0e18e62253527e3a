/*
 * Exercises the state behind the cart's notice card without rendering it. Before each test a fresh
 * shopper and page stack are made; a test adjusts the shopper's fields and then calls `start`,
 * which attaches a new state and hands it its surroundings. From there the tests steer it through
 * `surround`, the notifiers of shopper and toasts, and the page stack, and read `isOpen` and
 * `text`. Where the state has to react by itself to a changed field, the test calls
 * `notifyListeners` after the change.
 */
import { beforeEach, expect, test } from 'vitest';
import type { AppState } from '../../../app-state/app-state.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { ToastPresenter } from '../../../design/toasts/toast-presenter.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { CartPromptNavigation } from './cart-prompt-navigation.ts';
import { FirstCartOrderPromptState } from './first-cart-order-prompt-state.ts';

/** A signed-in shopper with a cart, who has never been asked. */
class Shopper extends ChangeNotifier {
  /**
   * The card opens on this tab; the account case below switches to 4 and expects none.
   */
  tab = 3;
  hasPersonalCart = true;
  hasOrderNotificationChoice = false;
  auth = {
    hasAccount: true,
    privateContextAllowed: true,
    sessionIdentity: 'one',
    accountId: 7,
    mergeNeedsRecovery: false,
    accountSuspension: undefined as object | undefined,
  };
  clientSupport = { blocksStore: false };
  push = { status: 'disabled', message: undefined as string | undefined, revocationPending: false };
  /**
   * Held by the shopper and not by the prompt state, so a second `start()` within one test meets
   * the flags that the first one stored.
   */
  readonly kept = new Map<string, boolean>();
  readonly platform = {
    preferences: {
      getBool: (key: string) => this.kept.get(key),
      setBool: async (key: string, value: boolean) => void this.kept.set(key, value),
    },
  };
  offers = true;
  opensSettings = true;
  saves = true;

  capability(): boolean {
    return this.offers;
  }

  /**
   * With `saves` off it rejects before anything is changed, so the choice stays unanswered.
   * Otherwise the answer is kept while the phone's permission is still missing, which is the state
   * that `needsPermission` is tested with.
   */
  async setPushConsent(): Promise<void> {
    if (!this.saves) throw new Error('Not saved');
    this.hasOrderNotificationChoice = true;
    this.push.status = 'permissionRequired';
    this.notifyListeners();
  }

  async openOrderNotificationSettings(): Promise<boolean> {
    return this.opensSettings;
  }
}

let shopper: Shopper;
let stack: PageStackController;

beforeEach(() => {
  shopper = new Shopper();
  stack = new PageStackController({ name: '/', view: () => null });
});

const frame = () => new Promise<void>(afterFrame);

const here = { allowed: true, inSight: true };

/**
 * The cast is needed because `Shopper` covers just a part of `AppState`. When the prompt state
 * starts to read another member, add it to `Shopper` too: the compiler will not point out that it
 * is missing.
 */
function start(surroundings = here, toasts?: ToastPresenter): FirstCartOrderPromptState {
  const hub = shopper as unknown as AppState;
  const state = new FirstCartOrderPromptState(hub, new CartPromptNavigation(stack), toasts);
  state.attach();
  state.surround(surroundings);
  return state;
}

test('the card comes once, hides while the shopper does something else, and never returns after a no', async () => {
  const away = { ...here, inSight: false };
  const state = start(away);
  expect(state.isOpen).toBe(false);
  state.surround(here);
  expect(state.isOpen).toBe(true);
  await frame();
  // Comparing the whole map also proves that nothing else is stored. The flag does not close the
  // card it was written for: that card hides and comes back below until it is dismissed.
  expect([...shopper.kept]).toEqual([['push.order_cart_offer_shown', true]]);
  state.surround(away);
  expect(state.isOpen).toBe(false);
  state.surround(here);
  expect(state.isOpen).toBe(true);
  state.dismiss();
  state.surround(here);
  // The first value is the dismissed state in the same good surroundings, the second a new state
  // over the same shopper, as after a restart.
  expect([state.isOpen, start().isOpen]).toEqual([false, false]);
});

// Each case spoils one condition of a shopper who would otherwise get the card, so a failure names
// the condition that is no longer heeded.
test.each<[string, (shopper: Shopper) => void]>([
  ['a guest', ({ auth }) => (auth.hasAccount = false)],
  ['a suspended account', ({ auth }) => (auth.accountSuspension = {})],
  ['an account with an open merge', ({ auth }) => (auth.mergeNeedsRecovery = true)],
  ['somebody without a cart of her own', (state) => (state.hasPersonalCart = false)],
  ['somebody who has answered before', (state) => (state.hasOrderNotificationChoice = true)],
  ['a phone that already has the notices', ({ push }) => (push.status = 'ready')],
  ['a phone that can have none', ({ push }) => (push.status = 'unsupported')],
  ['a phone whose old registration has not ended', ({ push }) => (push.revocationPending = true)],
  ['a shop without notices', (state) => (state.offers = false)],
  ['a blocked store', ({ clientSupport }) => (clientSupport.blocksStore = true)],
  ['somebody who looks at her account', (state) => (state.tab = 4)],
])('%s sees no card', (_, change) => {
  change(shopper);
  expect(start().isOpen).toBe(false);
});

test.each([
  ['/product/abc/', true],
  ['/settings/', false],
  [undefined, false],
])('over the page %s the card is in sight: %s', async (name, isOpen) => {
  // For the case without a name the key is left out altogether: spreading `false` adds nothing.
  void stack.open({ ...(name !== undefined && { name }), view: () => null });
  const state = start();
  expect(state.isOpen).toBe(isOpen);
  stack.pop();
  await frame();
  expect(state.isOpen).toBe(true);
});

test('the card comes once no message is shown, and stays when another one comes', async () => {
  const toasts = Object.assign(new ChangeNotifier(), { isShowing: false });
  shopper.hasPersonalCart = false;
  const state = start(here, toasts as unknown as ToastPresenter);
  // The message about the first product comes after the cart has it.
  shopper.hasPersonalCart = true;
  shopper.notifyListeners();
  await frame();
  // The message starts one frame after the cart is filled. As an open card stays open under a
  // message, the `false` below also proves that the card had not come up during that first frame.
  toasts.isShowing = true;
  toasts.notifyListeners();
  await frame();
  await frame();
  expect(state.isOpen).toBe(false);
  // No frame is awaited here: the card has to open within the notification that the message has
  // gone, and the second round shows that a new message leaves it open.
  for (const isShowing of [false, true]) {
    toasts.isShowing = isShowing;
    toasts.notifyListeners();
    expect(state.isOpen).toBe(true);
  }
});

test('after a yes the card leads to the phone’s settings when they are in the way', async () => {
  const state = start();
  await state.enable();
  expect([state.isOpen, state.needsPermission, state.busy]).toEqual([true, true, false]);
  shopper.opensSettings = false;
  await state.openSettings();
  expect([state.isOpen, state.text]).toEqual([true, 'در تنظیمات اندروید، اعلان‌های زلورا را فعال کنید.']);
  shopper.opensSettings = true;
  await state.openSettings();
  expect(state.isOpen).toBe(false);
});

test('a yes that could not be kept is not called one; another sign-in ends the card', async () => {
  shopper.saves = false;
  const state = start();
  await state.enable();
  expect([state.isOpen, state.text]).toEqual([
    true,
    'ذخیرهٔ تنظیمات انجام نشد. از «اعلان‌های من» دوباره تلاش کنید.',
  ]);
  shopper.auth.sessionIdentity = 'two';
  shopper.notifyListeners();
  // Polled, since the card may close some time after the notification.
  await expect.poll(() => state.isOpen).toBe(false);
});
