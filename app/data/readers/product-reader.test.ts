/*
 * Tests how a single product and the models of a variable product are read, with a ProductReader
 * on top of a scripted shop. Helpers build model pages that fit together, and each case then
 * changes one part of them. The outcome is mostly told as a status: "taken" for success, else the
 * status code of the error. The phone's own catalog is a variable that a test sets when it wants a
 * local answer.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { Generation } from '../../base/generation.ts';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { BoundedHttp } from '../bounded-http.ts';
import { CatalogQueryTransport } from '../query-transport/catalog-query-transport.ts';
import { type ScriptedRequest, ScriptedShop, sampleProduct } from '../scripted-shop.testing.ts';
import { shopOrigin } from '../shop-address.ts';
import { StoreApiRoutes } from '../store-api-routes.ts';
import { ProductReader } from './product-reader.ts';
import { StoreReader } from './store-reader.ts';

const route = '/app-api/products/5/models';
/**
 * The variation count stays at 2 even where the pages bring 49 models: the total that the pages
 * state is what counts.
 */
const parent = new Product(sampleProduct(5, { type: 'variable', variation_count: 2 }));
const offline = { items: [], catalog_replica_cached: true };

let shop: ScriptedShop;
let local: JsonObject | undefined;
let reader: ProductReader;
beforeEach(() => {
  shop = new ScriptedShop();
  local = undefined;
  const none = () => Promise.reject(new Error('none'));
  // Both ways into this transport fail, so the requests in these tests arrive at the scripted shop
  // over HTTP.
  const transport = new CatalogQueryTransport(none, shopOrigin, { connect: none });
  const store = new StoreReader(new BoundedHttp(shop), transport, new Generation());
  // `local` is read when the reader asks and not now, so a test can set it halfway.
  reader = new ProductReader(store, new StoreApiRoutes(), async () => local);
});

const model = (id: number, more: Record<string, JsonValue> = {}) =>
  sampleProduct(id, { type: 'variation', parent_id: 5, ...more });
const models = (from: number, count: number) => Array.from({ length: count }, (_, at) => model(from + at));

/**
 * Builds the page that was asked for. With a total of 49, page 3 starts at id 100 + 48 = 148,
 * holds one model and names 3 pages. `change` is spread last and replaces whole parts of the body.
 */
function page({ query }: ScriptedRequest, total: number, change: JsonObject = {}) {
  const number = Number(query.page);
  const items = models(100 + 24 * (number - 1), Math.min(24, total - 24 * (number - 1)));
  const pagination = { page: number, per_page: 24, total, total_pages: Math.ceil(total / 24) };
  return { body: { revision: 'r1', parent_id: 5, pagination, items, ...change } };
}

/**
 * An error without a status code gives undefined, which no expected value here matches.
 */
const status = (promise: Promise<unknown>) =>
  promise.then(
    () => 'taken',
    (error: { statusCode?: number }) => error.statusCode,
  );

test('a product comes from the route that has it, and must be the one asked for', async () => {
  const twin = '/wp-json/wc/store/v1/products/5';
  shop.on('/app-api/products/5', { body: { item: sampleProduct(5) } });
  expect((await reader.product(5)).name).toBe('Board 5');
  // An item that is no object and a product with another id both end as 404, as if the shop did
  // not have the product.
  shop.on('/app-api/products/5', { body: { item: 5 } });
  expect(await status(reader.product(5))).toBe(404);
  shop.on('/app-api/products/5', { body: sampleProduct(6) });
  expect(await status(reader.product(5))).toBe(404);
  // The twin has no answer yet, so the 503 of the first route stands. Once the twin is scripted,
  // the same 503 leads to the product.
  shop.on('/app-api/products/5', 503);
  expect(await status(reader.product(5))).toBe(503);
  shop.on(twin, { body: sampleProduct(5) });
  expect(await status(reader.product(5))).toBe('taken');
});

