/*
 * Tests the sample shop from outside, through real requests to a server on a free port, and looks
 * into `shop.shop` where an effect cannot be seen in an answer. Every test opens a shop of its own
 * and leaves its clean-up in `endings`, which runs after the test.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, expect, it } from 'vitest';
import { photoAddress, photosOf, viewerPhotoKey } from './catalog/photos.ts';
import { largeFile, productFiles } from './catalog/product-files.ts';
import { DirectClient } from './direct-client.ts';
import { type SampleShop, startSampleShop } from './server.ts';
import { ask } from './test-client.testing.ts';

const endings: (() => unknown)[] = [];
// Clean-ups run last in, first out: the restart test adds its folder before the shop that uses it,
// so the shop closes first and the folder is removed after. `splice(0)` empties the list, so
// nothing runs again after the next test.
afterEach(async () => {
  for (const end of endings.splice(0).reverse()) await end();
});

async function open(folder?: string): Promise<SampleShop> {
  const shop = await startSampleShop({ products: 350, ...(folder && { folder }) });
  endings.push(() => shop.close());
  return shop;
}

it('breaks in the ways that it is told to', async () => {
  const shop = await open();
  const { faults } = shop.shop;
  const path = '/app-api/categories';
  faults.plan('/app-api/*', {
    kind: 'refuse',
    status: 503,
    reason: 'Closed for lunch',
    body: { code: 'lunch' },
  });
  // Under its other prefix too, which the application takes up.
  expect(await ask(shop, '/api/categories')).toMatchObject({
    status: 503,
    reason: 'Closed for lunch',
    json: { code: 'lunch' },
  });
  // The three faults fail the client in different places: before the handler, after it, and 10
  // bytes into a body whose full length was announced. The 200 that follows holds only if each
  // plan is spent by one request.
  for (const fault of [
    { kind: 'break' },
    { kind: 'drop-answer' },
    { kind: 'cut-body', bytes: 10 },
  ] as const) {
    faults.plan(`GET ${path}`, fault);
    await expect(ask(shop, path)).rejects.toThrow();
  }
  expect((await ask(shop, path)).status).toBe(200);
  expect((await ask(shop, 'https://elsewhere.example/')).status).toBe(421);
});

it('has one effect for a write whose answer was lost', async () => {
  const shop = await open();
  const route = '/wp-json/zelvora/v1/gallery-report';
  const product = shop.shop.catalog.product(shop.examples.ordinary);
  const [photo] = product ? photosOf(product) : [];
  if (!photo) throw new Error('no photo');
  const id = 'ab'.repeat(16);
  // Fetches the route's own JSON first and sends its members back with the report. The request id
  // stays the same over both calls, which is what makes the second one a repeat.
  const report = async () =>
    ask(shop, route, {
      body: {
        ...(await ask(shop, route)).json,
        request_id: id,
        operation: 'report',
        product_id: shop.examples.ordinary,
        picture_key: viewerPhotoKey(photo),
        source: photoAddress(photo, 1200),
        text: 'رنگ برد فرق دارد',
      },
    });
  // Planned for POST alone, so the GET inside `report` still gets its answer.
  shop.shop.faults.plan(`POST ${route}`, { kind: 'drop-answer' });
  await expect(report()).rejects.toThrow();
  expect((await report()).json).toEqual({ request_id: id, status: 'accepted' });
});

it('holds a large file once, however many ask for it', async () => {
  const { shop, examples } = await open();
  const product = shop.catalog.product(examples.downloads);
  const { url = '' } = (product && productFiles(product).find(({ name }) => name?.endsWith(largeFile))) ?? {};
  const body = async () => (await new DirectClient(shop).send({ url })).body[Symbol.asyncIterator]().next();
  const [first, second] = [await body(), await body()];
  expect(first.value?.length).toBeGreaterThan(20_000_000);
  // `toBe` compares identity: both answers must share one buffer in memory, not hold equal copies.
  expect(second.value?.buffer).toBe(first.value?.buffer);
});

it('remembers over a restart what has changed', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'sample-shop-'));
  endings.push(() => rmSync(folder, { recursive: true, force: true }));
  const first = await startSampleShop({ products: 350, folder });
  const id = first.examples.ordinary;
  first.shop.catalog.change(id, { price: 77_000, stock: 3 });
  const { revision } = first.shop.catalog;
  const { cursor } = first.shop.events;
  // The first shop has to be closed before another one opens the same folder.
  await first.close();
  const { shop } = await open(folder);
  expect(shop.catalog.product(id)).toMatchObject({ price: 77_000, stock: 3 });
  expect([shop.catalog.revision, shop.events.cursor]).toEqual([revision, cursor]);
});

it('opens its back room only to this machine', async () => {
  const shop = await open();
  const local = { host: `127.0.0.1:${shop.port}` };
  expect((await ask(shop, '/_shop')).status).toBe(404);
  expect((await ask(shop, '/_shop', { headers: local })).json).toMatchObject({ products: 350 });
  const path = `/_shop/products/${shop.examples.ordinary}`;
  // The local host name alone does not admit a write; the same body goes through once the content
  // type is JSON as well.
  expect((await ask(shop, path, { body: { stock: 0 }, headers: local })).status).toBe(404);
  const headers = { ...local, 'content-type': 'application/json' };
  expect((await ask(shop, path, { body: { stock: 0 }, headers })).status).toBe(200);
  expect(shop.shop.catalog.product(shop.examples.ordinary)?.stock).toBe(0);
});
