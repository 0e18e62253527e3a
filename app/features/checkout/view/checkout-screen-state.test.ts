import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type SampleShop, startSampleShop } from '../../../../sample-shop/server.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { type JsonObject, objectMap } from '../../../base/json.ts';
import { AddressLocation } from '../../addresses/address-location.ts';
import { SavedAddress } from '../../addresses/saved-address.ts';
import { ShopperScene, shoppers } from '../../product-actions/view/shopper-scene.testing.ts';
import { checkoutJournalKey } from '../checkout-journal.ts';
import { SecureCheckoutVault } from '../secure-checkout-vault.ts';
import { CheckoutScreenState } from './checkout-screen-state.ts';
import { payOrder } from './pay-order.ts';

const account = 101;
const clock = new FakeClock();
let sample: SampleShop;
let scene: ShopperScene;
let page: CheckoutScreenState;
let isFormValid: boolean;
let closed: number;
let ledTo: (string | undefined)[];

beforeEach(async () => {
  sample = await startSampleShop({ products: 60, clock });
  scene = await ShopperScene.open(sample, clock);
  await scene.signIn();
  const [product] = scene.buyable(1);
  if (product) scene.hub.setQuantity(product, 2);
  await scene.until(() => scene.hub.cartCheckoutReady);
  isFormValid = true;
  closed = 0;
  ledTo = [];
  scene.stack.open({ name: '/checkout/', view: () => 'checkout' });
  page = openPage();
});
afterEach(async () => {
  page.dispose();
  await scene.close();
  await sample.close();
});

/** The context of the checkout, which opens other pages over itself; that of the scene belongs to the store below. */
function checkoutContext(): PageContext {
  const isCurrent = { get: () => scene.stack.top.name === '/checkout/' };
  return Object.create(scene.context, { isCurrent });
}

function openPage(context = checkoutContext()): CheckoutScreenState {
  return new CheckoutScreenState({
    hub: scene.hub,
    context,
    validate: () => isFormValid,
    leadTo: (field) => ledTo.push(field),
    blur: () => undefined,
    leave: () => closed++,
  });
}
const told = () => scene.told?.slice(0, 2);
/** Goes to the last step, where everything is chosen. */
async function review(): Promise<void> {
  await page.initialize();
  await page.next();
  page.choosePaymentMethod('online');
  await page.next();
  page.acceptTerms(true);
}
const book = () => sample.shop.addressBooks.document(account);
const saved = (place: number) => SavedAddress.parse((book().items as JsonObject[])[place] ?? {});

test('each step asks for what it needs, and back leads through all of them without losing a choice', async () => {
  await page.initialize();
  expect(page.selectedAddresses.get('billing')?.label).toBe('خانه');
  expect(page.checkout.addressSelection).toEqual({ billing: saved(0).selection });
  isFormValid = false;
  await page.next();
  expect([page.step, scene.told]).toEqual([0, undefined]);
  isFormValid = true;
  page.setDifferentAddress(true);
  await page.next();
  await scene.until(() => scene.isTold);
  expect([page.step, told()]).toEqual([0, ['warning', 'نشانی را انتخاب کنید.']]);
  expect(ledTo).toEqual(['shipping']);

  const chosen = page.chooseAddress('shipping');
  scene.stack.top.close(saved(2));
  await chosen;
  await page.next();
  expect([page.step, scene.told]).toEqual([1, undefined]);
  await page.next();
  await scene.until(() => scene.isTold);
  expect([page.step, told()]).toEqual([1, ['warning', 'روش ارسال و پرداخت را انتخاب کنید.']]);
  page.choosePaymentMethod('transfer');
  await page.next();
  expect([page.step, page.checkout.quoteValid]).toEqual([2, true]);

  expect([page.refusesBack(), page.step]).toEqual([true, 1]);
  const quoted = page.checkout.quote();
  expect([page.refusesBack(), page.step]).toEqual([true, 1]);
  await quoted;
  expect([page.refusesBack(), page.step]).toEqual([true, 0]);
  expect(page.refusesBack()).toBe(false);
  expect(page.checkout).toMatchObject({ paymentMethod: 'transfer', differentAddress: true });
  page.setDifferentAddress(false);
  page.setDifferentAddress(true);
  expect(page.selectedAddresses.has('shipping')).toBe(false);
  expect(page.checkout.addressSelection).not.toHaveProperty('shipping');
});

