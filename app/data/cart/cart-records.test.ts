/*
 * Checks that a restart at any recorded write finds the cart intact while its products move out of
 * the cart text into copies stored beside it, and that little is written for this. A scene's
 * `onWrite` either snapshots the store or counts the characters written. Each snapshot is then
 * handed to `startFrom`, which starts a second phone on it with no network, so that what it shows
 * can come from storage alone. Delayed work runs only when the fake clock is advanced, which is
 * why waiting is done by polls that advance it.
 */
import { beforeEach, expect, test } from 'vitest';
import { listingRow } from '../../../sample-shop/catalog/product-json.ts';
import { ConnectionError } from '../../base/errors.ts';
import { objectList } from '../../base/json.ts';
import { unpackJson } from '../../base/packed-json.ts';
import { Product } from '../../domain/product.ts';
import { tileJson } from '../../domain/tile-json.ts';
import { CartScene } from './cart-scene.testing.ts';

const cartKey = 'zelvora.cloud-cart';
const offline = () => Promise.reject(new ConnectionError('Offline'));

let phone: CartScene;
// The scene is new for each test, but its shop and clock are shared by the whole module: stock
// raised by `onSale` stays raised in later tests.
beforeEach(() => {
  phone = new CartScene();
});

/** Every line as the shopper reads it. */
function shown({ lines }: CartScene): unknown[] {
  // The result keeps the order of the lines, so comparing two phones also compares their order.
  return [...lines.values()].map(({ product, quantity }) => [
    product.name,
    product.formattedPrice,
    product.cardImage?.thumbnailUrl,
    quantity,
  ]);
}

/** A phone that was killed when its store held these texts, and starts again without a network. */
async function startFrom(texts: ReadonlyMap<string, string>): Promise<CartScene> {
  const next = new CartScene({ account: phone.account });
  next.onRequest = offline;
  // Entries are copied into the new phone's own map, so its writes can't alter the snapshot or the
  // phone it came from.
  for (const [key, text] of texts) next.texts.set(key, text);
  await next.auth.restore();
  await next.cart.initialize();
  return next;
}

test('a cart that holds its products itself is whole at every moment of their move', async () => {
  const { catalog } = phone.shop;
  const items = catalog.list.slice(0, 30).map((product) => ({
    id: product.id,
    quantity: 2,
    product: { ...listingRow(catalog, product), description: 'As a page has read it' },
  }));
  phone.texts.set(cartKey, JSON.stringify({ accounts: { guest: { items, pending: {}, token: 'guest' } } }));
  phone.onRequest = offline;
  const states: Map<string, string>[] = [];
  // Called after the text is in the map, so each snapshot includes the write just made; it must be
  // a copy, as the map goes on changing.
  phone.onWrite = () => states.push(new Map(phone.texts));
  await phone.cart.initialize();
  expect(shown(phone)).toHaveLength(30);
  // Thirty products exceed `mostInText`, so a second, shorter text follows once the copies are
  // stored; its length shows that the move is over.
  await expect.poll(() => phone.texts.get(cartKey)?.length).toBeLessThan(2000);
  expect(states.length).toBeGreaterThan(2);
  for (const state of states) expect(shown(await startFrom(state))).toEqual(shown(phone));
});

/** The products of which the phone keeps a copy. */
async function copied(): Promise<ReadonlySet<unknown>> {
  const keys = ['zelvora.cart-products', 'zelvora.cart-products:news'];
  // A product may be in either text, and counts once if it is in both.
  const texts = await Promise.all(keys.map((key) => unpackJson(phone.texts.get(key) ?? '')));
  return new Set(objectList(texts.flat()).map(({ id }) => id));
}

test('of a long cart only numbers are written for a tap, and no product stays that has left it', async () => {
  const written = async (lines: number) => {
    // Replaces the shared `phone`, so the checks after the last call work on the cart of 60 lines.
    phone = await new CartScene().open();
    const { catalog } = phone.shop;
    const forSale = new Set(phone.onSale.slice(0, lines));
    const products = catalog.list.filter(({ id }) => forSale.has(id));
    for (const product of products) phone.set(product.id, 1, new Product(listingRow(catalog, product)));
    await expect.poll(() => phone.clock.advance(450).then(() => phone.cart.pending)).toBe(false);
    // Until the copies are complete, a tap's write could still carry products and spoil the count.
    await expect.poll(copied).toEqual(forSale);
    const [[id, line] = []] = phone.lines;
    if (!id) throw new Error('The cart is empty');
    let bytes = 0;
    phone.onWrite = (_, text) => (bytes += text.length);
    // The count restarts with each tap, so only the second one is measured.
    for (const quantity of [2, 3]) {
      bytes = 0; // what was left of the lines' arrival belongs to the first tap
      phone.set(id, quantity, line?.product);
      await phone.clock.advance(450);
      expect(phone.atShop[id]).toBe(quantity);
    }
    return bytes;
  };
  const few = await written(2);
  // Allows 6000 characters more for 60 lines than for 2, about a hundred for each further line.
  expect(await written(60)).toBeLessThan(few + 60 * 100);
  const [last, ...others] = phone.lines.keys();
  phone.cart.removeWithUndo(new Set(others), () => true);
  await expect.poll(() => phone.clock.advance(450).then(copied)).toEqual(new Set([last]));
  phone.onRequest = offline;
  expect(shown(await startFrom(phone.texts))).toEqual(shown(phone));
});

test('a great many products at once are each written once, and each is safe at every moment', async () => {
  const { catalog } = phone.shop;
  await phone.open();
  const forSale = new Set(phone.onSale);
  // As their pages have told of them: the shop's answers leave that out, and are no news.
  const wishes = catalog.list
    .filter(({ id }) => forSale.has(id))
    .map((product) => ({
      product: new Product({ ...listingRow(catalog, product), told_by: 'page' }),
      quantity: 2,
    }));
  const products = JSON.stringify(wishes.map(({ product }) => tileJson(product.json))).length;
  const states: Map<string, string>[] = [];
  let bytes = 0;
  phone.onWrite = (_, text) => {
    bytes += text.length;
    states.push(new Map(phone.texts));
  };
  phone.products.remember(wishes.map(({ product }) => product));
  phone.cart.changedTogether(wishes);
  await expect.poll(() => phone.clock.advance(450).then(() => phone.cart.pending)).toBe(false);
  // The sum covers all writes of all keys, so storing the products unpacked even once would exceed
  // it.
  expect(bytes).toBeLessThan(products * 0.7);
  for (const state of states) {
    const next = await startFrom(state);
    // What it is may not be known yet, and comes from the shop.
    const isSafe = (id: number) => next.cart.pendingItem(id) || next.quantities[id] === 2;
    expect([...forSale].filter((id) => !isSafe(id))).toEqual([]);
  }
  // Polled, because product copies may still be on their way when no edit is pending any more.
  await expect.poll(async () => shown(await startFrom(phone.texts))).toEqual(shown(phone));
});
