import { beforeEach, describe, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { type JsonObject, objectMap } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { HttpResponse, SecureStore } from '../../platform/platform.ts';
import { CheckoutController } from './checkout-controller.ts';
import { hasJournaledOrder } from './checkout-journal.ts';
import { CheckoutPhone } from './checkout-phone.testing.ts';

const loadFailed = 'دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.';
const notStored = 'ذخیره روی دستگاه انجام نشد. فضای خالی را بررسی کنید.';
const unanswered = 'پاسخ ثبت سفارش دریافت نشد. نتیجه همین درخواست را بررسی کنید.';

describe('at the sample shop', () => {
  let phone: CheckoutPhone;
  beforeEach(async () => {
    phone = await CheckoutPhone.open();
  });
  const isOrder = (name: string) => name === 'POST /checkout';
  const loseAnswer = async (name: string, ask: () => Promise<HttpResponse>) => {
    const answer = await ask();
    if (isOrder(name)) throw new ConnectionError('Answer lost');
    return answer;
  };
  const loseRequest = async (name: string, ask: () => Promise<HttpResponse>) => {
    if (isOrder(name)) throw new ConnectionError('Offline');
    return ask();
  };

  test('a cart becomes an order, and the next checkout begins from scratch', async () => {
    const checkout = await phone.openReview();
    expect(checkout).toMatchObject({ canSubmit: true, message: undefined, busy: false });
    expect(checkout.reviewItems).toMatchObject([{ quantity: 2, total: '200000' }]);
    const submitted = checkout.submit();
    expect(checkout.busy).toBe(true);
    await submitted;
    expect(checkout.receipt).toMatchObject({ order: { status: 'pending' }, payment: { status: 'pending' } });
    await checkout.submit();
    expect(phone.orders).toHaveLength(1);
    expect(await hasJournaledOrder(phone.secureStore, phone.account)).toBe(true);
    await checkout.finishReceipt();
    expect([checkout.operation, phone.texts.get(`zelvora.checkout.${phone.account}`)]).toEqual([
      undefined,
      '{}',
    ]);
    expect(checkout.receipt).toBeDefined();
  });

  test.each([
    ['the shop has it, and nobody heard', loseAnswer],
    ['it never left', loseRequest],
  ])('an order without an answer is never doubled: %s', async (_, onRequest) => {
    const checkout = await phone.openReview();
    phone.onRequest = onRequest;
    await checkout.submit();
    expect(checkout).toMatchObject({ hasOpenOperation: true, canSubmit: false, message: unanswered });
    checkout.dispose();
    // Once when she pressed, and not again by itself.
    expect(phone.takeNames().filter(isOrder)).toHaveLength(1);

    // The application was ended meanwhile.
    phone.onRequest = (_, ask) => ask();
    const next = phone.openCheckout();
    await next.initialize();
    const id = String(next.operation?.operation_id);
    expect(phone.takeNames()).toEqual([`GET /checkout/operations/${id}`]);
    if (!next.receipt) await next.retrySubmission();
    expect(next).toMatchObject({ receipt: { operation_id: id }, message: undefined });
    expect(phone.orders).toHaveLength(1);
  });

  test('after a refusal the terms are accepted anew', async () => {
    const checkout = await phone.openReview();
    phone.shop.catalog.change(phone.product, { stock: 1 });
    await checkout.submit();
    expect([checkout.termsAccepted, await checkout.reviseRejected()]).toEqual([true, true]);
    expect(checkout.termsAccepted).toBe(false);
  });

  test('a refusal comes again until the shopper lets go of it, and leaves what she has chosen', async () => {
    const checkout = await phone.openReview();
    phone.shop.catalog.change(phone.product, { stock: 1 });
    await checkout.submit();
    expect(checkout).toMatchObject({
      canRevise: true,
      rejection: { code: 'stock_changed', issues: [{ message: expect.stringContaining('۱ عدد') }] },
      message: 'موجودی بعضی کالاها تغییر کرده است.',
    });
    const next = phone.openCheckout();
    await next.initialize();
    expect(next.rejection).toEqual(checkout.rejection);
    phone.fillCart(1);
    phone.takeNames();
    expect(await next.reviseRejected()).toBe(true);
    expect(phone.takeNames()).toEqual(['GET /checkout']);
    expect(next).toMatchObject({ operation: undefined, rejection: undefined, quoteValid: false });
    expect(next.reviewItems).toMatchObject([{ quantity: 1 }]);
    expect(phone.journal).toMatchObject({ billing: { state: 'THR' } });
    expect(phone.journal).not.toHaveProperty('operation');
    expect(phone.orders).toEqual([]);
  });

  test('a cart that has changed elsewhere is looked at again, with the terms to be accepted anew', async () => {
    const checkout = await phone.openReview();
    phone.fillCart(3);
    expect(await checkout.quote()).toBe(false);
    expect(checkout).toMatchObject({ termsAccepted: false, quoteValid: false });
    expect(checkout.message).toBe('سبد خرید به‌روز شد. مبلغ و تعدادها را بررسی کنید و دوباره ادامه دهید.');
    expect(checkout.reviewItems).toMatchObject([{ quantity: 3 }]);
    expect(await checkout.quote()).toBe(true);
  });

  test('the receipt comes again until the shopper has followed the order to its end', async () => {
    const checkout = await phone.openReview('transfer');
    await checkout.submit();
    checkout.dispose();
    phone.fillCart(1);
    const next = phone.openCheckout();
    await next.initialize();
    expect(next).toMatchObject({ receipt: { order: checkout.receipt?.order }, canSubmit: false });
    await next.finishReceipt();
    const last = phone.openCheckout();
    await last.initialize();
    expect([last.receipt, last.reviewItems?.length]).toEqual([undefined, 1]);
  });

  test('a receipt follows its order quietly', async () => {
    const checkout = await phone.openReview();
    await checkout.submit();
    phone.shop.orders.change(Number(objectMap(checkout.receipt?.order).id), { status: 'processing' });
    phone.onRequest = async () => {
      throw new ConnectionError('Offline');
    };
    await checkout.heal();
    expect(checkout).toMatchObject({ message: undefined, receipt: { order: { status: 'pending' } } });
    expect(checkout.isCutOff).toBe(true);
    phone.onRequest = (_, ask) => ask();
    const isRead = checkout.heal();
    expect(checkout.busy).toBe(false);
    await isRead;
    expect(checkout.receipt).toMatchObject({ order: { status: 'processing' } });
  });

  test('of two looks at the order the later one counts, whichever answer comes first', async () => {
    const checkout = await phone.openReview();
    await checkout.submit();
    const [hasAnswered, arrival] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
    phone.onRequest = async (_, ask) => {
      const answer = await ask();
      hasAnswered.resolve();
      await arrival.promise;
      return answer;
    };
    const looks = [checkout.heal()];
    await hasAnswered.promise;
    phone.shop.orders.change(Number(objectMap(checkout.receipt?.order).id), { status: 'processing' });
    looks.push(checkout.heal());
    arrival.resolve();
    await Promise.all(looks);
    expect(checkout.receipt).toMatchObject({ order: { status: 'processing' } });
  });

  test('what could not be asked for comes by itself, and until then everything stays as it is', async () => {
    const checkout = phone.openCheckout();
    phone.onRequest = async () => {
      throw new ConnectionError('Offline');
    };
    await checkout.initialize();
    await checkout.heal();
    expect(checkout).toMatchObject({ isCutOff: true, message: loadFailed });
    phone.onRequest = (_, ask) => ask();
    await checkout.heal();
    expect([checkout.isCutOff, checkout.message, checkout.reviewItems?.length]).toEqual([
      false,
      undefined,
      1,
    ]);

    const billing = { ...checkout.billing, country: 'IR', state: 'THR' };
    checkout.choose({ billing, paymentMethod: 'online' });
    phone.onRequest = loseAnswer;
    await checkout.quote();
    checkout.acceptTerms(true);
    await checkout.submit();
    expect(checkout).toMatchObject({ hasOpenOperation: true, isCutOff: true, message: unanswered });
    phone.onRequest = (_, ask) => ask();
    await checkout.heal();
    expect(checkout).toMatchObject({ hasOpenOperation: false, isCutOff: false, receipt: { order: {} } });
    expect([checkout.message, phone.orders.length]).toEqual([undefined, 1]);
  });

  test('an order that never arrived is not sent again before the shopper wants it', async () => {
    const checkout = await phone.openReview();
    phone.onRequest = loseRequest;
    await checkout.submit();
    phone.onRequest = (_, ask) => ask();
    await checkout.heal();
    const message = 'این سفارش به فروشگاه نرسیده است.';
    expect(checkout).toMatchObject({ hasOpenOperation: true, isCutOff: false, message });
    expect(phone.orders).toEqual([]);
  });

  test('a lost question for a price is asked once more', async () => {
    let isLost = false;
    phone.onRequest = async (name, ask) => {
      isLost = name.endsWith('/quote') && !isLost;
      if (isLost) throw new ConnectionError('Lost');
      return ask();
    };
    expect(await phone.openReview()).toMatchObject({ canSubmit: true, message: undefined });
  });

  test('who leaves the receipt for good while the phone still notes it is not led back to it', async () => {
    const checkout = await phone.openReview();
    const write = phone.secureStore.write.bind(phone.secureStore);
    const writes: (() => void)[] = [];
    vi.spyOn(phone.secureStore, 'write').mockImplementation(async (key, text) => {
      if (!checkout.receipt) return write(key, text);
      await new Promise<void>((resolve) => writes.push(resolve));
      return write(key, text);
    });
    const isDone = checkout.submit();
    await expect.poll(() => writes.length).toBe(1);
    const isLeft = checkout.finishReceipt();
    writes[0]?.();
    await isDone;
    for (const end of writes) end();
    await isLeft;
    expect(phone.journal).toEqual({});
  });

  test('an offer ends when its time is over', async () => {
    const checkout = await phone.openReview();
    const left = Number(checkout.quoteExpiresAt) - phone.clock.now();
    await phone.clock.advance(left - 1);
    expect(checkout.canSubmit).toBe(true);
    await phone.clock.advance(1);
    expect(checkout).toMatchObject({ canSubmit: false, quoteId: undefined, termsAccepted: false });
    expect(checkout.message).toContain('مهلت بررسی قیمت تمام شد');
    phone.takeNames();
    await checkout.submit();
    expect(phone.takeNames()).toEqual([]);
  });

  test('an offer that has run out while the phone slept ends when the shopper comes back', async () => {
    const checkout = await phone.openReview();
    const end = Number(checkout.quoteExpiresAt);
    checkout.comeBack(end - 1000);
    expect(checkout.canSubmit).toBe(true);
    await phone.clock.advance(1000); // the timer has less to wait for
    expect(checkout.message).toContain('مهلت بررسی قیمت تمام شد');
    await checkout.quote();
    checkout.comeBack(Number(checkout.quoteExpiresAt));
    expect(checkout.quoteValid).toBe(false);
  });

  test('a full phone sends nothing that it would not remember', async () => {
    const checkout = await phone.openReview();
    phone.takeNames();
    phone.storeIsFull = true;
    await checkout.submit();
    await checkout.retrySubmission();
    expect(phone.takeNames()).toEqual([]);
    expect(checkout).toMatchObject({ hasOpenOperation: true, message: notStored });
    phone.storeIsFull = false;
    await checkout.retrySubmission();
    expect(phone.orders).toHaveLength(1);
    phone.storeIsFull = true;
    await expect(checkout.finishReceipt()).rejects.toThrow();
    expect(checkout.operation).toBeDefined();
  });

  test('who leaves the receipt for good is not called back by an answer that comes late', async () => {
    const checkout = await phone.openReview();
    await checkout.submit();
    let answer = () => undefined as unknown;
    phone.onRequest = async (_, ask) => {
      await new Promise((resolve) => (answer = () => resolve(undefined)));
      return ask();
    };
    const update = checkout.recover();
    const finished = checkout.finishReceipt();
    answer();
    await Promise.all([update, finished]);
    expect(phone.journal).toEqual({});
  });
});

/** A checkout whose shop says what the test wants. */
function open(answers: Readonly<Record<string, JsonObject | Error>>, journal: JsonObject | string = {}) {
  const asked: string[] = [];
  const bodies: JsonObject[] = [];
  const store = { text: typeof journal === 'string' ? journal : JSON.stringify(journal), isBroken: false };
  const shop = { ...answers };
  const checkout = new CheckoutController({
    addressLocationsEnabled: true,
    savedAddressesEnabled: true,
    clock: new FakeClock(),
    request: async (method, path, { body = {} } = {}) => {
      asked.push(`${method} ${path}`);
      bodies.push(body as JsonObject);
      const answer = shop[`${method} ${path}`] ?? new Error('No answer');
      if (answer instanceof Error) throw answer;
      return answer;
    },
    vault: {
      read: async () => {
        if (store.isBroken) throw new Error('Locked');
        return store.text;
      },
      write: async (text) => {
        store.text = text;
      },
    },
  });
  return { checkout, asked, bodies, store, shop };
}

const id = 'a'.repeat(36);
const outcome = `GET /checkout/operations/${id}`;
const operation = { operation_id: id, quote_id: 'q', terms_accepted: true };

test.each<[string, JsonObject, JsonObject | Error | undefined, JsonObject]>([
  ['an order', {}, { operation_id: id, order: { id: 5 } }, { receipt: { order: { id: 5 } } }],
  [
    'still working',
    {},
    { operation_id: id, order: {} },
    { message: 'ثبت سفارش در حال بررسی است. نتیجه را دوباره بررسی کنید.' },
  ],
  [
    'another operation',
    {},
    { operation_id: 'b', order: { id: 5 } },
    { message: 'پاسخ ثبت سفارش معتبر نیست. نتیجه را بررسی کنید.' },
  ],
  [
    'refused without a reason',
    {},
    { operation_id: id, operation_status: 'rejected' },
    { canRevise: true, message: 'این درخواست به سفارش تبدیل نشد. اطلاعات خرید را بازبینی کنید.' },
  ],
  [
    'refused as a failure',
    {},
    new AuthFailure(422, 'دیر شد', { operation_id: id, operation_status: 'rejected', message: 'x' }),
    { canRevise: true, message: 'دیر شد' },
  ],
  [
    'no connection, refused before',
    { rejection: { operation_id: id, operation_status: 'rejected' } },
    undefined,
    { canRevise: true, message: loadFailed },
  ],
  [
    'no connection, and a refusal of something else',
    { rejection: { operation_id: 'b', operation_status: 'rejected' } },
    undefined,
    { canRevise: false, message: loadFailed },
  ],
])('the outcome of an order is asked for first: %s', async (_, journal, answer, state) => {
  const shop = answer ? { [outcome]: answer } : {};
  const { checkout, asked } = open(shop, { operation, ...journal });
  await checkout.initialize();
  expect(asked).toEqual([outcome]);
  expect(checkout).toMatchObject({ operation, busy: false, ...state });
});

test('an order that the shop refuses without naming it, and does not know, is refused for good', async () => {
  const plain = new AuthFailure(409, 'موجودی تغییر کرده است.', { code: 'stock_changed' });
  const { checkout, shop, asked } = open({ 'POST /checkout': plain }, { operation });
  await checkout.initialize();
  const ask = async (answer: JsonObject | Error) => {
    shop[outcome] = answer;
    await checkout.retrySubmission();
  };
  await ask(new ConnectionError('Offline'));
  expect(checkout).toMatchObject({ canRevise: false, message: plain.message });
  // Such a shop may have the order all the same.
  shop['POST /checkout'] = new AuthFailure(404, 'No route', { code: 'rest_no_route' });
  await ask(new AuthFailure(404, 'No route', { code: 'rest_no_route' }));
  expect(checkout).toMatchObject({ canRevise: false, operation });
  shop['POST /checkout'] = plain;
  await ask(new AuthFailure(404, 'Unknown'));
  expect(checkout).toMatchObject({
    canRevise: true,
    rejection: { code: 'stock_changed' },
    message: plain.message,
  });
  expect(await checkout.reviseRejected()).toBe(true);

  // It may refuse only to place the order a second time.
  const placed = open({ 'POST /checkout': plain }, { operation });
  await placed.checkout.initialize();
  placed.shop[outcome] = { operation_id: id, order: { id: 5 } };
  await placed.checkout.retrySubmission();
  expect(placed.checkout.receipt).toMatchObject({ order: { id: 5 } });
  expect(asked.filter((name) => name === 'POST /checkout')).toHaveLength(3);
});

test('an order that can not leave yet, since the cart is not ready, stays the same one', async () => {
  const closed = new AuthFailure(409, 'ابتدا تغییرات سبد را هماهنگ کنید.');
  const unknown = new AuthFailure(404, 'Unknown');
  const { checkout, shop, bodies } = open({ 'POST /checkout': closed, [outcome]: unknown }, { operation });
  await checkout.initialize();
  await checkout.retrySubmission();
  expect(checkout).toMatchObject({ canRevise: false, message: closed.message });
  shop['POST /checkout'] = { operation_id: id, order: { id: 5 } };
  await checkout.retrySubmission();
  expect([bodies.at(-1), checkout.receipt?.order]).toEqual([operation, { id: 5 }]);
});

/** As a former version has left them on phones in use. */
const formerJournals = {
  unanswered: `{"billing":{"first_name":"خریدار","country":"IR","state":"THR"},"shipping":{},"address_locations":{"billing":null,"shipping":null},"different_address":false,"shipping_methods":{"1":"post"},"payment_method":"online","operation":{"operation_id":"${id}","quote_id":"q","terms_accepted":true}}`,
  seen: `{"billing":{"first_name":"خریدار","country":"IR","state":"THR"},"shipping":{},"address_locations":{"billing":null,"shipping":null},"different_address":false,"operation":{"operation_id":"${id}","quote_id":"q","terms_accepted":true},"receipt_seen":true}`,
  settled: `{"billing":{"first_name":"خریدار","country":"IR","state":"THR"},"shipping":{},"address_locations":{"billing":null,"shipping":null},"different_address":false,"operation":{"operation_id":"${id}","quote_id":"q","terms_accepted":true},"receipt_seen":true,"order_settled":true}`,
  refused: `{"billing":{"first_name":"خریدار","country":"IR","state":"THR"},"shipping":{},"address_locations":{"billing":null,"shipping":null},"different_address":false,"shipping_methods":{"1":"post"},"payment_method":"online","operation":{"operation_id":"${id}","quote_id":"q","terms_accepted":true},"rejection":{"operation_id":"${id}","operation_status":"rejected","code":"stock_changed","message":"موجودی بعضی کالاها تغییر کرده است.","issues":[{"message":"فقط ۱ عدد مانده است."}]}}`,
};

test.each<[keyof typeof formerJournals, readonly string[], object]>([
  ['unanswered', [outcome], { hasOpenOperation: true, rejection: undefined }],
  ['seen', [outcome], { hasOpenOperation: true, rejection: undefined }],
  ['settled', ['GET /checkout'], { operation: undefined, billing: { city: 'تهران' } }],
  ['refused', [outcome], { canRevise: true, rejection: { code: 'stock_changed' } }],
])('an order that a former version has left behind: %s', async (form, questions, state) => {
  const text = formerJournals[form];
  const { checkout, asked } = open({ 'GET /checkout': { profile: { billing: { city: 'تهران' } } } }, text);
  await checkout.initialize();
  expect(asked).toEqual(questions);
  expect(checkout).toMatchObject(state);
  const store = { read: async () => text } as unknown as SecureStore;
  expect(await hasJournaledOrder(store, 1)).toBe(form !== 'settled');
});

test.each(['A'.repeat(36), 'a'.repeat(35)])('an order under the id %s is not asked for', async (id) => {
  const { checkout, asked } = open({}, { operation: { operation_id: id } });
  await checkout.initialize();
  expect([asked, checkout.message]).toEqual([[], 'شناسه پیگیری سفارش معتبر نیست.']);
});

test('a journal that no one can read is none; one that can not be read now is never written over', async () => {
  const broken = open({ 'GET /checkout': { profile: { billing: { city: 'تهران' } } } }, '{"operation":');
  await broken.checkout.initialize();
  expect(broken.checkout).toMatchObject({ operation: undefined, billing: { city: 'تهران' } });

  const locked = open({}, { operation });
  locked.store.isBroken = true;
  await locked.checkout.initialize();
  expect(locked.checkout).toMatchObject({ message: loadFailed, snapshot: {} });
  expect(locked.asked).toEqual([]);
  locked.store.isBroken = false;
  await locked.checkout.initialize();
  expect(locked.checkout.hasOpenOperation).toBe(true);
  expect(JSON.parse(locked.store.text)).toEqual({ operation });
});

test('what the shop knows of the shopper gives way to what she has written', async () => {
  const profile = {
    billing: { city: 'تهران', phone: '1' },
    address_locations: { billing: { lat: 1, lon: 2 } },
  };
  const { checkout } = open(
    { 'GET /checkout': { profile } },
    { billing: { city: 'شیراز' }, different_address: 1 },
  );
  await checkout.initialize();
  expect(checkout).toMatchObject({
    billing: { city: 'شیراز', phone: '1' },
    addressLocations: { billing: { lat: 1, lon: 2 } },
    differentAddress: false,
  });
});

test('an answer that says nothing can be asked for again', async () => {
  const { checkout } = open({ 'GET /checkout': {} });
  await checkout.initialize();
  expect(checkout).toMatchObject({ message: loadFailed, busy: false });
});

test('an offer that comes after an edit counts no more', async () => {
  const { checkout, shop } = open({ 'GET /checkout': {} });
  await checkout.initialize();
  shop['POST /checkout/quote'] = { quote_id: 'q', expires_at: '2027-01-01T00:00:00Z' };
  const quoted = checkout.quote();
  checkout.changed();
  expect(await quoted).toBe(false);
  expect(checkout).toMatchObject({ quoteId: undefined, busy: false });
  expect(await checkout.quote()).toBe(true);
  shop['POST /checkout/quote'] = { quote_id: 5, items: [] };
  expect(await checkout.quote()).toBe(false);
  expect(checkout).toMatchObject({ message: loadFailed, snapshot: { quote_id: 5 } });
  shop['POST /checkout/quote'] = { quote_id: 'q', expires_at: 'soon' };
  expect(await checkout.quote()).toBe(true);
  expect(checkout.quoteValid).toBe(false);
});

test('coupons: the shop has the last word, edits made since stay, and none stands twice', async () => {
  const { checkout, shop } = open({ 'GET /checkout': { coupons: ['A', 'B'] } });
  await checkout.initialize();
  checkout.choose({ coupons: ['A', 'C', 'C'] });
  shop['POST /checkout/quote'] = new AuthFailure(409, 'x', { code: 'cart_changed' });
  shop['GET /checkout'] = { coupons: ['A', 'B', 'D'] };
  await checkout.quote();
  expect(checkout.coupons).toEqual(['A', 'D', 'C']);
  shop['GET /checkout'] = { coupons: ['A', 'C'] };
  await checkout.quote();
  expect(checkout.coupons).toEqual(['A', 'C']);
});

test('a choice lasts as long as it is offered; a package without one takes what the shop proposes', async () => {
  const rates = (...ids: (string | number)[]) => ids.map((id) => ({ id }));
  const { checkout, shop } = open({
    'GET /checkout': {
      shipping_packages: [
        { package_id: 0, rates: rates('a', 5), selected_rate_id: 'a' },
        { package_id: 1, rates: rates('a'), selected_rate_id: 'gone' },
      ],
      payment_methods: [{ id: 7 }],
    },
  });
  await checkout.initialize();
  expect([...checkout.shippingMethods]).toEqual([['0', 'a']]);
  checkout.choose({ shippingMethods: new Map([['0', '5']]), paymentMethod: '7' });
  shop['POST /checkout/quote'] = {
    shipping_packages: [{ package_id: '0', rates: rates('5', 'a'), selected_rate_id: 'a' }],
    payment_methods: [{ id: '7' }],
  };
  await checkout.quote();
  expect([[...checkout.shippingMethods], checkout.paymentMethod]).toEqual([[['0', '5']], '7']);
  shop['POST /checkout/quote'] = { shipping_packages: [{ package_id: '0', rates: rates('a') }] };
  await checkout.quote();
  expect([[...checkout.shippingMethods], checkout.paymentMethod]).toEqual([[], '']);
});

test('of a saved address only the person goes with the question, and no point of another one', async () => {
  const { checkout, bodies, store } = open({
    'GET /checkout': { cart_revision: 'r1' },
    'POST /checkout/quote': {},
  });
  await checkout.initialize();
  checkout.choose({
    billing: { phone: '1', city: 'تهران' },
    shipping: { company: 'ز', city: 'شیراز', address_1: 'x' },
    addressSelection: { shipping: { id: 'b', revision: 3 } },
    addressLocations: { billing: null, shipping: { lat: 1, lon: 2 } },
  });
  await checkout.quote();
  expect(bodies.at(-1)).toEqual({
    cart_revision: 'r1',
    billing: { phone: '1', city: 'تهران' },
    shipping: { company: 'ز' },
    address_selection: { shipping: { id: 'b', revision: 3 } },
    address_locations: { billing: null },
    ship_to_different_address: false,
    shipping_methods: {},
    payment_method: '',
    coupons: [],
    customer_note: '',
  });
  expect(JSON.parse(store.text)).toMatchObject({ shipping: { city: 'شیراز' }, different_address: false });
});

test('a closed checkout neither changes nor tells anything', async () => {
  const { checkout, shop, asked } = open({ 'GET /checkout': {} });
  await checkout.initialize();
  let notices = 0;
  checkout.addListener(() => notices++);
  shop['POST /checkout/quote'] = { quote_id: 'late', expires_at: '2027-01-01T00:00:00Z' };
  const quoted = checkout.quote();
  checkout.dispose();
  const before = notices;
  expect(await quoted).toBe(false);
  expect(await checkout.quote()).toBe(false);
  expect([notices, checkout.quoteId, asked.length]).toEqual([before, undefined, 2]);
});