test.each([
  ['another rate', () => page.chooseRate('0', 'express')],
  ['another way to pay', () => page.choosePaymentMethod('transfer')],
])('%s takes back the offer, and the terms that were accepted for it', async (_, choose) => {
  await review();
  expect(page.checkout).toMatchObject({ canSubmit: true, termsAccepted: true });
  choose();
  expect(page.checkout).toMatchObject({ quoteValid: false, termsAccepted: false });
});

test('the way on waits for the address book, so that nobody is told to choose too early', async () => {
  sample.shop.faults.plan('GET /app-api/account/addresses', { kind: 'delay', ms: 3000 }, 1);
  void page.initialize();
  await scene.until(() => page.busy && !page.checkout.busy);
  await page.next();
  await scene.until(() => !page.busy);
  expect([page.step, scene.told]).toEqual([0, undefined]);
  await page.next();
  expect(page.step).toBe(1);
});

test('the address book is asked for together with the checkout', async () => {
  for (const path of ['account/addresses', 'checkout'])
    sample.shop.faults.plan(`GET /app-api/${path}`, { kind: 'delay', ms: 1500 }, 1);
  const began = clock.monotonic();
  void page.initialize();
  await scene.until(() => page.selectedAddresses.size > 0);
  expect(clock.monotonic() - began).toBeLessThan(3000);
});

test('an address book that got lost is read again once the shop is back', async () => {
  sample.shop.faults.plan('GET /app-api/account/addresses', { kind: 'refuse', status: 503 }, 2);
  await page.initialize();
  expect([page.isCutOff, page.busy, page.selectedAddresses.size]).toEqual([true, false, 0]);
  await page.heal();
  await page.heal();
  expect([page.isCutOff, page.selectedAddresses.size]).toEqual([false, 1]);
});

test('what was changed in the cart above the checkout has to reach the shop first', async () => {
  const [line] = scene.hub.cartLines.values();
  if (!line) throw new Error();
  await review();
  scene.phone.host.network.online = false;
  scene.hub.setQuantity(line.product, line.quantity + 1);
  await page.submit();
  const { operation, message } = page.checkout;
  expect([message, page.checkout.canRevise]).toEqual(['ابتدا تغییرات سبد را هماهنگ کنید.', false]);
  scene.phone.host.network.online = true;
  await scene.hub.syncCart();
  await page.retrySubmission();
  expect(page.checkout.operation).toBe(operation);
  expect(page.checkout.receipt).toMatchObject({ cart_review_required: true });
});

test('a phone whose clock is wrong, and is set while the sum is being read, can order; an offer ends in its time', async () => {
  const hour = 3_600_000;
  const wrong = new FakeClock(clock.now() + 3 * hour);
  await scene.close();
  scene = await ShopperScene.open(sample, wrong);
  await scene.signIn();
  await scene.until(() => scene.hub.cartCheckoutReady);
  page = openPage();
  await review();
  for (const off of [3, 5, -1]) {
    wrong.setWallClock(clock.now() + off * hour);
    expect(page.checkout.canSubmit).toBe(true);
  }
  await wrong.advance(601_000); // headers know whole seconds
  expect(page.checkout.canSubmit).toBe(false);
  expect(page.checkout.message).toContain('مهلت بررسی قیمت تمام شد');
  await page.quote();
  page.acceptTerms(true);
  await page.submit();
  expect(page.order).toBeDefined();
});

test('there is one page on which an order is paid, and whoever asks again comes back to it', async () => {
  await review();
  await page.submit();
  const { order } = page;
  const paid = page.pay();
  const bank = scene.stack.top;
  scene.context.pages.open({ kind: 'notifications' });
  scene.context.pages.open({ kind: 'orders' });
  if (order) await payOrder(scene.context, order);
  expect(scene.stack.top).toBe(bank);
  bank.close();
  await paid;
  expect(scene.stack.top.name).toBe('/checkout/');
});

