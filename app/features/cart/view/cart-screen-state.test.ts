/*
 * Drives the state of the cart's page against a sample shop, without drawing anything: a scene
 * signs shoppers in, changes the cart through its hub and presses the last message, while the
 * "opened" array records each callback that the screen state makes. Every test gets a new shop,
 * scene and screen, with the cart tab chosen. Exits of rows are carried on by advancing the fake
 * clock by hand; answers of the shop and messages are awaited with scene.until().
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type SampleShop, startSampleShop } from '../../../../sample-shop/server.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { ValueNotifier } from '../../../base/change-notifier.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { checkoutJournalKey } from '../../checkout/checkout-journal.ts';
import { ShopperScene, shoppers } from '../../product-actions/view/shopper-scene.testing.ts';
import { CartScreenState } from './cart-screen-state.ts';

/**
 * Messages are compared as whole strings, so these two must match the texts in CartScreenState
 * letter for letter; a change of wording there has to be made here too.
 */
const refusedRemoval = 'حذف انجام نشد. وضعیت سبد را بررسی کنید.';
const refusedUndo = 'بازگردانی انجام نشد. وضعیت سبد یا موجودی کالا را بررسی کنید.';
/**
 * The shop, the scene and the screen are handed this same clock, so that a test moves time for all
 * of them together.
 */
const clock = new FakeClock();
let sample: SampleShop;
let scene: ShopperScene;
let screen: CartScreenState;
let opened: string[];
let dialogRequest: ValueNotifier<string | undefined>;

beforeEach(async () => {
  sample = await startSampleShop({ products: 60, clock });
  scene = await ShopperScene.open(sample, clock);
  scene.hub.selectTab(StoreTab.cart);
  opened = [];
  dialogRequest = new ValueNotifier<string | undefined>(undefined);
  screen = new CartScreenState({
    hub: scene.hub,
    context: scene.context,
    clock,
    dialogRequest,
    onOpenProduct: ({ id }) => opened.push(`product ${id}`),
    onCheckout: () => opened.push('checkout'),
    openStatus: () => opened.push('status'),
    onReturned: (_list, ids) => opened.push(...[...ids].map((id) => `line ${id}`)),
  });
  // Both have to run before a test begins: attach() makes the screen hear dialogRequest, and
  // show() makes it follow the hub, without which rows and ticks would stay as they were at
  // construction.
  screen.attach();
  screen.show();
});
afterEach(async () => {
  await scene.close();
  await sample.close();
});

/** Puts products in the cart and gives their ids. */
function fill(count: number): number[] {
  const products = scene.buyable(count);
  for (const product of products) scene.hub.setQuantity(product, 1);
  return products.map(({ id }) => id);
}
const shown = () =>
  screen.rows.shown.map(({ line, exit }) => (exit ? `(${line.product.id})` : `${line.product.id}`));
/**
 * Goes through the row on the screen rather than the hub, so that the checks of removeRow() take
 * part. An id that is undefined or has no row does nothing.
 */
function remove(id: number | undefined): void {
  const row = screen.rows.shown.find(({ line }) => line.product.id === id);
  if (row) screen.removeRow(row);
}
const text = () => scene.told?.[1];

test('a change that gets lost on the way keeps the shopper from the checkout until she presses again', async () => {
  await scene.signIn();
  fill(1);
  sample.shop.faults.plan('PATCH /app-api/cart', { kind: 'drop-answer' });
  await screen.checkout();
  await scene.until(() => text() === 'تغییرات سبد پس از اتصال هماهنگ می‌شوند.');
  expect(opened).toEqual([]);
  // The first call ended with the message and is not continued later; this one synchronises anew
  // and then finds the cart ready.
  await screen.checkout();
  expect(opened).toEqual(['checkout']);
});

test('the shopper settles what the shop has refused, and the cart reaches the shop again', async () => {
  const { hub, phone } = scene;
  const [scarce, other] = scene.buyable(2);
  if (!scarce || !other) throw new Error();
  // The order matters: offline, the line enters the cart of the device before the stock falls to
  // 0, so the shop can refuse it only once the connection is back.
  phone.host.network.online = false;
  hub.setQuantity(scarce, 1);
  sample.shop.catalog.change(scarce.id, { stock: 0 });
  phone.host.network.online = true;
  await scene.until(() => hub.cartConflicts.length > 0);

  remove(scarce.id);
  await scene.until(() => text() === refusedRemoval);
  expect(shown()).toEqual([`${scarce.id}`]);
  // The first call sets its flag before it waits, so the second returns at once. Only "false"
  // counts, which takes the account's quantities, and the scarce line goes.
  await Promise.all([screen.resolve(false), screen.resolve(true)]);
  await clock.advance(320);
  expect([hub.cartConflicts, shown()]).toEqual([[], []]);
  hub.setQuantity(other, 2);
  await scene.until(() => !hub.cartSyncPending);
  expect([scene.quantity(other), hub.cartSyncMessage]).toEqual([2, undefined]);
});

