/*
 * Walks through checkout as account 103: fill the cart, ask for a quote, place the order, then
 * look at what is left behind. The cart is filled directly through the shop's state, while quotes,
 * orders and addresses go over HTTP with one bearer token. The steps depend on each other: a quote
 * request names the cart's revision, and an order names the quote's id.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type JsonObject, objectList, objectMap } from '../../app/base/json.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask } from '../test-client.testing.ts';

let shop: SampleShop;
let headers: Record<string, string>;
beforeEach(async () => {
  shop = await startSampleShop({ products: 350 });
  headers = { authorization: `Bearer ${shop.shop.accounts.signIn(103, 'phone').access_token}` };
});
afterEach(() => shop.close());

/**
 * Gives the JSON alone, so a refusal shows up only through the fields that a test looks at.
 */
const call = async (path: string, body?: JsonObject): Promise<JsonObject> =>
  (await ask(shop, `/app-api${path}`, { headers, ...(body && { body }) })).json;

/**
 * Stock is set first because a line beyond the stock is a conflict, and conflicts are returned,
 * not thrown. The base of 0 requires that the ids are not in the cart yet.
 */
async function putIntoCart(...ids: number[]): Promise<void> {
  const { carts, catalog } = shop.shop;
  for (const id of ids) catalog.change(id, { stock: 5 });
  const changes = ids.map((id) => ({ id, quantity: 1, baseQuantity: 0 }));
  carts.change(carts.ofAccount(103), randomUUID(), changes);
}

/**
 * Reads the cart's revision anew for each quote, so earlier changes are covered. The caller's
 * changes come last and replace the defaults.
 */
const offer = async (changes: JsonObject) =>
  call('/checkout/quote', {
    cart_revision: (await call('/checkout')).cart_revision ?? null,
    billing: {},
    payment_method: 'transfer',
    coupons: [],
    ...changes,
  });

test('discount codes hold until the order is placed, which the next one remembers', async () => {
  await putIntoCart(shop.examples.ordinary);
  const billing = { first_name: 'مینا', phone: '09121112233', email: '' };
  // The known code is accepted in small letters and kept in capitals; the unknown one is dropped
  // without failing the quote.
  const { quote_id, totals } = await offer({ billing, coupons: ['salam10', 'unknown'] });
  expect(await call('/checkout')).toMatchObject({
    coupons: ['SALAM10'],
    totals: { discount: expect.any(String) },
  });
  const placed = await call('/checkout', {
    operation_id: randomUUID(),
    quote_id: quote_id ?? null,
    terms_accepted: true,
  });
  // The payment instructions must name the quoted total, written with Persian digits and
  // separators, so the number is formatted the same way here.
  const sum = new Intl.NumberFormat('fa').format(Number(objectMap(totals).total));
  expect(objectMap(placed.payment).instructions).toContain(`${sum} تومان`);
  // The placed order leaves no coupon behind. The phone is remembered as sent, while the email,
  // sent empty, comes back filled in.
  expect(await call('/checkout')).toMatchObject({
    coupons: [],
    profile: { billing: { phone: '09121112233', email: 'mina@mail.example' } },
  });
});

test('what has left the shop keeps its name in the cart, and keeps the order from being placed', async () => {
  const { ordinary, pinout } = shop.examples;
  await putIntoCart(ordinary, pinout);
  // Read before the removal, so that the cart's line can be compared with the name the product
  // had.
  const name = shop.shop.catalog.product(ordinary)?.name;
  shop.shop.catalog.remove(ordinary);
  const [line] = objectList((await call('/cart')).items);
  expect(line).toMatchObject({ id: ordinary, product: { name, is_in_stock: false, is_purchasable: false } });
  const { items, issues } = await call('/checkout');
  // Both lines stay in the checkout, and the one that was removed from the catalog accounts for
  // the single issue.
  expect([objectList(items).length, objectList(issues).length]).toEqual([2, 1]);
});

test('the first address of a book is the one that orders begin with', async () => {
  const address = { label: 'خانه', country: 'IR', state: 'THR', city: 'تهران', address_1: 'پلاک ۱' };
  // The second call needs the revision that the first one left, and its own operation id makes it
  // a second address instead of a repeat.
  const add = async () =>
    call('/account/addresses', {
      operation_id: randomUUID(),
      base_revision: (await call('/account/addresses')).revision ?? null,
      address: { ...address, postcode: '1457893210' },
    });
  const { id } = objectMap((await add()).address);
  await add();
  // Adding an equal address afterwards moves neither default away from the first.
  expect((await call('/account/addresses')).defaults).toEqual({ billing_id: id, shipping_id: id });
});
