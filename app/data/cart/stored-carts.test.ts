/*
 * Puts stored texts in former shapes under their keys, starts a cart from them and compares its
 * lines, written as `id×quantity`. The table gives the long text, the lines expected of it and,
 * for some carts, the short text beside it. Each cart is started twice, so that what is read must
 * also outlast a restart.
 */
import { expect, test } from 'vitest';
import { CartScene } from './cart-scene.testing.ts';

/** As former versions have written them: a long text, and beside some a short one with what has changed since. */
const formerCarts: [name: string, lines: string, text: string, changes?: string][] = [
  [
    'with products in its rows',
    '1×2 2×2 3×1',
    '{"accounts":{"guest":{"items":[{"id":1,"quantity":2,"product":{"id":1,"name":"Board 1"}},{"id":2,"quantity":2,"product":{"id":2,"name":"Board 2"}}],"pending":{"3":{"id":3,"quantity":1,"base_quantity":0,"product":{"id":3,"name":"Board 3"}}},"token":"token","revision":7}},"edition":"5ac6f742"}',
  ],
  [
    'with a short text beside it',
    '3×1 1×3 2×4 5×1 6×1 7×1 8×1 9×1 22×1',
    '{"accounts":{"guest":{"items":[{"id":1,"quantity":1},{"id":2,"quantity":1},{"id":3,"quantity":1},{"id":4,"quantity":1},{"id":5,"quantity":1},{"id":6,"quantity":1},{"id":7,"quantity":1},{"id":8,"quantity":1},{"id":9,"quantity":1}],"pending":{"21":{"id":21,"quantity":5,"base_quantity":0,"product":{"id":21,"name":"Board 21"}},"22":{"id":22,"quantity":1,"base_quantity":0,"product":{"id":22,"name":"Board 22"}}},"token":"token","revision":7,"display_order":[3,1]}},"edition":"ae5a0015"}',
    '{"accounts":{"guest":{"items":[{"id":4,"quantity":0},{"id":1,"quantity":3}],"pending":{"21":null,"2":{"id":2,"quantity":4,"base_quantity":1,"product":{"id":2,"name":"Board 2"}}},"token":"token","revision":8}},"edition":"ae5a0015"}',
  ],
  [
    'whose short text belongs to another',
    '1×1 2×1',
    '{"accounts":{"guest":{"items":[{"id":1,"quantity":1},{"id":2,"quantity":1}],"pending":{},"token":"token","revision":7}},"edition":"5837bbbb"}',
    '{"accounts":{"guest":{"items":[],"pending":{"2":{"id":2,"quantity":4,"base_quantity":1,"product":{"id":2,"name":"Board 2"}}},"token":"token","revision":7}},"edition":"5e48a346"}',
  ],
  [
    'with a refused batch beside the one on its way',
    '1×5 2×3 3×1 4×6',
    '{"accounts":{"guest":{"items":[{"id":1,"quantity":1},{"id":2,"quantity":1},{"id":3,"quantity":1},{"id":4,"quantity":1}],"pending":{"2":{"id":2,"quantity":3,"base_quantity":5,"product":{"id":2,"name":"Board 2"}},"3":{"id":3,"quantity":1,"base_quantity":5,"product":{"id":3,"name":"Board 3"}}},"flight":{"operation_id":"on its way","base_revision":7,"items":[{"id":4,"quantity":6,"base_quantity":1}],"local":{"4":{"id":4,"quantity":6,"base_quantity":1,"product":{"id":4,"name":"Board 4"}}}},"refused_flight":{"operation_id":"refused","base_revision":7,"items":[{"id":1,"quantity":5,"base_quantity":1},{"id":2,"quantity":5,"base_quantity":1},{"id":3,"quantity":5,"base_quantity":1}],"local":{"1":{"id":1,"quantity":5,"base_quantity":1,"product":{"id":1,"name":"Board 1"}},"2":{"id":2,"quantity":5,"base_quantity":1,"product":{"id":2,"name":"Board 2"}},"3":{"id":3,"quantity":5,"base_quantity":1,"product":{"id":3,"name":"Board 3"}}}},"token":"token","revision":7,"conflicts":[{"id":1,"requested_quantity":5,"current_quantity":1,"code":"out_of_stock","stock_quantity":2}]}},"edition":"1b4e05d4"}',
  ],
  [
    'with a refused batch alone',
    '1×5 2×5',
    '{"accounts":{"guest":{"items":[{"id":1,"quantity":1},{"id":2,"quantity":1}],"pending":{},"flight":{"operation_id":"refused","base_revision":7,"items":[{"id":1,"quantity":5,"base_quantity":1},{"id":2,"quantity":5,"base_quantity":1}],"local":{"1":{"id":1,"quantity":5,"base_quantity":1,"product":{"id":1,"name":"Board 1"}},"2":{"id":2,"quantity":5,"base_quantity":1,"product":{"id":2,"name":"Board 2"}}}},"token":"token","revision":7,"conflicts":[{"id":1,"requested_quantity":5,"current_quantity":3}]}},"edition":"8112e834"}',
  ],
];

/**
 * Keeps the order of the map, so the comparison covers the order of display too: a stored
 * `display_order` of [3,1] has to give `3×1 1×3` first.
 */
const linesOf = ({ lines }: CartScene) =>
  [...lines].map(([id, { quantity }]) => `${id}×${quantity}`).join(' ');

// The edit carries no product, so no line with a positive product id can be made of it. It must
// still count as pending, or the shopper's wish would be lost.
test('a stored edit of a product that nobody knows waits for the shop, and is no line yet', async () => {
  const phone = new CartScene();
  phone.syncAllowed = false;
  const pending = { 5: { id: 5, quantity: 1, base_quantity: 0 } };
  // Without an "edition" the text is taken as one of today, and its accounts are used as they
  // stand.
  phone.texts.set('zelvora.cloud-cart', JSON.stringify({ accounts: { guest: { items: [], pending } } }));
  await phone.cart.initialize();
  expect([phone.lines.size, phone.cart.pendingItem(5)]).toEqual([0, true]);
});

// In the second case the short text sets row 1 to 3 and row 4 to 0, which drops it; it erases edit
// 21 with `null` and adds edit 2 with quantity 4. Edit 22 and the order come from the long text.
// In the third case the editions differ, so the short text changes nothing.
test.each(formerCarts)(
  'a cart of former versions %s is read, and stored anew',
  async (name, lines, text, changes) => {
    const phone = new CartScene();
    phone.syncAllowed = false;
    phone.texts.set('zelvora.cloud-cart', text);
    if (changes !== undefined) phone.texts.set('zelvora.cloud-cart-changes', changes);
    await phone.cart.initialize();
    expect(linesOf(phone)).toBe(lines);
    // The second start must show the same lines, so storing the cart anew may lose neither a row,
    // an edit nor the order.
    phone.restart();
    await phone.cart.initialize();
    expect(linesOf(phone)).toBe(lines);
    // Picks one case by its name, so a renamed case would skip what follows. There the refused
    // batch turns into edits: product 1 keeps its 5, while for product 2 the later edit's 3 wins
    // over 5, but with the batch's base of 1 instead of its own 5.
    if (!name.includes('beside the one')) return;
    // Its edits wait behind the batch that is repeated, and the shop names the conflicts anew.
    expect(await phone.stored('guest')).toMatchObject({
      flight: { operation_id: 'on its way' },
      pending: { 1: { quantity: 5, base_quantity: 1 }, 2: { quantity: 3, base_quantity: 1 } },
    });
    expect(phone.cart.conflicts).toEqual([]);
  },
);