test('a removed row leaves among the others, and an undo brings it back at once', async () => {
  const [first, second, third] = fill(3);
  remove(second);
  expect(shown()).toEqual([`${first}`, `(${second})`, `${third}`]);
  await scene.until(() => text() === 'کالا از سبد این دستگاه حذف شد.');
  await clock.advance(320);
  // The undo runs within the press itself, so the row is expected back without any waiting, and
  // onReturned has already named the line.
  scene.press();
  expect(shown()).toEqual([`${first}`, `${second}`, `${third}`]);
  expect(opened).toEqual([`line ${second}`]);

  // The toggle adds the third line, as it was not ticked yet. After the removal nobody clears the
  // ticks by hand: the screen follows the hub and drops ids that the cart no longer has, hence the
  // size 0.
  screen.select(first ?? 0);
  screen.toggle(third ?? 0);
  screen.removeSelected();
  expect([shown(), screen.selected.size]).toEqual([[`(${first})`, `${second}`, `(${third})`], 0]);
  await clock.advance(320);
  expect(shown()).toEqual([`${second}`]);
  expect(text()).toBe('کالاهای انتخاب‌شده از سبد این دستگاه حذف شدند.');

  // With reduced motion the rows are never told to leave, so the line is gone without the clock
  // being advanced.
  await scene.hub.settings.setPreference('accessibility.reduced_motion', true);
  remove(second);
  expect(shown()).toEqual([]);
});

test('each removal has a message and an undo of its own, which brings back all of it or nothing', async () => {
  const [first = 0, second = 0, third = 0] = fill(3);
  remove(first);
  await scene.until(() => text() === 'کالا از سبد این دستگاه حذف شد.');
  scene.press();
  expect([...scene.hub.cartLines.keys()]).toEqual([first, second, third]);

  for (const id of [first, second]) screen.select(id);
  screen.removeSelected();
  await scene.until(() => text() === 'کالاهای انتخاب‌شده از سبد این دستگاه حذف شدند.');
  // The refresh tells the hub that one of the two removed products has run out. The undo then
  // fails as a whole, and the first product stays out as well, though nothing is wrong with it.
  sample.shop.catalog.change(second, { stock: 0 });
  await scene.hub.loadProduct(second, { forceRefresh: true });
  scene.press();
  await scene.until(() => text() === refusedUndo);
  expect([...scene.hub.cartLines.keys()]).toEqual([third]);
});

test('each undo is offered in all tabs, until something lies over the cart', async () => {
  const [first, second] = fill(2);
  remove(first);
  remove(second);
  await scene.until(() => scene.isTold);
  scene.hub.selectTab(StoreTab.home);
  expect(scene.told?.[2]).toBe('بازگردانی');
  // The offer lasts while the page's context is current. Another tab leaves that as it is; a page
  // pushed on the stack ends it.
  void scene.stack.push({ view: () => 'product' });
  expect(scene.toasts.isShowing).toBe(false);
});

test('a row removes only what it shows', () => {
  const [product] = scene.buyable(1);
  if (!product) throw new Error();
  scene.hub.setQuantity(product, 1);
  // This row is kept from when the quantity was 1. removeRow() compares that with the 2 now in the
  // cart, removes nothing, and just closes the open row without a message.
  const [row] = screen.rows.shown;
  scene.hub.setQuantity(product, 2);
  screen.openRow.value = product.id;
  if (row) screen.removeRow(row);
  expect([scene.quantity(product), screen.openRow.value, scene.toasts.card]).toEqual([
    2,
    undefined,
    undefined,
  ]);
});

test("another shopper's cart begins without the ticks, exits and undos of the one before", async () => {
  await scene.signIn();
  await scene.hub.syncCart();
  const [first, second] = fill(2);
  screen.select(first ?? 0);
  remove(second);
  await scene.until(() => scene.isTold);
  await scene.hub.auth.logout();
  await scene.signIn(shoppers[1]);
  expect([screen.selected.size, shown()]).toEqual([0, []]);
  // The message of the first shopper can still be pressed, but its undo remembers the owner number
  // from the time of the removal. That number has risen since, so the undo is refused before the
  // hub is asked.
  scene.press();
  await scene.until(() => text() === refusedUndo);
  expect(shown()).toEqual([]);
});

