/*
 * Checks the shopper's cart, favourites and comparison through the hub's public state, with a
 * scripted shop and phone behind it. Each test starts as a guest with an empty cart; those on
 * favourites sign in first where an account is needed. Products are put into the shop and handed
 * to the state in the same form, and later changes reach the cart's lines through the product
 * memory.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { JsonValue } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { HubScene } from '../hub-scene.testing.ts';
import { StoreTab } from '../store-tab.ts';

let scene: HubScene;
let cues: string[];
beforeEach(async () => {
  scene = new HubScene();
  scene.capabilities.cloud_favorites = true;
  scene.shop.on('/app-api/account/favorites', { body: { items: [], revision: 1 } });
  await scene.start();
  cues = [];
  // Feedback is caught where it reaches the phone, so the tests see the cues that are really sent,
  // in their order.
  scene.phone.host.channels.answer('zelvora/platform', {
    interactionFeedback: (argument) => {
      cues.push(String((argument as { kind: string }).kind));
      return true;
    },
  });
});
afterEach(() => scene.dispose());

function product(id: number, more: Record<string, JsonValue> = {}): Product {
  scene.put(id, more);
  return new Product({ ...scene.products.get(id) });
}
/**
 * A product without a line counts as 0, as it does in the cart's own rules.
 */
const quantityOf = (id: number) => scene.state.cartLines.get(id)?.quantity ?? 0;

describe('a quantity', () => {
  // The wish is first raised to 0, then cut to the stock, which itself is at most 999: 5 with a
  // stock of 3 gives 3, and 1500 with a stock of "5000" gives 999.
  test.each<[string, JsonValue, wanted: number, quantity: number]>([
    ['stops at the stock', 3, 5, 3],
    ['stops at 999 when the stock is not known', null, 1500, 999],
    ['stops at 999 when there is more', '5000', 1500, 999],
    ['can not begin without stock', 0, 1, 0],
    ['never falls below nothing', 3, -2, 0],
  ])('%s', async (_, stock, wanted, quantity) => {
    const changed = scene.state.setQuantity(product(9, { stock_quantity: stock }), wanted);
    // The cart starts empty, so a wish that ends at 0 changes nothing and is answered with false.
    expect([changed, quantityOf(9)]).toEqual([quantity > 0, quantity]);
  });

  test('that is the same changes nothing; each change has its own cue', async () => {
    const board = product(9);
    let notices = 0;
    // The second 2 and the second 0 equal what is there and are dropped before any cue; the other
    // four go up, down, up and down.
    for (const quantity of [2, 2, 1, 3, 0, 0]) {
      scene.state.addListener(() => notices++);
      scene.state.setQuantity(board, quantity);
    }
    await scene.settle();
    expect(cues).toEqual(['add', 'remove', 'add', 'remove']);
    expect(notices).toBeGreaterThan(0);
  });

  test('of something that is no longer sold can only go down to nothing', () => {
    scene.state.setQuantity(product(9), 3);
    const sold = product(9, { is_purchasable: false });
    scene.hub.memory.remember([sold]);
    // Even 2, which is less than the 3 in the cart, is refused: once a product is not for sale, 0
    // is the only target let through.
    expect([scene.state.setQuantity(sold, 4), scene.state.setQuantity(sold, 2)]).toEqual([false, false]);
    expect([scene.state.setQuantity(sold, 0), quantityOf(9)]).toEqual([true, 0]);
  });
});

test('removed lines come back together', () => {
  scene.state.setQuantity(product(8), 1);
  scene.state.setQuantity(product(9), 2);
  const undo = scene.state.removeCartItems(new Set([8, 9]));
  expect(scene.state.cartCount).toBe(0);
  // The entries are evaluated from left to right, so the count is read after the first undo; the
  // second undo finds nothing left to bring back.
  expect([undo?.(), scene.state.cartCount, undo?.()]).toEqual([true, 3, false]);
  expect(scene.state.removeCartItems(new Set([5]))).toBeUndefined();
});

test('a sum is told for what can be bought, in one currency', () => {
  const { state } = scene;
  const total = () => [state.cartTotal, state.cartTotalCurrency];
  expect(total()).toEqual(['۰ تومان', 'IRT']);
  state.setQuantity(product(8), 2);
  state.setQuantity(product(9), 1);
  expect(total()).toEqual(['۳٬۰۰۰ تومان', 'IRT']);
  // One line is now in IRR and the other in IRT; they can't be added up, so the sum is put off and
  // the currency is empty.
  scene.hub.memory.remember([product(9, { prices: { price: '5', currency_code: 'IRR' } })]);
  expect(total()).toEqual(['در مرحله بعد محاسبه می‌شود', '']);
  // Lines out of stock are left out of the sum. With none remaining the text says so, unlike an
  // empty cart, which shows zero.
  scene.hub.memory.remember([product(8, { is_in_stock: false }), product(9, { is_in_stock: false })]);
  expect(total()).toEqual(['کالای قابل خرید موجود نیست', '']);
});

describe('favourites', () => {
  test('belong to an account', async () => {
    const board = product(9);
    expect(scene.state.setFavorite(board, true)).toBe(false);
    await scene.signIn();
    expect(scene.state.setFavorite(board, true)).toBe(true);
    await scene.settle();
    // A single cue: the guest's refused attempt gave none.
    expect([[...scene.state.favoriteIds], cues]).toEqual([[9], ['favorite']]);
    scene.state.removeFavorites([9]);
    expect(scene.state.favoriteIds.size).toBe(0);
  });

  test('are shown in the next run without the shop', async () => {
    await scene.signIn();
    // The favourites are never opened here, so the copy comes from the product passed along with
    // the wish.
    scene.state.setFavorite(product(9, { name: 'Rare board' }), true);
    await scene.settle();
    scene.shop.online = false;
    scene.restart();
    await scene.start();
    expect(scene.state.savedProducts.map(({ name }) => name)).toEqual(['Rare board']);
  });

  test('of another device are loaded once somebody looks at them, but for those that fail', async () => {
    for (const id of [9, 10, 11, 12, 13]) scene.put(id);
    // The account still lists 11, but the shop can't deliver it; its failure must not hold up the
    // others.
    scene.products.delete(11);
    scene.shop.on('/app-api/account/favorites', { body: { items: [9, 10, 11, 12, 13], revision: 1 } });
    await scene.signIn();
    expect(scene.shop.takePaths().filter((path) => /products\/\d+$/.test(path))).toEqual([]);
    scene.state.selectTab(StoreTab.favorites);
    // Read before anything is awaited: the list must count as arriving from the moment the tab is
    // chosen, or it would look empty.
    expect(scene.state.favoritesArriving).toBe(true);
    await scene.settle();
    expect(scene.state.savedProducts.map(({ id }) => id)).toEqual([9, 10, 12, 13]);
    expect(scene.state.favoritesArriving).toBe(false);
  });
});

test('four products can be compared, in the order in which they were chosen, also in the next run', async () => {
  const { state } = scene;
  // 7, 3, 9 and 5 fill the four places, so 8 is refused; 3 is already among them and gives true
  // even though there is no room.
  const added = [7, 3, 9, 5, 8, 3].map((id) => state.addToComparison(product(id)));
  expect(added).toEqual([true, true, true, true, false, true]);
  state.removeFromComparison(9);
  expect([state.comparisonIds, state.isComparing(9)]).toEqual([[7, 3, 5], false]);
  // Lets the stored list reach the preferences, from which the next run reads it as soon as it is
  // built.
  await scene.settle();
  expect(scene.restart().comparisonIds).toEqual([7, 3, 5]);
});
