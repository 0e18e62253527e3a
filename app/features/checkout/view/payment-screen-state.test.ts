import { expect, test } from 'vitest';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { ConnectionError } from '../../../base/errors.ts';
import { settle } from '../../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../../base/json.ts';
import { NoHandlerError, type WebViewEvent, type WebViewOptions } from '../../../platform/platform.ts';
import { Order } from '../../orders/order.ts';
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
  /** As the shop tells it now. */
  order: JsonObject = { id: 5, status: 'pending', payment };
  orderById = async () => this.order;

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
    order: new Order({ id: 5, status: 'pending', payment: { ...payment, ...change } }),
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
  state.start();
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

test.each([
  ['the page', undefined],
  // The money may have arrived all the same.
  ['a page that has lost the bank', 'ارتباط با درگاه قطع شد. وضعیت سفارش را بررسی کنید.'],
])('%s closes when the order is paid, and not for any other news', async (_, errorText) => {
  const page = await open();
  page.tell({ kind: 'finished', url: 'https://pay.example/start' });
  if (errorText !== undefined) page.tell({ kind: 'failed' });
  const hear = async (order: JsonObject) => {
    page.auth.order = { id: 5, ...order };
    await page.state.renew();
    return page.left;
  };
  expect(await hear({ status: 'failed', payment })).toBe(0);
  // A shop that tells of payments only on the receipt.
  expect(await hear({ status: 'pending' })).toBe(0);
  expect(await hear({ status: 'processing', payment: { status: 'paid' } })).toBe(1);
  page.tell({ kind: 'finished', url: 'https://shop.example/done?id=5' });
  expect([page.left, page.state.errorText]).toEqual([1, errorText]);
});

test('a storm of news about other orders has this one read once, and once more after it', async () => {
  const { state, auth } = await open();
  let readings = 0;
  auth.orderById = async () => {
    readings++;
    await settle();
    return auth.order;
  };
  await Promise.all(Array.from({ length: 200 }, () => state.renew()));
  expect(readings).toBeLessThanOrEqual(2);
});

test('a first page that gets lost on the way is asked for once more, a later one is not', async () => {
  const page = await open();
  page.tell({ kind: 'failed' });
  expect([page.state.errorText, page.bank.loaded]).toEqual([undefined, Array(2).fill(payment.url)]);
  page.tell({ kind: 'failed' });
  expect([page.state.errorText, page.bank.loaded.length]).toEqual([expect.stringContaining('قطع شد'), 2]);
});

test('a bank that was never seen gets another chance as soon as the shop answers, and only then', async () => {
  const page = await open();
  const { auth, bank, state } = page;
  const answer = auth.orderById;
  auth.orderById = () => Promise.reject(new ConnectionError('Offline'));
  for (let tries = 2; tries > 0; tries--) page.tell({ kind: 'failed' });
  expect(state.isCutOff).toBe(true);
  await state.heal();
  expect([state.isCutOff, bank.loaded.length, state.errorText]).toEqual([true, 2, expect.anything()]);
  auth.orderById = answer;
  await state.heal();
  expect([state.isCutOff, bank.loaded.length, state.errorText]).toEqual([false, 3, undefined]);
});

test('a bank that is lost after it was there is never asked again: the page ends as soon as the order can tell', async () => {
  const page = await open();
  const { auth, bank, state } = page;
  const answer = auth.orderById;
  page.tell({ kind: 'finished', url: 'https://pay.example/start' });
  auth.orderById = () => Promise.reject(new ConnectionError('Offline'));
  page.tell({ kind: 'failed' });
  await state.heal();
  expect([state.isCutOff, page.left, state.errorText]).toEqual([true, 0, expect.anything()]);
  auth.orderById = answer;
  await state.heal();
  expect([state.isCutOff, page.left, bank.loaded.length]).toEqual([false, 1, 1]);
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
  page.auth.change('other');
  page.tell({ kind: 'failed' });
  expect(page.goTo('https://pay.example/start')).toBe(false);
  expect([page.state.errorText, page.state.view, page.bank.isOpen]).toEqual([message, undefined, false]);
});
