/*
 * Runs the app's HTTP client against real local servers and checks how compression goes together
 * with size limits, entity tags and byte ranges. The first test builds a server that gzips
 * whatever it sends; the others start the sample shop. `connect` then makes a platform for the
 * port of that server. Whatever a test opens leaves its closing function in `endings`, which
 * `afterEach` works off.
 */
import { randomBytes } from 'node:crypto';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { afterEach, expect, test } from 'vitest';
import { shopNames } from '../../host/shop-names.ts';
import { createTestPlatform } from '../../host/test-platform.testing.ts';
import { photoAddress, photosOf } from '../../sample-shop/catalog/photos.ts';
import { productFiles } from '../../sample-shop/catalog/product-files.ts';
import { type SampleShop, startSampleShop } from '../../sample-shop/server.ts';
import { CatalogQuery } from '../domain/catalog-query.ts';
import { BoundedHttp } from './bounded-http.ts';
import { shopAddress } from './shop-address.ts';
import { StoreRepository } from './store-repository.ts';

const endings: (() => unknown)[] = [];
afterEach(async () => {
  // `splice(0)` empties the shared list at once, so the next test begins with none. The newest
  // ends first: a repository before its platform, and that before the server they talk to.
  for (const end of endings.splice(0).reverse()) await end();
});

function connect(port: number) {
  const phone = createTestPlatform({ names: shopNames(port) });
  endings.push(phone.dispose);
  return phone.platform;
}

async function openShop(): Promise<SampleShop> {
  const sample = await startSampleShop({ products: 60 });
  endings.push(() => sample.close());
  return sample;
}

test('limits count what comes out of a compressed answer, not what travels', async () => {
  // A million zeros shrink to roughly a thousand bytes, well under the limit of 4096, so only a
  // count of the unpacked bytes can refuse them. The noise unpacks to exactly 4096, which is still
  // allowed.
  const bodies: Record<string, Buffer> = {
    '/bomb': Buffer.alloc(1_000_000),
    '/noise': randomBytes(4096),
  };
  const answer: RequestListener = (request, response) => {
    const body = gzipSync(bodies[request.url ?? ''] ?? '');
    response.writeHead(200, { 'content-encoding': 'gzip', 'content-length': body.length }).end(body);
  };
  const server = createServer(answer);
  // Port 0 lets the system choose a free one, which `address()` knows only once the server
  // listens.
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  endings.push(() => server.close());
  const platform = connect((server.address() as AddressInfo).port);
  const http = new BoundedHttp(platform.http);
  const read = (path: string) => http.send('GET', `https://zelvora.example${path}`, {}, { maxBytes: 4096 });
  await expect(read('/bomb')).rejects.toThrow('Response exceeded its size limit');
  // Noise grows when it is compressed, yet the answer is no longer than allowed.
  expect((await read('/noise')).body).toEqual(new Uint8Array(bodies['/noise'] ?? []));
});

test('documents of the shop travel compressed, and an unchanged one not at all', async () => {
  const sample = await openShop();
  const platform = connect(sample.port);
  const http = new BoundedHttp(platform.http);
  const address = shopAddress('/app-api/products');
  const first = await http.send('GET', address, { Accept: 'application/json' });
  expect(first.headers.get('content-encoding')).toBe('gzip');
  // The header counts the packed bytes while `body` is already unpacked, so this asks for a saving
  // of more than two thirds.
  expect(Number(first.headers.get('content-length'))).toBeLessThan(first.body.length / 3);
  const etag = first.headers.get('etag') ?? '';
  expect((await http.send('GET', address, { 'If-None-Match': etag })).status).toBe(304);
  const plain = await http.send('GET', address, { 'accept-encoding': 'identity' });
  expect(plain.headers.get('content-encoding')).toBeUndefined();
  expect(plain.body).toEqual(first.body);
  // A tag that came with the plain document stands for the compressed one too.
  const tag = plain.headers.get('etag') ?? '';
  expect((await http.send('GET', address, { 'If-None-Match': tag })).status).toBe(304);

  const repository = new StoreRepository(platform);
  endings.push(() => repository.dispose());
  const { products } = await repository.products(CatalogQuery.all, 1);
  const again = await repository.products(CatalogQuery.all, 1);
  // `toBe` wants the very same array, not an equal one: the second call has to reuse the parsed
  // document instead of parsing it again.
  expect(again.products[0]?.json.images).toBe(products[0]?.json.images);
});

test('pictures and parts of files keep their declared length', async () => {
  const sample = await openShop();
  const http = new BoundedHttp(connect(sample.port).http);
  const product = sample.shop.catalog.product(sample.examples.ordinary);
  const [photo] = product ? photosOf(product) : [];
  const [file] = sample.shop.catalog.list.flatMap(productFiles);
  for (const address of [photo && photoAddress(photo, 300), file?.url]) {
    const part = await http.send('GET', address ?? '', { Range: 'bytes=100-1999' });
    // Both ends of a range are included: 1999 - 100 + 1 = 1900.
    expect(part).toMatchObject({ status: 206, body: { length: 1900 } });
    expect(part.headers.get('content-length')).toBe('1900');
    expect(part.headers.get('content-encoding')).toBeUndefined();
  }
});