test('an order leaves the cart empty, is paid on its page, and stays until the shopper has seen enough', async () => {
  await review();
  const submitted = page.submit();
  expect(scene.told?.[0]).toBeUndefined();
  await submitted;
  await scene.until(() => scene.isTold);
  expect(told()).toEqual(['success', 'سفارش ثبت شد.']);
  expect(scene.hub.cartLines.size).toBe(0);
  expect(page.refusesBack()).toBe(false);

  const paid = page.pay();
  expect(scene.isTold).toBe(false); // nothing lies over the bank's page
  expect(page.isPaymentOpen).toBe(true); // the button is out of use before she is back
  const order = objectMap(page.checkout.receipt?.order);
  sample.shop.orders.change(Number(order.id), { status: 'processing', payment: { status: 'paid' } });
  scene.stack.top.close();
  await paid;
  expect(page.checkout.receipt).toMatchObject({ order: { status: 'processing' } });

  await page.showOrders();
  expect(scene.stack.top.name).toBe('/my-account/orders/');
  expect(await scene.phone.platform.secureStore.read(checkoutJournalKey(account))).toBe('{}');
});

test('who has paid is not asked for the money again while the shop is too busy to tell', async () => {
  await review();
  await page.submit();
  const paid = page.pay();
  await page.renew(); // there was news of the order that she has just placed
  const { operation, receipt } = page.checkout;
  const question = `GET /app-api/checkout/operations/${operation?.operation_id}`;
  sample.shop.faults.plan(question, { kind: 'refuse', status: 503, body: {} }, 2);
  const id = Number(objectMap(receipt?.order).id);
  sample.shop.orders.change(id, { status: 'processing', payment: { status: 'paid' } });
  scene.stack.top.close();
  await paid;
  expect(page).toMatchObject({ isPaymentOpen: true, isCutOff: true, busy: false });
  await page.heal();
  expect(page).toMatchObject({ isPaymentOpen: true, isCutOff: true });
  await page.heal();
  expect(page).toMatchObject({ isPaymentOpen: false, isCutOff: false, order: { status: 'processing' } });
});

test('the orders take the place of the receipt, never of what lies below it', async () => {
  await review();
  await page.submit();
  const left = openPage({ ...scene.context, mounted: false });
  await left.initialize();
  await left.showOrders();
  expect(scene.stack.top.name).toBe('/checkout/');
  left.dispose();
});

test('the receipt leads on to the orders also on a full phone', async () => {
  await review();
  await page.submit();
  vi.spyOn(SecureCheckoutVault.prototype, 'write').mockRejectedValueOnce(new Error('disk full'));
  await page.showOrders();
  expect(scene.stack.top.name).toBe('/my-account/orders/');
});

test('what was put into the cart since is looked at after the order', async () => {
  let isCovered = false;
  page.dispose();
  page = openPage(Object.create(scene.context, { isCurrent: { get: () => !isCovered } }));
  await review();
  const { carts } = sample.shop;
  const cart = carts.ofAccount(account);
  const other = scene.buyable(2)[1]?.id ?? 0;
  carts.change(cart, crypto.randomUUID(), [{ id: other, quantity: 1, baseQuantity: 0 }]);
  await page.submit();
  expect(page.checkout.receipt).toMatchObject({ cart_review_required: true });
  const wish = page.reviewCart();
  isCovered = true; // whoever goes on to pay meanwhile stays with the bank
  await wish;
  expect([scene.hub.tab, closed]).toEqual([StoreTab.home, 0]);
  isCovered = false;
  await page.reviewCart();
  expect([scene.hub.tab, closed]).toEqual([StoreTab.cart, 1]);
  expect([...scene.hub.cartLines.keys()]).toEqual([other]);
});

test('an answer that got lost is asked for, and then the cart is empty as well', async () => {
  await review();
  scene.phone.host.network.loseNextAnswer('/checkout');
  await page.submit();
  await scene.until(() => scene.isTold);
  expect(told()).toEqual(['warning', 'نتیجه ثبت سفارش را بررسی کنید.']);
  await page.heal(); // nobody has to ask for it
  expect(page.checkout.receipt).toBeDefined();
  expect(scene.hub.cartLines.size).toBe(0);
});

test('a chosen address that was changed or removed since is asked for anew', async () => {
  const stale = { billing: { id: saved(1).id, revision: 99 }, shipping: { id: 'f'.repeat(32), revision: 1 } };
  const key = checkoutJournalKey(account);
  await scene.phone.platform.secureStore.write(key, JSON.stringify({ address_selection: stale }));
  await page.initialize();
  expect([page.selectedAddresses.size, page.checkout.addressSelection]).toEqual([0, {}]);
});

