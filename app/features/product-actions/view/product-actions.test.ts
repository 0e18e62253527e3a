/*
 * Plays shoppers who fill the cart, keep favourites and compare products, against a sample shop
 * that is started anew for each test. A test starts an action, waits with `until` for what it
 * leads to, and then compares the toast with the hub or the page stack. `told()` gives a toast as
 * its kind, text and button label, the last undefined when there is no button. Shop and scene
 * share one fake clock, so delays of seconds cost no real waiting.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type SampleShop, startSampleShop } from '../../../../sample-shop/server.ts';
import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { WholeAppState } from '../../../app-state/whole-app-state.testing.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { StoreRepository } from '../../../data/store-repository.ts';
import type { ToastPresenter } from '../../../design/toasts/toast-presenter.ts';
import type { Product } from '../../../domain/product.ts';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { checkoutPath, loginPath } from '../../links/page-paths.ts';
import { addProductsToCart } from './add-products-to-cart.ts';
import { compareProduct } from './compare-product.ts';
import { setProductsFavorite, toggleProductFavorite } from './set-products-favorite.ts';
import { ShopperScene, shoppers } from './shopper-scene.testing.ts';

/**
 * Made once for the whole file: its time runs on from one test to the next, while everything below
 * is replaced.
 */
const clock = new FakeClock();
let sample: SampleShop;
let scene: ShopperScene;
let hub: AppState;
let stack: PageStackController;
let toasts: ToastPresenter;
let context: PageContext;

// The shop has to run before the scene can open on it.
beforeEach(async () => {
  sample = await startSampleShop({ products: 60, clock });
  scene = await ShopperScene.open(sample, clock);
  ({ hub, stack, toasts, context } = scene);
});
// Closed in the reverse order, so that the scene does not outlive the shop it talks to.
afterEach(async () => {
  await scene.close();
  await sample.close();
});

const signIn = (shopper?: string) => scene.signIn(shopper);
const until = (isSo: () => boolean) => scene.until(isSo);
const told = () => scene.told;
const isTold = () => scene.isTold;
const press = () => scene.press();
const quantity = (product: Product) => scene.quantity(product);
const buyable = (count: number) => scene.buyable(count);

// The first product goes in by both calls and the second by the latter alone, hence quantities of
// 2 and 1 at the end. The plural text follows from two targets, though only one of them is new to
// the cart.
test('a product counts as added only when the shop has it', async () => {
  const products = buyable(2);
  await addProductsToCart(context, hub, products.slice(0, 1));
  await until(isTold);
  expect(told()).toEqual(['success', 'کالا به سبد خرید اضافه شد.', 'ادامه ثبت سفارش']);
  await addProductsToCart(context, hub, products);
  expect(told()).toEqual(['success', 'کالاها به سبد خرید اضافه شدند.', 'ادامه ثبت سفارش']);
  expect(products.map(quantity)).toEqual([2, 1]);
  press();
  expect(stack.top.name).toBe(checkoutPath);
});

// An ordinary page on top leaves the offer standing. The checkout and the sign-in hide the toast,
// since its button does not belong there.
test.each([checkoutPath, loginPath])('on %s nobody is offered the way to the checkout', async (name) => {
  const [product] = buyable(1);
  if (!product) throw new Error();
  await addProductsToCart(context, hub, [product]);
  await until(isTold);
  void stack.push({ name: '/product/7/', view: () => 'product' });
  expect(told()?.[2]).toBe('ادامه ثبت سفارش');
  void stack.push({ name, view: () => 'page' });
  expect(toasts.isShowing).toBe(false);

  // What the shop has yet to answer is said there all the same.
  await addProductsToCart(context, hub, [product]);
  // A toast made while such a page is on top still tells the result, but comes without a button.
  await until(isTold);
  expect(told()).toEqual(['success', 'کالا به سبد خرید اضافه شد.', undefined]);
});

// The wish for the product grows from 0 to 1 to 2 in one map entry. That is a single target, so
// the text is in the singular.
test('a product that is given twice is there twice', async () => {
  const [product] = buyable(1);
  if (!product) throw new Error();
  await addProductsToCart(context, hub, [product, product]);
  await until(isTold);
  expect([told()?.[1], quantity(product)]).toEqual(['کالا به سبد خرید اضافه شد.', 2]);
});

