import { beforeEach, describe, expect, test, vi } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { type JsonObject, objectMap } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { HttpResponse } from '../../platform/platform.ts';
import { CheckoutController } from './checkout-controller.ts';
import { CheckoutPhone } from './checkout-phone.testing.ts';
import { hasJournaledOrder } from './journaled-order.ts';

const loadFailed = 'دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.';
const notStored = 'ذخیره روی دستگاه انجام نشد. فضای خالی را بررسی کنید.';
const unanswered = 'پاسخ ثبت سفارش دریافت نشد. نتیجه همین درخواست را بررسی کنید.';

/** Whether the shopper was asked at any time to look into what has become of the order. */
function watchOutcome(checkout: CheckoutController): () => boolean {
  let isAsked = false;
  checkout.addListener(() => {
    isAsked ||= checkout.isUnsettled;
  });
  return () => isAsked;
}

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
    const isAskedAbout = watchOutcome(checkout);
    const submitted = checkout.submit();
    expect(checkout.busy).toBe(true);
    await submitted;
    expect(isAskedAbout()).toBe(false);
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

  test.each<[string, (checkout: CheckoutController) => void]>([
    ['looks into the cart', (checkout) => checkout.dispose()],
    ['turns to another application, whereupon the phone ends this one', (checkout) => checkout.keepChoices()],
  ])('whoever %s finds what was written, and the next order begins without it', async (_, leave) => {
    const note = { customerNote: 'زنگ نزنید' };
    const checkout = await phone.openReview();
    const rates = [...checkout.choices.shippingMethods.keys()].map((id) => [id, 'express'] as const);
    // Who lives elsewhere can't pay so: the shop hears of the address only later.
    const ways = { shippingMethods: new Map(rates), paymentMethod: 'delivery' };
    checkout.choose({ ...note, ...ways, billing: { ...checkout.choices.billing, city: 'ری' } });
    leave(checkout);
    const next = phone.openCheckout();
    await next.initialize();
    expect(await next.quote()).toBe(true);
    expect(next).toMatchObject({ choices: { ...note, ...ways, billing: { city: 'ری' } } });
    next.acceptTerms(true);
    await next.submit();
    expect(phone.orders).toMatchObject([{ payment_method_title: 'پرداخت هنگام تحویل' }]);
    next.dispose();
    phone.fillCart(1);
    const another = phone.openCheckout();
    await another.initialize();
    expect(another).toMatchObject({
      choices: { customerNote: '', paymentMethod: '', billing: { city: 'ری' } },
    });
  });

  test.each([
    ['the shop has it, and nobody heard', loseAnswer],
    ['it never left', loseRequest],
  ])('an order without an answer is never doubled: %s', async (_, onRequest) => {
    const checkout = await phone.openReview();
    phone.onRequest = onRequest;
    await checkout.submit();
    expect(checkout).toMatchObject({ isUnsettled: true, canSubmit: false, message: unanswered });
    checkout.dispose();
    phone.takeNames();

    // The application was ended meanwhile.
    phone.onRequest = (_, ask) => ask();
    const next = phone.openCheckout();
    const isAskedAbout = watchOutcome(next);
    await next.initialize();
    expect(isAskedAbout()).toBe(!next.receipt);
    const id = String(next.operation?.operation_id);
    expect(phone.takeNames()).toEqual([`GET /checkout/operations/${id}`]);
    expect(next.neverArrived).toBe(!next.receipt);
    if (!next.receipt) await next.retrySubmission();
    expect(next).toMatchObject({ receipt: { operation_id: id }, neverArrived: false });
    expect(phone.orders).toHaveLength(1);
  });

  test('what the shop has refused is no order on its way: the next checkout begins anew', async () => {
    const checkout = await phone.openReview();
    phone.shop.catalog.change(phone.product, { stock: 1 });
    await checkout.submit();
    expect(checkout).toMatchObject({
      canRevise: true,
      rejection: { code: 'stock_changed', issues: [{ message: expect.stringContaining('۱ عدد') }] },
      message: 'موجودی بعضی کالاها تغییر کرده است.',
    });
    expect(await hasJournaledOrder(phone.secureStore, phone.account)).toBe(false);
    const anew = phone.openCheckout();
    await anew.initialize();
    expect(anew).toMatchObject({ hasOpenOperation: false, choices: { paymentMethod: 'online' } });
    expect(anew.reviewItems).toMatchObject([{ quantity: 2 }]);

    const next = phone.openCheckout({ followsOrder: true });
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

  test('a sum is final for what is chosen now alone, and follows the choices by itself', async () => {
    const checkout = await phone.openReview();
    const sum = () => [checkout.isReckoned, (checkout.snapshot.totals as JsonObject).total];
    const choose = (rate: string) => {
      checkout.choose({
        shippingMethods: new Map([...checkout.choices.shippingMethods.keys()].map((id) => [id, rate])),
      });
      return checkout.reckon();
    };
    expect(sum()).toEqual([true, '285000']);
    checkout.choose({ customerNote: 'زنگ نزنید' });
    expect(sum()).toEqual([true, '285000']);

    // Another one is chosen before the shop has answered.
    const isDone = Promise.all([choose('express'), choose('post'), choose('express')]);
    expect([sum()[0], checkout.busy]).toEqual([false, false]);
    await isDone;
    expect(sum()).toEqual([true, '345000']);

    phone.onRequest = async () => {
      throw new ConnectionError('Offline');
    };
    await choose('post');
    expect([sum()[0], checkout.message, checkout.isCutOff]).toEqual([false, undefined, true]);
    phone.onRequest = (_, ask) => ask();
    await checkout.heal();
    expect([...sum(), checkout.isCutOff]).toEqual([true, '285000', false]);
    phone.fillCart(3);
    expect(await checkout.quote()).toBe(false);
    expect(sum()[0]).toBe(false);
    await checkout.reckon();
    expect(sum()).toEqual([true, '385000']);
  });

  test('an order whose receipt was seen is in no way, and is found again until there is another one', async () => {
    const first = await phone.openReview('transfer');
    await first.submit();
    first.dispose();
    phone.fillCart(1);

    const second = await phone.openReview('transfer');
    expect([second.operation, second.receipt, second.canSubmit]).toEqual([undefined, undefined, true]);
    const follow = async () => {
      const checkout = phone.openCheckout({ followsOrder: true });
      await checkout.initialize();
      return checkout.receipt?.order;
    };
    expect(await follow()).toEqual(first.receipt?.order);
    // What the shop refuses takes no place.
    phone.shop.catalog.change(phone.product, { stock: 0 });
    await second.submit();
    await second.reviseRejected();
    expect(await follow()).toEqual(first.receipt?.order);
    phone.shop.catalog.change(phone.product, { stock: 5 });
    const third = await phone.openReview();
    await third.submit();
    expect(await follow()).toEqual(third.receipt?.order);
    expect(phone.orders).toHaveLength(2);
  });

  test('a receipt follows its order quietly', async () => {
    const checkout = await phone.openReview();
    await checkout.submit();
    phone.shop.orders.change(Number(objectMap(checkout.receipt?.order).id), { status: 'processing' });
    phone.onRequest = async () => {
      throw new ConnectionError('Offline');
    };
    await checkout.follow();
    expect(checkout).toMatchObject({ message: undefined, receipt: { order: { status: 'pending' } } });
    phone.onRequest = (_, ask) => ask();
    const isRead = checkout.follow();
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
    const looks = [checkout.follow()];
    await hasAnswered.promise;
    phone.shop.orders.change(Number(objectMap(checkout.receipt?.order).id), { status: 'processing' });
    looks.push(checkout.follow());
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

    checkout.choose({
      billing: { ...checkout.choices.billing, country: 'IR', state: 'THR' },
      paymentMethod: 'online',
    });
    phone.onRequest = loseAnswer;
    await checkout.quote();
    checkout.acceptTerms(true);
    await checkout.submit();
    expect(checkout).toMatchObject({ isUnsettled: true, isCutOff: true, message: unanswered });
    phone.onRequest = (_, ask) => ask();
    await checkout.heal();
    expect(checkout).toMatchObject({ isUnsettled: false, isCutOff: false, receipt: { order: {} } });
    expect([checkout.message, phone.orders.length]).toEqual([undefined, 1]);
  });

  test('an order that never arrived is not sent again before the shopper wants it', async () => {
    const checkout = await phone.openReview();
    phone.onRequest = loseRequest;
    await checkout.submit();
    phone.onRequest = (_, ask) => ask();
    await checkout.heal();
    expect(checkout).toMatchObject({ isUnsettled: true, neverArrived: true, isCutOff: false });
    expect(phone.orders).toEqual([]);
  });

  test('what gets lost on the way is sent once more, an order under the same id', async () => {
    let isLost = false;
    phone.onRequest = async (_, ask) => {
      isLost = !isLost;
      if (isLost) throw new ConnectionError('Lost');
      return ask();
    };
    const checkout = await phone.openReview();
    expect(checkout).toMatchObject({ canSubmit: true, message: undefined });
    phone.takeNames();
    await checkout.submit();
    expect(phone.takeNames()).toEqual(['POST /checkout', 'POST /checkout']);
    expect(checkout.receipt).toBeDefined();
    expect(phone.orders).toHaveLength(1);
  });

  test('a lost question about former choices is not asked again: the shop would forget the newest ones', async () => {
    const checkout = await phone.openReview();
    const loss = Promise.withResolvers<HttpResponse>();
    phone.onRequest = () => loss.promise;
    checkout.choose({ coupons: ['POST'] });
    const isReckoned = checkout.reckon();
    phone.onRequest = (_, ask) => ask();
    checkout.choose({ coupons: ['SALAM10'] });
    expect(await checkout.quote()).toBe(true);
    loss.reject(new ConnectionError('Lost'));
    await isReckoned;
    const next = phone.openCheckout();
    await next.initialize();
    expect(next.choices.coupons).toEqual(['SALAM10']);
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
    expect(phone.takeNames()).toEqual([]);
    // What never left is no question: the shopper reads what is wrong, and orders once there is room.
    expect(checkout).toMatchObject({ isUnsettled: false, canSubmit: true, message: notStored });
    phone.storeIsFull = false;
    await checkout.submit();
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
function open(
  answers: Readonly<Record<string, JsonObject | Error>>,
  journal: JsonObject | string = {},
  { followsOrder = false } = {},
) {
  const asked: string[] = [];
  const bodies: JsonObject[] = [];
  const store = { text: typeof journal === 'string' ? journal : JSON.stringify(journal), isBroken: false };
  const shop = { ...answers };
  const checkout = new CheckoutController({
    addressLocationsEnabled: true,
    savedAddressesEnabled: true,
    followsOrder,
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
  const { checkout, asked } = open(shop, { operation, ...journal }, { followsOrder: true });
  await checkout.initialize();
  expect(asked).toEqual([outcome]);
  expect(checkout).toMatchObject({ operation, busy: false, ...state });
});

test('an order whose receipt was seen has arrived, although the shop knows it no longer', async () => {
  const seen = { operation, receipt_seen: true };
  const { checkout, store, shop } = open({ [outcome]: new AuthFailure(404, 'Unknown') }, seen, {
    followsOrder: true,
  });
  await checkout.initialize();
  expect(checkout).toMatchObject({ operation, neverArrived: false });
  await checkout.retrySubmission();
  expect(JSON.parse(store.text)).toMatchObject(seen);

  // The next one has not.
  shop['POST /checkout'] = { operation_id: id, operation_status: 'rejected' };
  shop['GET /checkout'] = {};
  const amounts = { unit_price: '5', line_subtotal: '5', line_total: '5' };
  const items = [{ product_id: 1, variation_id: 0, quantity: 1, name: 'مقاومت', ...amounts }];
  shop['POST /checkout/quote'] = { quote_id: 'new', expires_at: '2027-01-01T00:00:00Z', items };
  await checkout.retrySubmission();
  await checkout.reviseRejected();
  await checkout.quote();
  delete shop['POST /checkout'];
  await checkout.submit();
  const journal = JSON.parse(store.text);
  expect([journal.operation.quote_id, journal.receipt_seen]).toEqual(['new', undefined]);
});

test('an order that arrives late is one that the shop has', async () => {
  const { checkout, shop } = open({ [outcome]: new AuthFailure(404, 'Unknown') }, { operation });
  await checkout.initialize();
  expect(checkout.neverArrived).toBe(true);
  shop[outcome] = { operation_id: id, order: {} };
  await checkout.recover();
  expect(checkout.neverArrived).toBe(false);
});

test.each(['A'.repeat(36), 'a'.repeat(35)])('an order under the id %s is not asked for', async (id) => {
  const { checkout, asked } = open({}, { operation: { operation_id: id } });
  await checkout.initialize();
  expect([asked, checkout.message]).toEqual([[], 'شناسه پیگیری سفارش معتبر نیست.']);
});

test('a journal that no one can read is none; one that can not be read now is never written over', async () => {
  const broken = open({ 'GET /checkout': { profile: { billing: { city: 'تهران' } } } }, '{"operation":');
  await broken.checkout.initialize();
  expect(broken.checkout).toMatchObject({ operation: undefined, choices: { billing: { city: 'تهران' } } });

  const locked = open({ 'POST /checkout/quote': {} }, { operation });
  locked.store.isBroken = true;
  await locked.checkout.initialize();
  expect(locked.checkout.message).toBe(loadFailed);
  expect(await locked.checkout.quote()).toBe(false);
  locked.store.isBroken = false;
  expect(await locked.checkout.quote()).toBe(false);
  expect(locked.asked).toEqual([]);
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
  expect(checkout.choices).toMatchObject({
    billing: { city: 'شیراز', phone: '1' },
    addressLocations: { billing: { lat: 1, lon: 2 } },
    differentAddress: false,
  });
});

test('an offer that comes after an edit counts no more', async () => {
  const { checkout, shop } = open({ 'GET /checkout': {} });
  await checkout.initialize();
  shop['POST /checkout/quote'] = { quote_id: 'q', expires_at: '2027-01-01T00:00:00Z' };
  const quoted = checkout.quote();
  checkout.choose({});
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
  expect(checkout.choices.coupons).toEqual(['A', 'D', 'C']);
  shop['GET /checkout'] = { coupons: ['A', 'C'] };
  await checkout.quote();
  expect(checkout.choices.coupons).toEqual(['A', 'C']);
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
  expect([...checkout.choices.shippingMethods]).toEqual([['0', 'a']]);
  checkout.choose({ shippingMethods: new Map([['0', '5']]), paymentMethod: '7' });
  shop['POST /checkout/quote'] = {
    shipping_packages: [{ package_id: '0', rates: rates('5', 'a'), selected_rate_id: 'a' }],
    payment_methods: [{ id: '7' }],
  };
  await checkout.quote();
  expect([[...checkout.choices.shippingMethods], checkout.choices.paymentMethod]).toEqual([
    [['0', '5']],
    '7',
  ]);
  shop['POST /checkout/quote'] = { shipping_packages: [{ package_id: '0', rates: rates('a') }] };
  await checkout.quote();
  expect([[...checkout.choices.shippingMethods], checkout.choices.paymentMethod]).toEqual([[], '']);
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