test('the address book closed without a choice changes nothing', async () => {
  await page.initialize();
  await page.next();
  const picked = page.chooseAddress('billing');
  scene.stack.top.close();
  await picked;
  expect([page.selectedAddresses.get('billing')?.label, page.checkout.quoteValid]).toEqual(['خانه', true]);
});

test.each([
  ['the shop is back', 'heal'],
  ['there is news of an order first', 'renew'],
] as const)('the usual address belongs also to a checkout that came by itself later: %s', async (_, read) => {
  for (let tries = 2; tries > 0; tries--) scene.phone.host.network.loseNextAnswer('/checkout');
  await page.initialize();
  expect(page.checkout.message).toBe('دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.');
  const healed = page[read]();
  expect([page.checkout.busy, page.refusesBack()]).toEqual([false, false]);
  await healed;
  expect([page.busy, page.selectedAddresses.get('billing')?.label]).toEqual([false, 'خانه']);
  expect(page.checkout.addressSelection).toEqual({ billing: saved(0).selection });
});

test('who puts a refused order together anew still has its address, also after a restart', async () => {
  await review();
  const [product] = scene.buyable(1);
  sample.shop.catalog.change(product?.id ?? 0, { stock: 1 });
  await page.submit();
  sample.shop.catalog.change(product?.id ?? 0, { stock: 50 });
  expect(page.checkout.canRevise).toBe(true);
  await page.revise();
  const isAtAddress = () => [page.step, page.selectedAddresses.get('billing')?.label];
  expect(isAtAddress()).toEqual([0, 'خانه']);
  page.dispose();

  page = openPage();
  await page.initialize();
  expect(isAtAddress()).toEqual([0, 'خانه']);
  await page.next();
  expect(page.step).toBe(1);
});

test('a choice made for somebody else does not count, and nobody else is asked to pay for it', async () => {
  await page.initialize();
  const point = page.pickLocation('billing');
  const address = page.chooseAddress('shipping');
  await scene.hub.auth.logout();
  await scene.signIn(shoppers[1]);
  scene.stack.top.close(saved(1));
  scene.stack.top.close(new AddressLocation(35, 51));
  await Promise.all([point, address]);
  expect(page.selectedAddresses.has('shipping')).toBe(false);
  expect(page.locationOf('billing')).toBeUndefined();
  expect(await page.checkout.quote()).toBe(false);
  expect(page.checkout.message).toBe('برای ادامه خرید وارد حساب شوید.');
});

test('a code counts once it is applied, and one that the shop leaves out is named', async () => {
  const { checkout } = page;
  await page.initialize();
  await page.next();
  page.choosePaymentMethod('online');
  for (const code of ['  ', 'salam10 ', 'SALAM10']) {
    page.writeCoupon(code);
    await page.applyCoupon();
  }
  expect([checkout.coupons, checkout.quoteValid, page.step]).toEqual([['SALAM10'], true, 1]);
  expect(scene.told).toBeUndefined();
  page.writeCoupon('nothing');
  await page.applyCoupon();
  await scene.until(() => scene.isTold);
  expect(told()).toEqual(['warning', 'کد تخفیف «nothing» برای این سفارش پذیرفته نشد.']);
  page.writeCoupon('salam10');
  await page.applyCoupon();
  expect(scene.told).toBeUndefined();
  page.removeCoupon('SALAM10');
  expect([checkout.coupons, checkout.quoteValid, page.couponText]).toEqual([[], false, 'salam10']);
  // What was only written is no code of the order.
  await page.next();
  expect([checkout.coupons, page.step]).toEqual([[], 2]);
});

test('who could not go on for want of the line goes on when she presses again, and not by herself', async () => {
  await page.initialize();
  for (let tries = 2; tries > 0; tries--) scene.phone.host.network.loseNextAnswer('/checkout/quote');
  await page.next();
  const failure = 'دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.';
  expect([page.step, page.isCutOff, page.checkout.message]).toEqual([0, false, failure]);
  await page.heal();
  expect([page.step, page.checkout.message]).toEqual([0, failure]);
  await page.next();
  expect([page.step, page.checkout.message]).toEqual([1, undefined]);
});

test('another country begins with no province', async () => {
  await page.initialize();
  page.changeField('billing', 'state', 'ESF');
  page.changeField('billing', 'country', 'IR');
  expect(page.checkout.billing).toMatchObject({ state: 'ESF' });
  page.changeField('billing', 'country', 'AE');
  expect(page.checkout.billing).toMatchObject({ state: '', country: 'AE' });
});