test('a refused product is never passed over: not among others, not alone, not without the network', async () => {
  const [product, last] = buyable(2);
  if (!product || !last) throw new Error();
  // The stock changes in the shop alone; the forced load below is what brings the new value to the
  // hub.
  sample.shop.catalog.change(last.id, { stock: 0 });
  const soldOut = await hub.loadProduct(last.id, { forceRefresh: true });
  const stock = Number(product.json.stock_quantity);
  // One below the stock leaves room for exactly one more, so the next call fills the line while
  // the sold-out product beside it is refused.
  expect(hub.setQuantity(product, stock - 1)).toBe(true);
  const check = ['warning', 'تعداد تأییدشده را در سبد خرید بررسی کنید.', 'مشاهده سبد'];
  await addProductsToCart(context, hub, [product, soldOut]);
  await until(isTold);
  expect([told(), quantity(product)]).toEqual([check, stock]);
  // Takes the card away, so that the next wait is not met by a toast that was already there.
  toasts.dismiss(toasts.card?.id ?? 0);

  const unchanged = 'تعداد کالا تغییر نکرد. موجودی و وضعیت حساب را بررسی کنید.';
  // The first product now stands at its full stock, the second has none, and the empty list asks
  // for nothing. In each case `setQuantities` reports no change, and the call ends before any
  // sync.
  for (const refused of [[product], [soldOut], []]) {
    await addProductsToCart(context, hub, refused);
    await until(isTold);
    expect(told()).toEqual(['warning', unchanged, undefined]);
  }
  toasts.dismiss(toasts.card?.id ?? 0);

  // Offline the change is kept and waits, which is 'info' and not a warning, with the cart as the
  // next step.
  scene.phone.host.network.online = false;
  await addProductsToCart(context, hub, buyable(2));
  await until(isTold);
  expect(told()?.[0]).toBe('info');
  expect(told()?.[2]).toBe('مشاهده سبد');
  void stack.push({ view: () => 'product' });
  press();
  // The button both switches to the cart tab and clears the page that was pushed above it.
  expect([stack.canPop, hub.tab]).toEqual([false, StoreTab.cart]);

  hub.selectTab(StoreTab.home);
  await addProductsToCart(context, hub, buyable(2));
  await until(isTold);
  // With the cart itself in view, a button that leads there has no use, and the toast goes.
  hub.selectTab(StoreTab.cart);
  expect(toasts.isShowing).toBe(false);
});

// `kept` is a favourite before the batch starts, so it is not among what the batch changed. `gone`
// is refused. Only `added` is left for the undo to take back.
test('favourites are saved, and an undo takes back what has changed and nothing else', async () => {
  await signIn();
  const [kept, added, gone] = buyable(3);
  if (!kept || !added || !gone) throw new Error();
  await toggleProductFavorite(context, hub, kept);
  await until(isTold);
  expect(told()).toEqual(['success', 'به علاقه‌ها اضافه شد.', 'بازگردانی']);

  // The failed reload lets the hub learn that the product no longer exists; then `setFavorite`
  // turns it down and the batch is told of as partly done.
  sample.shop.catalog.remove(gone.id);
  await expect(hub.loadProduct(gone.id, { forceRefresh: true })).rejects.toThrow();
  expect(await setProductsFavorite(context, hub, [kept, added, gone], true)).toBe(false);
  const partly = 'همه تغییرهای علاقه‌ها تأیید نشد. وضعیت حساب و کالاها را بررسی کنید.';
  expect(told()).toEqual(['warning', partly, 'بازگردانی']);
  press();
  await until(() => told()?.[1] === 'از علاقه‌ها حذف شد.');
  expect([...hub.favoriteIds]).toEqual([kept.id]);
  // An undo runs through the same function and so offers an undo of its own, which makes `added` a
  // favourite again.
  press();
  await until(() => hub.favoriteIds.has(added.id));
});