test('the way to the order leads through the sign-in, and waits until the shop knows the cart', async () => {
  const { hub, stack } = scene;
  const [first] = fill(1);
  const leave = stack.attach();
  // Not awaited, because checkout() ends only after the login page has closed. Until then
  // checkingOut is true, and that alone makes the removal below fail.
  const declined = screen.checkout();
  await scene.until(() => stack.canPop);
  expect([screen.checkingOut, stack.top.name]).toEqual([true, '/login/']);
  remove(first);
  await scene.until(() => text() === refusedRemoval);
  expect(shown()).toEqual([`${first}`]);
  stack.pop();
  leave();
  await declined;
  expect([screen.checkingOut, opened]).toEqual([false, []]);

  const accepted = screen.checkout();
  await scene.signIn();
  // The checkout waits for the page to close, not for the sign-in, so the page is popped here;
  // only then does it see the account and synchronise.
  stack.pop();
  await accepted;
  expect([hub.cartSyncPending, opened]).toEqual([false, ['checkout']]);

  scene.phone.host.network.online = false;
  fill(2);
  await screen.checkout();
  await scene.until(() => text() === 'تغییرات سبد پس از اتصال هماهنگ می‌شوند.');
  expect(opened).toEqual(['checkout']);
});

test('a piece more, added while the shop was being told of the one before, keeps nobody from the checkout', async () => {
  const { hub, phone } = scene;
  await scene.signIn();
  await hub.syncCart();
  const [product] = scene.buyable(1);
  if (!product) throw new Error();
  const before = scene.quantity(product) ?? 0;
  const { http } = phone.platform;
  const send = http.send.bind(http);
  http.send = (request) => {
    const isCart = request.method === 'PATCH' && request.url.endsWith('/cart');
    // Raises the quantity at the moment the request leaves: from 0, the cart holds 2 while the
    // change to 1 is being sent. The comparison with before + 1 fails from then on, so this
    // happens only once.
    if (isCart && scene.quantity(product) === before + 1) hub.setQuantity(product, before + 2);
    return send(request);
  };
  hub.setQuantity(product, before + 1);
  await screen.checkout();
  expect([opened, scene.quantity(product), text()]).toEqual([['checkout'], before + 2, undefined]);
});

test('whoever has gone elsewhere before the shop has answered is not taken to the checkout', async () => {
  await scene.signIn();
  await scene.hub.syncCart();
  fill(1);
  const isLeft = screen.checkout();
  // The checkout is still at its first wait here. It looks at the tab after each wait and ends
  // quietly when that is no longer the cart.
  scene.hub.selectTab(StoreTab.home);
  await isLeft;
  expect([opened, screen.checkingOut]).toEqual([[], false]);
  scene.hub.selectTab(StoreTab.cart);
  await screen.checkout();
  expect(opened).toEqual(['checkout']);
});

test('where nobody can sign in, the shopper reads why there is no way on', async () => {
  fill(1);
  const { hub } = scene;
  hub.capability = () => false;
  await screen.checkout();
  await scene.until(() => text() === 'برای ادامه خرید، ورود به حساب لازم است.');
  expect(opened).toEqual([]);
});

test('an order on its way is found in the journal of the account, and with nobody else', async () => {
  const { hub, phone } = scene;
  await scene.signIn();
  const journal = '{"billing":{},"operation":{"operation_id":"one"}}';
  const key = checkoutJournalKey(hub.auth.accountId);
  // The looks run one after another, and the readable journal comes last: a look that fails leaves
  // hasOrder as it was, so an earlier "true" could hide a failure.
  const look = async (text: string) => {
    await phone.platform.secureStore.write(key, text);
    await screen.lookForOrder();
    return screen.hasOrder;
  };
  expect([await look('{}'), await look('not JSON'), await look(journal)]).toEqual([false, false, true]);
  await hub.auth.logout();
  expect(screen.hasOrder).toBe(false);
});

test('the wish to see how the cart stands is heard once, and only in the cart', async () => {
  const wish = async (tab: StoreTab) => {
    scene.hub.selectTab(tab);
    dialogRequest.value = 'cart-status';
    // This callback is queued after the screen's own, which was queued when the value was set, so
    // the status has been opened, or passed over, by the time it resolves. The splice empties the
    // record for the next wish.
    await new Promise<void>((resolve) => afterFrame(resolve));
    return opened.splice(0);
  };
  expect([await wish(StoreTab.home), await wish(StoreTab.cart), dialogRequest.value]).toEqual([
    [],
    ['status'],
    undefined,
  ]);
  dialogRequest.value = 'filters';
  expect(dialogRequest.value).toBe('filters');
});