describe('models by the page', () => {
  test('come in full pages of one revision', async () => {
    shop.on(route, (request) => page(request, 49));
    const document = await reader.productModels(parent, true);
    expect(document).toMatchObject({
      parent_id: 5,
      revision: 'r1',
      total: 49,
      complete: true,
      cached: false,
    });
    expect(document.items).toHaveLength(49);
    // The first request leaves the revision open; the next two ask for the one that page 1
    // brought, so that the pages can't come from different states.
    expect(shop.requests.map(({ query }) => [query.page, query.revision])).toEqual([
      ['1', undefined],
      ['2', 'r1'],
      ['3', 'r1'],
    ]);
  });

  // The unchanged page holds models 100 and 101 on page 1 of 1. The oversized case has as many
  // letters in one field as the limit has bytes, and the rest of the models carries it over.
  test.each<[string, JsonObject, expected: unknown]>([
    ['nothing wrong', {}, 'taken'],
    [
      'no models, no page',
      { items: [], pagination: { page: 1, per_page: 24, total: 0, total_pages: 0 } },
      'taken',
    ],
    [
      'no models, one page',
      { items: [], pagination: { page: 1, per_page: 24, total: 0, total_pages: 1 } },
      'taken',
    ],
    [
      'no models, two pages',
      { items: [], pagination: { page: 1, per_page: 24, total: 0, total_pages: 2 } },
      502,
    ],
    ['no total', { items: [], pagination: { page: 1, per_page: 24, total_pages: 0 } }, 502],
    ['another page size', { pagination: { page: 1, per_page: 25, total: 2, total_pages: 1 } }, 502],
    ['another page', { pagination: { page: 2, per_page: 24, total: 2, total_pages: 1 } }, 502],
    ['a row too few', { items: [model(100)] }, 502],
    ['the same model twice', { items: [model(100), model(100)] }, 502],
    ['a model of another product', { items: [model(100), model(101, { parent_id: 6 })] }, 502],
    ['a product among the models', { items: [model(100), sampleProduct(101, { parent_id: 5 })] }, 502],
    ['a model without a name', { items: [model(100), model(101, { name: '-' })] }, 502],
    ['a row that is no object', { items: [model(100), 101] }, 502],
    ['another parent', { parent_id: 6 }, 502],
    ['an unreadable revision', { revision: 'a b' }, 502],
    ['models beyond all measure', { items: [model(100), model(101, { x: 'x'.repeat(1_572_864) })] }, 413],
  ])('with %s', async (_, change, expected) => {
    shop.on(route, (request) => page(request, 2, change));
    expect(await status(reader.productModels(parent, true))).toBe(expected);
  });

  test('are read once more when the catalog moved on, then come from the phone', async () => {
    let revision = 1;
    // Each request raises the revision until `until` is reached. Up to 3, the first attempt sees
    // r1 and then r2, which don't match; the second sees r3 twice and succeeds. That makes 4
    // requests for two readings of 2 pages.
    const moving = (until: number) => (request: ScriptedRequest) =>
      page(request, 30, { revision: `r${Math.min(until, revision++)}` });
    shop.on(route, moving(3));
    expect(await reader.productModels(parent, true)).toMatchObject({ revision: 'r3', total: 30 });
    expect(shop.requests).toHaveLength(4);

    // The counter goes on from 5, so r5 meets r6 and r7 meets r8. Both attempts fail, and without
    // a local answer the 409 comes out.
    shop.on(route, moving(99));
    expect(await status(reader.productModels(parent, true))).toBe(409);
    local = offline;
    // The local document is passed on as the same object, with no copy made of it.
    expect(await reader.productModels(parent, true)).toBe(offline);
    // Who needs one certain revision gets that or nothing.
    expect(await status(reader.productModels(parent, true, { expectedRevision: 'r1' }))).toBe(409);
    // The local answer is still set, yet a refusal is not covered up by it.
    shop.on(route, 403);
    expect(await status(reader.productModels(parent, true))).toBe(403);
  });

  test('stop when the caller no longer wants them', async () => {
    shop.on(route, (request) => page(request, 30));
    // Turns false after the first request, so the reading ends between page 1 and page 2.
    const continueRead = async () => shop.requests.length === 0;
    // The pages carry r1 as well, so the 409 below comes from stopping and not from a revision
    // that differs.
    const options = { continueRead, expectedRevision: 'r1' };
    expect(await status(reader.productModels(parent, true, options))).toBe(409);
    expect(shop.requests).toHaveLength(1);
  });
});

test('without a route for them, models are read one by one', async () => {
  // Gives the ids 105, 0, 105, 107 and 108, since `id && id + 100` leaves 0 as it is. The 0 is
  // dropped, and 105 appears once in the result although it is listed twice.
  const variations = [5, 0, 5, 7, 8].map((id) => ({ id: id && id + 100 }));
  const product = new Product({ ...parent.json, variations });
  shop.on('/app-api/products/105', { body: model(105) });
  shop.on('/app-api/products/107', { body: model(107) });
  const document = await reader.productModels(product, false);
  // 108 has no scripted answer yet and is left out, while the document still counts as complete.
  expect(document).toMatchObject({ items: [{ id: 105 }, { id: 107 }], complete: true });
  // A model that exists but belongs to another product is no gap: the whole reading fails with
  // 502.
  shop.on('/app-api/products/108', { body: model(108, { parent_id: 6 }) });
  expect(await status(reader.productModels(product, false))).toBe(502);
});
