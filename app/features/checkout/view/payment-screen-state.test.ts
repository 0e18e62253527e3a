import { expect, test } from 'vitest';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { settle } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { NoHandlerError, type WebViewEvent, type WebViewOptions } from '../../../platform/platform.ts';
import { PaymentNavigation } from '../../orders/payment-navigation.ts';
import { PaymentScreenState } from './payment-screen-state.ts';

const payment: JsonObject = {
  url: 'https://pay.example/start',
  return_url: 'https://shop.example/done?id=5',
  allowed_hosts: ['pay.example', 'shop.example'],
};
const signedOut = 'برای پیگیری پرداخت دوباره وارد حساب شوید.';
const outside = 'این نشانی خارج از مسیر پرداخت است.';

class Account extends ChangeNotifier {
  isMiniApp = false;
  sessionIdentity: string | undefined = 'me';

  get hasAccount(): boolean {
    return this.sessionIdentity !== undefined;
  }

  change(session: string | undefined): void {
    this.sessionIdentity = session;
    this.notifyListeners();
  }
}

/** The page before a bank that does what the test says. */
async function open(change: JsonObject = {}, { isSignedIn = true, canShow = true } = {}) {
  const auth = new Account();
  if (!isSignedIn) auth.sessionIdentity = undefined;
  const bank = { loaded: [] as string[], isOpen: false, options: undefined as WebViewOptions | undefined };
  let left = 0;
  const state = new PaymentScreenState({
    payment: new PaymentNavigation({ ...payment, ...change }),
    auth,
    close: () => left++,
    webViews: {
      open: async (options) => {
        if (!canShow) throw new NoHandlerError('webViews', 'open');
        Object.assign(bank, { options, isOpen: true });
        return {
          load: async (url) => void bank.loaded.push(url),
          show: () => () => undefined,
          canGoBack: async () => false,
          goBack: async () => undefined,
          close: () => {
            bank.isOpen = false;
          },
        };
      },
    },
  });
  void state.start();
  await settle();
  return {
    state,
    auth,
    bank,
    tell: (event: WebViewEvent) => bank.options?.onEvent(event),
    goTo: (url: string) => bank.options?.mayNavigate(url),
    get left() {
      return left;
    },
  };
}

test('the bank keeps to the hosts of the order, and the page closes at exactly its end', async () => {
  const page = await open();
  expect(page.bank.loaded).toEqual(['https://pay.example/start']);
  expect(page.bank.options?.scripts).toBe(true);
  page.tell({ kind: 'progress', percent: 40 });
  expect([page.state.progress, page.state.view]).toEqual([40, expect.anything()]);
  expect(page.goTo('https://shop.example/other')).toBe(true);
  page.tell({ kind: 'finished', url: 'https://shop.example/done?id=6' });
  expect(page.left).toBe(0);
  page.tell({ kind: 'finished', url: 'https://shop.example/done?id=5' });
  page.tell({ kind: 'finished', url: 'https://shop.example/done?id=5' });
  // The account hears of the payment while the page is closing.
  page.auth.change(undefined);
  expect([page.left, page.state.errorText]).toEqual([1, undefined]);
});

test.each<[string, Parameters<typeof open>, string]>([
  ['no page to pay on', [{ url: null }], 'مسیر پرداخت در دسترس نیست. وضعیت سفارش را بررسی کنید.'],
  ['nobody signed in', [{}, { isSignedIn: false }], 'مسیر پرداخت در دسترس نیست. وضعیت سفارش را بررسی کنید.'],
  [
    'a phone without web pages',
    [{}, { canShow: false }],
    'باز کردن درگاه انجام نشد. وضعیت سفارش را بررسی کنید.',
  ],
])('nothing is loaded with %s', async (_, parts, message) => {
  const { state, bank } = await open(...parts);
  expect([bank.loaded, state.errorText, state.view]).toEqual([[], message, undefined]);
});

test.each<[string, (page: Awaited<ReturnType<typeof open>>) => unknown, string]>([
  ['a way out', (page) => expect(page.goTo('https://pay.example:8443/')).toBe(false), outside],
  ['a wrong certificate', (page) => page.tell({ kind: 'untrusted' }), 'ارتباط امن با درگاه برقرار نشد.'],
  [
    'a lost connection',
    (page) => page.tell({ kind: 'failed' }),
    'ارتباط با درگاه قطع شد. وضعیت سفارش را بررسی کنید.',
  ],
  ['a sign-out', (page) => page.auth.change(undefined), signedOut],
  ['another session', (page) => page.auth.change('other'), signedOut],
])('%s ends the page, and its words stay', async (_, fail, message) => {
  const page = await open();
  page.tell({ kind: 'finished', url: 'https://pay.example/start' });
  fail(page);
  page.auth.change('me');
  page.tell({ kind: 'finished', url: String(payment.return_url) });
  page.tell({ kind: 'failed' });
  expect(page.goTo('https://pay.example/start')).toBe(false);
  expect([page.state.errorText, page.state.view, page.bank.isOpen]).toEqual([message, undefined, false]);
  expect([page.bank.loaded.length, page.left]).toEqual([1, 0]);
});
