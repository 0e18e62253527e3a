/*
 * Checks who may open a cart and when a change is refused. Each test starts a new shop and signs
 * account 101 in, so its cart is empty at first. Changes go over HTTP, while stock is set directly
 * in the catalog.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask, type Reply } from '../test-client.testing.ts';

let shop: SampleShop;
let bearer: Record<string, string>;
beforeEach(async () => {
  shop = await startSampleShop({ products: 350 });
  bearer = { authorization: `Bearer ${shop.shop.accounts.signIn(101, 'phone').access_token}` };
});
afterEach(() => shop.close());

const path = '/app-api/cart';

/**
 * Sends a batch of one line. The base is the quantity the caller believes the cart holds, and the
 * new operation id makes each call a change of its own, not a repeat.
 */
function change(headers: Record<string, string>, id: number, quantity: number, base: number): Promise<Reply> {
  const items = [{ id, quantity, base_quantity: base }];
  const body = { operation_id: randomUUID(), base_revision: null, items };
  return ask(shop, path, { method: 'PATCH', headers, body });
}

test("an account's cart opens for its shopper only", async () => {
  const { json } = await ask(shop, path, { headers: bearer });
  // The token of an account's cart, sent without a bearer token, has to lead to a different cart.
  const asGuest = await ask(shop, path, { headers: { 'x-zelvora-cart': String(json.cart_token) } });
  expect(asGuest.json.cart_token).not.toBe(json.cart_token);
  expect((await ask(shop, path, { headers: { authorization: 'Bearer old' } })).status).toBe(401);
  // The operation id is well formed, so the 401 comes from the missing account.
  const claim = { headers: { 'x-zelvora-cart': 'x' }, body: { operation_id: randomUUID() } };
  expect((await ask(shop, `${path}/claim`, claim)).status).toBe(401);
});

test('a batch that can not be done names the lines that stand against it', async () => {
  const { ordinary, soldOut, variable } = shop.examples;
  shop.shop.catalog.change(ordinary, { stock: 5 });
  const model = [...shop.shop.catalog.models.values()].find(({ model }) => model.stock > 2)?.model.id ?? 0;
  expect((await change(bearer, model, 2, 0)).json.items).toMatchObject([{ id: model, quantity: 2 }]);
  // The last number is what the cart holds. The model has 2 from the step above, so a base of 0 is
  // out of date; 6 pieces exceed the stock of 5; the other three can not be added at all.
  const cases: [id: number, quantity: number, current: number][] = [
    [model, 1, 2],
    [ordinary, 6, 0],
    [soldOut, 1, 0],
    [variable, 1, 0],
    [7, 1, 0],
  ];
  for (const [id, quantity, current] of cases) {
    const { status, json } = await change(bearer, id, quantity, 0);
    const conflict = { id, requested_quantity: quantity, current_quantity: current, base_quantity: 0 };
    expect([status, json.conflicts]).toEqual([409, [conflict]]);
    // A refused batch changes nothing: the model's line is still the only one.
    expect(json.cart).toMatchObject({ items: [{ id: model }] });
  }
  // What can no longer be had can still be taken out.
  shop.shop.catalog.change(model, { stock: 0 });
  expect((await change(bearer, model, 1, 2)).json.items).toMatchObject([{ quantity: 1 }]);
  // Quantity 0 removes the line instead of keeping an empty one.
  expect((await change(bearer, model, 0, 1)).json.items).toEqual([]);
  // A negative quantity is a malformed request, hence 400 and not the 409 of a conflict.
  expect((await change(bearer, model, -1, 0)).status).toBe(400);
});