test('what another shopper began is not told, and can not be undone', async () => {
  await signIn();
  const product = buyable(4).at(-1); // the first ones are favourites of this shopper by now
  if (!product) throw new Error();
  // Both answers are held for 5000 ms, long enough to change shoppers in between; advancing by
  // 10000 ms lets both arrive.
  sample.shop.faults.plan('/app-api/account/favorites', { kind: 'delay', ms: 5000 });
  sample.shop.faults.plan('/app-api/cart*', { kind: 'delay', ms: 5000 });
  const waiting = Promise.all([
    setProductsFavorite(context, hub, [product], true),
    addProductsToCart(context, hub, [product]),
  ]);
  // Waits for the loading toast, which shows that the work has begun under the first shopper's
  // session.
  await until(() => toasts.card?.kind === 'loading');
  await hub.auth.logout();
  await signIn(shoppers[1]);
  await clock.advance(10_000);
  expect((await waiting)[0]).toBe(false);
  expect(toasts.card).toBeUndefined();

  await setProductsFavorite(context, hub, [product], true);
  await until(isTold);
  // The toast with the undo outlives the session here. Its press must neither change anything nor
  // open a sign-in page, which `canPop` would show.
  await hub.auth.logout();
  press();
  await clock.advance(1000);
  expect([toasts.card, stack.canPop]).toEqual([undefined, false]);
});

// Before the sign-in each touch means "on", so touching `first` twice does not switch it off
// again. All three wait for the same login page.
test('a heart leads through one sign-in, however often it is touched', async () => {
  const [, , first, second] = buyable(4);
  if (!first || !second) throw new Error();
  const leave = stack.attach();
  const touches = [first, first, second].map((product) => toggleProductFavorite(context, hub, product));
  await until(() => stack.canPop);
  expect(stack.routes.map(({ name }) => name)).toEqual(['/', '/login/']);
  await signIn();
  stack.pop();
  leave();
  await Promise.all(touches);
  expect([first, second].map(({ id }) => hub.favoriteIds.has(id))).toEqual([true, true]);
  await until(isTold);
  expect(told()?.[1]).toBe('به علاقه‌ها اضافه شد.');
});

test('who is signed in is not asked to do so again by a touch that comes before the start has ended', async () => {
  await signIn();
  const product = buyable(6).at(-1);
  if (!product) throw new Error();
  const { platform } = scene.phone;
  // A second application over the same platform finds the sign-in that the first one stored there.
  // `initialize` is not awaited, so the touch comes in the middle of the start.
  const next = new WholeAppState(new StoreRepository(platform, clock), { platform, clock });
  void next.initialize();
  const favorite = toggleProductFavorite(context, next, product);
  // Waits for either end, so a login page that should not be there fails the next line at once
  // instead of running out the wait.
  await until(() => stack.canPop || next.favoriteIds.has(product.id));
  expect(stack.canPop).toBe(false);
  await favorite;
  next.repository.dispose();

  // The same for the cart, where `restoreIfNeeded` makes the early touch wait for the session.
  const last = new WholeAppState(new StoreRepository(platform, clock), { platform, clock });
  void last.initialize();
  const added = addProductsToCart(context, last, [product]);
  await until(() => told()?.[1] === 'کالا به سبد خرید اضافه شد.');
  await added;
  last.repository.dispose();
});

// Popping the login page is how the shopper declines: the result is false and no toast follows.
test('without the service nobody is sent to sign in; who declines to is left in peace', async () => {
  const products = buyable(1);
  const declined = setProductsFavorite(context, hub, products, true);
  await until(() => stack.canPop);
  stack.pop();
  expect([await declined, toasts.card]).toEqual([false, undefined]);

  // Only this one capability is taken away. The hub is made anew for each test, so the replacement
  // does not reach the others.
  hub.capability = (name) => name !== 'cloud_favorites';
  expect(await setProductsFavorite(context, hub, products, true)).toBe(false);
  await until(isTold);
  expect(told()?.[1]).toBe('ذخیره علاقه‌ها فعلاً در دسترس نیست. اتصال را بررسی کنید.');
  expect(stack.canPop).toBe(false);
});

// Four products fit, so of five the last is refused, and the single card turns from 'success' to
// 'warning'. Its button opens the comparison all the same and takes the card along.
test('compared products are told of in one place; a fifth finds none, and the way to them is shown', async () => {
  const [first, ...more] = hub.products.slice(0, 5);
  if (first) compareProduct(context, hub, first);
  await until(isTold);
  expect(toasts.card?.kind).toBe('success');
  for (const product of more) compareProduct(context, hub, product);
  await until(() => toasts.card?.kind === 'warning');
  press();
  expect([stack.top.name, toasts.card]).toEqual(['/compare/', undefined]);
  stack.pop();
  if (first) compareProduct(context, hub, first);
  void stack.push({ view: () => 'product' });
  expect(toasts.isShowing).toBe(false); // from there its button would do nothing
});
