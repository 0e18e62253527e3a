import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { JsonObject } from '../../app/base/json.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask, type Reply } from '../test-client.testing.ts';

let shop: SampleShop;
let bearer: Record<string, string>;
beforeAll(async () => {
  shop = await startSampleShop({ products: 350 });
  bearer = { authorization: `Bearer ${shop.shop.accounts.signIn(101, 'phone').access_token}` };
});
afterAll(() => shop.close());

const path = '/app-api/cart';

function change(headers: Record<string, string>, id: number, quantity: number, base: number): Promise<Reply> {
  const items = [{ id, quantity, base_quantity: base }];
  const body = { operation_id: randomUUID(), base_revision: null, items };
  return ask(shop, path, { method: 'PATCH', headers, body });
}

test("an account's cart opens for its shopper only", async () => {
  const { json } = await ask(shop, path, { headers: bearer });
  const asGuest = await ask(shop, path, { headers: { 'x-zelvora-cart': String(json.cart_token) } });
  expect(asGuest.json.cart_token).not.toBe(json.cart_token);
  expect((await ask(shop, path, { headers: { authorization: 'Bearer old' } })).status).toBe(401);
  const claim = { headers: { 'x-zelvora-cart': 'x' }, body: { operation_id: randomUUID() } };
  expect((await ask(shop, `${path}/claim`, claim)).status).toBe(401);
});

test('a batch that can not be done names the lines that stand against it', async () => {
  const { ordinary, soldOut, variable } = shop.examples;
  shop.shop.catalog.change(ordinary, { stock: 5 });
  const model = [...shop.shop.catalog.models.values()].find(({ model }) => model.stock > 2)?.model.id ?? 0;
  expect((await change(bearer, model, 2, 0)).json.items).toMatchObject([{ id: model, quantity: 2 }]);
  const cases: [id: number, quantity: number, base: number, code: string][] = [
    [model, 1, 0, 'quantity_changed'],
    [ordinary, 6, 0, 'out_of_stock'],
    [soldOut, 1, 0, 'out_of_stock'],
    [variable, 1, 0, 'out_of_stock'],
    [7, 1, 0, 'out_of_stock'],
  ];
  for (const [id, quantity, base, code] of cases) {
    const { status, json } = await change(bearer, id, quantity, base);
    expect([status, (json.conflicts as JsonObject[])[0]]).toMatchObject([
      409,
      { id, requested_quantity: quantity, current_quantity: id === model ? 2 : 0, base_quantity: base, code },
    ]);
    expect(json.cart).toMatchObject({ items: [{ id: model }] });
  }
  // What can no longer be had can still be taken out.
  shop.shop.catalog.change(model, { stock: 0 });
  expect((await change(bearer, model, 1, 2)).json.items).toMatchObject([{ quantity: 1 }]);
  expect((await change(bearer, model, 0, 1)).json.items).toEqual([]);
  expect((await change(bearer, model, -1, 0)).status).toBe(400);
});

test('whoever names the version that she knows hears only what has changed since', async () => {
  const { catalog } = shop.shop;
  const ids = catalog.list
    .filter(({ models, price, stock }) => models.length === 0 && price && stock > 1)
    .map(({ id }) => id);
  const [first = 0, second = 0, third = 0] = ids;
  let { json: known } = await ask(shop, path, { headers: bearer });
  const hear = async (id: number, quantity: number, base: number) => {
    const headers = { ...bearer, 'x-zelvora-cart-version': String(known.version) };
    const { json } = await change(headers, id, quantity, base);
    const { changes_since: since, items } = json;
    const isWhole = since !== known.version;
    known = json;
    return [isWhole, (items as JsonObject[]).map((row) => [row.id, row.quantity])];
  };
  expect(await hear(first, 1, 0)).toEqual([false, [[first, 1]]]);
  expect(await hear(second, 1, 0)).toEqual([false, [[second, 1]]]);
  catalog.change(second, { price: 4321 });
  expect(await hear(third, 1, 0)).toEqual([
    false,
    [
      [second, 1],
      [third, 1],
    ],
  ]);
  expect(await hear(first, 0, 1)).toEqual([false, [[first, 0]]]);
  expect(await hear(first, 1, 0)).toEqual([false, [[first, 1]]]);
  const { version } = known;
  await hear(second, 0, 1);
  await hear(second, 2, 0); // now the last line
  known = { version: version ?? null };
  expect(await hear(third, 2, 1)).toMatchObject([
    true,
    [
      [third, 2],
      [first, 1],
      [second, 2],
    ],
  ]);
});
