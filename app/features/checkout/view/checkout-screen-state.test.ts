import { afterAll, afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { type SampleShop, startSampleShop } from '../../../../sample-shop/server.ts';
import { OrderDraft } from '../../../../sample-shop/state/order-draft.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { type JsonObject, objectMap } from '../../../base/json.ts';
import { AddressLocation } from '../../addresses/address-location.ts';
import { SavedAddress } from '../../addresses/saved-address.ts';
import { SavedAddressRepository } from '../../addresses/saved-address-repository.ts';
import { ShopperScene, shoppers } from '../../product-actions/view/shopper-scene.testing.ts';
import { checkoutJournalKey } from '../journaled-order.ts';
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

beforeAll(async () => {
  sample = await startSampleShop({ products: 60, clock });
});
afterAll(() => sample.close());
beforeEach(async () => {
  scene = await ShopperScene.open(sample, clock);
  await scene.signIn();
  await scene.until(() => scene.state.cartLines.size === 0 || !scene.state.cartSyncPending);
  const [product] = scene.buyable(1);
  if (product && !scene.quantity(product)) scene.state.setQuantity(product, 2);
  await scene.until(() => scene.state.cartCheckoutReady);
  isFormValid = true;
  closed = 0;
  ledTo = [];
  scene.stack.open({ name: '/checkout/', view: () => 'checkout' });
  page = openPage();
});
afterEach(() => {
  page.dispose();
  return scene.close();
});

function openPage(context = scene.context): CheckoutScreenState {
  return new CheckoutScreenState({
    hub: scene.state,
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
  expect(page.checkout.choices.addressSelection).toEqual({ billing: saved(0).selection });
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
  expect(page.step).toBe(1);
  await page.next();
  await scene.until(() => told()?.[1] !== 'نشانی را انتخاب کنید.');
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
  expect(page.checkout.choices).toMatchObject({ paymentMethod: 'transfer', differentAddress: true });
  page.setDifferentAddress(false);
  page.setDifferentAddress(true);
  expect(page.selectedAddresses.has('shipping')).toBe(false);
  expect(page.checkout.choices.addressSelection).not.toHaveProperty('shipping');
});

test('who goes on before the address book is there waits for it, once, and is not told to choose', async () => {
  sample.shop.faults.plan('GET /app-api/account/addresses', { kind: 'delay', ms: 3000 }, 1);
  void page.initialize();
  await scene.until(() => page.isReadingBook);
  const steps = [page.next(), page.next()];
  expect([page.busy, page.checkout.busy]).toEqual([true, false]);
  await scene.until(() => !page.busy);
  await Promise.all(steps);
  expect([page.step, scene.told]).toEqual([1, undefined]);
});

test('an address book that got lost is asked for again by the next step', async () => {
  sample.shop.faults.plan('GET /app-api/account/addresses', { kind: 'refuse', status: 503 }, 2);
  await page.initialize();
  await page.next();
  await scene.until(() => scene.isTold);
  expect([page.step, told()]).toEqual([0, ['warning', 'دریافت نشانی‌ها انجام نشد. اتصال را بررسی کنید.']]);
  await page.next();
  expect(page.step).toBe(1);
});

test('the cart has changed: the shopper who is to look at the sum finds the new one', async () => {
  await review();
  const { carts } = sample.shop;
  const cart = carts.ofAccount(account);
  const [[id = 0, quantity = 0] = []] = carts.quantities(cart);
  carts.change(cart, crypto.randomUUID(), [{ id, quantity: quantity + 1, baseQuantity: quantity }]);
  await scene.state.syncCart();
  const before = objectMap(page.checkout.snapshot.totals).total;
  expect(await page.quote()).toBe(false);
  expect(page.checkout.isReckoned).toBe(false);
  await scene.until(() => page.checkout.isReckoned);
  expect(Number(objectMap(page.checkout.snapshot.totals).total)).toBeGreaterThan(Number(before));
  expect(page.checkout.message).toContain('سبد خرید به‌روز شد.');
  carts.take(cart, carts.quantities(cart));
});

test('what was changed in the cart above the checkout reaches the shop first, or nothing is ordered', async () => {
  const [line] = scene.state.cartLines.values();
  if (!line) throw new Error();
  const { product, quantity } = line;
  await page.initialize();
  scene.state.setQuantity(product, quantity + 1);
  await page.next();
  expect(page.checkout.message).toContain('سبد خرید به‌روز شد.');
  await page.next();
  page.choosePaymentMethod('online');
  await page.next();
  page.acceptTerms(true);

  scene.phone.host.network.online = false;
  scene.state.setQuantity(product, quantity);
  await page.submit();
  expect([page.checkout.standing.phase, page.busy]).toEqual(['none', false]);
  await scene.until(() => scene.isTold);
  expect(told()).toEqual(['warning', 'تغییرات سبد پس از اتصال هماهنگ می‌شوند.']);
  scene.phone.host.network.online = true;
  await page.submit();
  expect(page.checkout.message).toBe('سبد خرید تغییر کرده است. آن را دوباره بررسی کنید.');
  await page.revise();
});

test('a phone whose clock is wrong, and is set while the sum is being read, can order; an offer ends in its time', async () => {
  const hour = 3_600_000;
  const wrong = new FakeClock(clock.now() + 3 * hour);
  await scene.close();
  scene = await ShopperScene.open(sample, wrong);
  await scene.signIn();
  await scene.until(() => scene.state.cartCheckoutReady);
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
  expect(order && (await payOrder(scene.context, order))).toBe(false);
  expect(scene.stack.top).toBe(bank);
  bank.close();
  await paid;
  expect(scene.stack.top.name).toBe('/checkout/');
  await page.checkout.finishReceipt();
});

test('an order leaves the cart empty, is paid on its page, and stays until the shopper has seen enough', async () => {
  await review();
  const submitted = page.submit();
  expect(scene.told?.[0]).toBeUndefined();
  await submitted;
  await scene.until(() => scene.isTold);
  expect(told()).toEqual(['success', 'سفارش ثبت شد.']);
  expect(scene.state.cartLines.size).toBe(0);
  expect(page.refusesBack()).toBe(false);

  const paid = page.pay();
  expect(scene.isTold).toBe(false); // nothing lies over the bank's page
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
  const { operation, receipt } = page.checkout;
  const question = `GET /app-api/checkout/operations/${operation?.operation_id}`;
  sample.shop.faults.plan(question, { kind: 'refuse', status: 503, body: {} }, 1);
  const id = Number(objectMap(receipt?.order).id);
  sample.shop.orders.change(id, { status: 'processing', payment: { status: 'paid' } });
  scene.stack.top.close();
  await paid;
  expect(page).toMatchObject({ isPaymentOpen: true, isCutOff: true, busy: false });
  await page.heal();
  expect(page).toMatchObject({ isPaymentOpen: false, isCutOff: false, order: { status: 'processing' } });
  await page.checkout.finishReceipt();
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
  await page.checkout.finishReceipt();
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
  expect([scene.state.tab, closed]).toEqual([StoreTab.home, 0]);
  isCovered = false;
  await page.reviewCart();
  expect([scene.state.tab, closed]).toEqual([StoreTab.cart, 1]);
  expect([...scene.state.cartLines.keys()]).toEqual([other]);
  carts.take(cart, new Map([[other, 1]]));
});

test('an answer that got lost is asked for, and then the cart is empty as well', async () => {
  await review();
  for (let tries = 2; tries > 0; tries--) scene.phone.host.network.loseNextAnswer('/checkout');
  await page.submit();
  await scene.until(() => scene.isTold);
  expect(told()).toEqual(['warning', 'نتیجه ثبت سفارش را بررسی کنید.']);
  await page.recover();
  expect(page.checkout.receipt).toBeDefined();
  expect(scene.state.cartLines.size).toBe(0);
  await page.checkout.finishReceipt();
});

test('a chosen address that was changed or removed since is asked for anew', async () => {
  const stale = { billing: { id: saved(1).id, revision: 99 }, shipping: { id: 'f'.repeat(32), revision: 1 } };
  const key = checkoutJournalKey(account);
  await scene.phone.platform.secureStore.write(key, JSON.stringify({ address_selection: stale }));
  await page.initialize();
  expect([page.selectedAddresses.size, page.checkout.choices.addressSelection]).toEqual([0, {}]);
  await scene.phone.platform.secureStore.write(key, '{}');
});

test('an address that was chosen, and then removed from the book, is chosen no longer', async () => {
  const { state } = scene;
  await page.initialize();
  const book = new SavedAddressRepository(state.auth, state.platform.secureStore);
  const wrong = await book.save(await book.list(), undefined, { ...saved(0).values, label: 'اشتباه' });
  const pick = async (address?: SavedAddress) => {
    const picked = page.chooseAddress('billing');
    scene.stack.top.close(address);
    await picked;
    return page.selectedAddresses.get('billing')?.label;
  };
  expect(await pick(wrong)).toBe('اشتباه');
  expect(await pick()).toBe('اشتباه');
  if (wrong) await book.remove(wrong);
  expect([await pick(), page.checkout.choices.addressSelection]).toEqual([undefined, {}]);
});

test('the usual address belongs to the order also when the checkout came by itself later', async () => {
  for (let tries = 2; tries > 0; tries--) scene.phone.host.network.loseNextAnswer('/checkout');
  await page.initialize();
  expect(page.checkout.message).toBe('دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.');
  const healed = page.heal();
  expect([page.isLoading, page.refusesBack()]).toEqual([false, false]);
  await healed;
  expect(page.selectedAddresses.get('billing')?.label).toBe('خانه');
  expect(page.checkout.choices.addressSelection).toEqual({ billing: saved(0).selection });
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
  await scene.state.auth.logout();
  await scene.signIn(shoppers[1]);
  scene.stack.top.close(saved(1));
  scene.stack.top.close(new AddressLocation(35, 51));
  await Promise.all([point, address]);
  expect(page.selectedAddresses.has('shipping')).toBe(false);
  expect(page.locationOf('billing')).toBeUndefined();
  expect(await page.checkout.quote()).toBe(false);
  expect(page.checkout.message).toBe('برای ادامه خرید وارد حساب شوید.');
});

test('a code that the shop does not know is named, once and until another one is written', async () => {
  await page.initialize();
  await page.next();
  for (const code of ['  ', 'salam10 ', 'SALAM10', 'nothing']) {
    page.writeCoupon(code);
    await page.applyCoupon();
  }
  expect([page.checkout.choices.coupons, page.refusedCoupon, page.step]).toEqual([['SALAM10'], 'nothing', 1]);
  page.writeCoupon('n');
  expect(page.refusedCoupon).toBeUndefined();
  page.removeCoupon('SALAM10');
  expect([page.checkout.choices.coupons, page.checkout.quoteValid]).toEqual([[], false]);
});

test('a code that was only written counts with the way on; one that is refused holds it up once', async () => {
  await page.initialize();
  await page.next();
  for (const code of page.checkout.choices.coupons) page.removeCoupon(code);
  page.choosePaymentMethod('online');
  page.writeCoupon('nothing');
  await page.next();
  expect([page.step, page.refusedCoupon, ledTo]).toEqual([1, 'nothing', ['coupon']]);
  await page.next();
  expect([page.step, page.checkout.choices.coupons]).toEqual([2, []]);
  page.previousStep();
  page.writeCoupon('salam10');
  await page.next();
  expect([page.step, page.checkout.choices.coupons]).toEqual([2, ['SALAM10']]);
  page.previousStep();
  page.removeCoupon('SALAM10');
  await page.next();
  expect([page.step, page.checkout.choices.coupons]).toEqual([2, []]);
});

test('a code that was written without a network is refused all the same, and not ordered without', async () => {
  await page.initialize();
  await page.next();
  page.choosePaymentMethod('online');
  await scene.until(() => page.checkout.isReckoned);
  page.writeCoupon('NOPE');
  const { network } = scene.phone.host;
  for (let tries = 2; tries > 0; tries--) network.loseNextAnswer('/checkout/quote');
  await page.next();
  expect([page.step, page.refusedCoupon]).toEqual([1, undefined]);
  await page.next();
  expect([page.step, page.refusedCoupon, ledTo]).toEqual([1, 'NOPE', ['coupon']]);
});

test('a code that the shop takes no longer is told wherever the shopper has come by then', async () => {
  await page.initialize();
  await page.next();
  page.choosePaymentMethod('online');
  page.writeCoupon('salam10');
  await page.next();
  expect([page.step, page.checkout.choices.coupons]).toEqual([2, ['SALAM10']]);
  const known = vi.spyOn(OrderDraft.prototype, 'coupons', 'get').mockReturnValue([]);
  onTestFinished(() => known.mockRestore());
  expect(await page.quote()).toBe(true);
  await scene.until(() => scene.isTold);
  expect(told()).toEqual(['warning', 'کد تخفیف «SALAM10» برای این سفارش پذیرفته نشد.']);
});

test.each([
  ['at once, the next step comes by itself', 2000, 1, undefined],
  ['later, the shopper has to press', 11_000, 0, 'دریافت اطلاعات خرید انجام نشد. اتصال را بررسی کنید.'],
])('the line was lost at the way on, and comes back: %s', async (_, away, step, message) => {
  await page.initialize();
  const { network } = scene.phone.host;
  for (let tries = 2; tries > 0; tries--) network.loseNextAnswer('/checkout/quote');
  await page.next();
  expect([page.step, page.isCutOff]).toEqual([0, true]);
  await clock.advance(away);
  await page.heal();
  expect([page.step, page.isCutOff, page.checkout.message]).toEqual([step, false, message]);
  if (step === 0) await page.next();
  else await scene.until(() => told()?.[1] === 'اتصال برقرار شد و خرید ادامه یافت.');
  expect([page.step, page.checkout.message]).toEqual([1, undefined]);
});

test.each([
  ['gone back', () => page.previousStep(), 0],
  ['begun to write a code', () => page.writeCoupon('SA'), 1],
])('who has %s meanwhile is not led on when the line comes back', async (_, act, step) => {
  await page.initialize();
  await page.next();
  page.choosePaymentMethod('online');
  await scene.until(() => page.checkout.isReckoned);
  const { network } = scene.phone.host;
  for (let tries = 2; tries > 0; tries--) network.loseNextAnswer('/checkout/quote');
  await page.next();
  expect([page.step, page.isCutOff]).toEqual([1, true]);
  act();
  await page.heal();
  expect([page.step, page.isCutOff, page.refusedCoupon]).toEqual([step, false, undefined]);
});

test('another country begins with no province', async () => {
  await page.initialize();
  page.changeField('billing', 'state', 'ESF');
  page.changeField('billing', 'country', 'IR');
  expect(page.checkout.choices.billing).toMatchObject({ state: 'ESF' });
  page.changeField('billing', 'country', 'AE');
  expect(page.checkout.choices.billing).toMatchObject({ state: '', country: 'AE' });
});
