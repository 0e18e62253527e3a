/*
 * These tests run a `StoreReader` against a scripted shop and look at both what it returns and
 * which requests it sent. They cover the memory of entity tags, the photo parameter, unusable
 * bodies, and listings that fall back from the websocket to HTTP. Each test builds its own shop
 * and reader, so nothing remembered carries over. The general set-up leaves the transport
 * unconfigured; the one for listings configures it and gives it a ticket, but lets no socket
 * connect.
 */
import { describe, expect, test } from 'vitest';
import { FormatError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import { BoundedHttp } from '../bounded-http.ts';
import { CatalogQueryCancelled } from '../catalog-read-errors.ts';
import { CatalogQueryTransport } from '../query-transport/catalog-query-transport.ts';
import { ScriptedShop } from '../scripted-shop.testing.ts';
import { shopOrigin } from '../shop-address.ts';
import { StoreReader } from './store-reader.ts';

const tagged = (body: unknown, etag: string) => ({ body, headers: { etag } });

/**
 * Tickets and sockets both reject here, so whatever the reader returns came over HTTP from the
 * scripted shop. The generation is given out too, so that a test can end it in the middle of a
 * read.
 */
const setUp = () => {
  const shop = new ScriptedShop();
  const http = new BoundedHttp(shop);
  const generation = new Generation();
  const noSockets = { connect: () => Promise.reject(new Error('none')) };
  const transport = new CatalogQueryTransport(() => Promise.reject(new Error('none')), shopOrigin, noSockets);
  return { shop, generation, reader: new StoreReader(http, transport, generation) };
};

test('an unchanged answer is not sent again, even when others pushed it out meanwhile', async () => {
  const { shop, reader } = setUp();
  shop.on('/a', tagged({ n: 1 }, '"1"'));
  await reader.get('/a');
  // Replaced by the promise's own `resolve` once the shop is asked, which lets the test choose
  // when the second answer arrives.
  let answer = (_: { status: number }) => {};
  shop.on('/a', () => new Promise((resolve) => (answer = resolve)));
  // Not awaited: the read runs up to its first wait at once, so its request can be examined on the
  // next line while the answer is still open.
  const second = reader.get('/a');
  expect(shop.requests.at(-1)?.headers).toMatchObject({ 'If-None-Match': '"1"' });
  // The memory holds 40 answers. With "/a" there are 41, and "/a" as the oldest is dropped while
  // its second read is still under way.
  for (let n = 0; n < 40; n++) {
    shop.on(`/${n}`, tagged(n, `"${n}"`));
    await reader.get(`/${n}`);
  }
  answer({ status: 304 });
  expect(await second).toEqual({ n: 1 });

  // The 304 was answered from the copy the read had held, which did not put "/a" back into the
  // memory. This request therefore goes out without a tag, and a 304 that nobody asked for is a
  // failure.
  shop.on('/a', 304);
  await expect(reader.get('/a')).rejects.toMatchObject({ statusCode: 304 });
  expect(shop.requests.at(-1)?.headers).not.toHaveProperty('If-None-Match');
});

test('an answer that begins with a byte order mark is read like any other', async () => {
  const { shop, reader } = setUp();
  shop.on('/a', { body: '\ufeff{"n":1}' });
  expect(await reader.get('/a')).toEqual({ n: 1 });
});

test('an answer from before a change of the catalog is given, but not remembered', async () => {
  const { shop, reader, generation } = setUp();
  // The generation ends after the read has joined it and before the answer is there, so the run is
  // stale by the time the tag would be stored.
  shop.on('/a', () => {
    generation.end();
    return tagged(7, '"1"');
  });
  expect(await reader.get('/a')).toBe(7);
  await reader.get('/a');
  expect(shop.requests.at(-1)?.headers).not.toHaveProperty('If-None-Match');
});

// The last three stay outside the pattern: "categories" is no product number, a number must begin
// with 1 to 9, and link resolving is not among the routes.
test.each([
  ['/app-api/bootstrap', true],
  ['/api/products', true],
  ['/api/products/12/models', true],
  ['/wp-json/wc/store/v1/products/12', true],
  ['/wp-json/wc/store/v1/products/categories', false],
  ['/api/products/0', false],
  ['/app-api/links/resolve', false],
])('%s is told how to deliver photos: %s', async (path, told) => {
  const { shop, reader } = setUp();
  await reader.get(path, [['b', '2']]).catch(() => undefined);
  const media = told ? { media_delivery: 'preserve-tone-watermark-v1' } : {};
  // Compared as lists of entries, so the order counts as well: the photo parameter comes after the
  // caller's own.
  expect(Object.entries(shop.requests[0]?.query ?? {})).toEqual(Object.entries({ b: '2', ...media }));
});

// "text" is no JSON and fails while it is parsed. "null" is valid JSON, and is refused by the
// reader itself.
test.each([
  ['text', FormatError],
  ['null', TypeError],
])('an answer of %s is a failure', async (body, failure) => {
  const { shop, reader } = setUp();
  shop.on('/a', { body });
  await expect(reader.get('/a')).rejects.toBeInstanceOf(failure);
});

describe('a listing that the websocket leaves to HTTP', () => {
  const route = '/app-api/products';
  const setUpOffered = () => {
    const shop = new ScriptedShop();
    // The expiry is in seconds, ten minutes ahead, so the ticket outlasts the test. Its 16 letters
    // come back below as the context header.
    const ticket = {
      schema: 1,
      protocol: 'zelvora.catalog.v1',
      operations: ['products'],
      actor_kind: 'guest',
      context_revision: 'r',
      ticket: 'x'.repeat(16),
      url: 'wss://zelvora.example/wordpress-ws',
      expires_at: Math.floor(Date.now() / 1000) + 600,
    };
    // Answered here and not by the scripted shop, so `shop.requests` counts nothing but the
    // listing reads.
    const requestTicket = async () => ({
      status: 200,
      headers: new Map(),
      body: new TextEncoder().encode(JSON.stringify(ticket)),
    });
    const noSockets = { connect: () => Promise.reject(new Error('none')) };
    const transport = new CatalogQueryTransport(requestTicket, shopOrigin, noSockets);
    transport.configure({
      enabled: true,
      schema: 1,
      protocol: 'zelvora.catalog.v1',
      command: 'catalog.read',
      operations: ['products'],
      ticket_endpoint: '/api/catalog/transport',
    });
    const reader = new StoreReader(new BoundedHttp(shop), transport, new Generation());
    return { shop, transport, reader, end: () => transport.dispose() };
  };

  test('carries its context, and is repeated once without it when the shop refuses that', async () => {
    const { shop, reader, end } = setUpOffered();
    const refused = { status: 409, body: { error: { code: 'catalog_context_changed' } } };
    // Refuses for as long as the context header is there, so only the repeat without it can
    // succeed.
    shop.on(route, ({ headers }) => ('X-Zelvora-Catalog-Context' in headers ? refused : { body: [1] }));
    expect(await reader.get(route)).toEqual([1]);
    const [first, second] = shop.requests.map(({ headers }) => headers);
    expect(first?.['X-Zelvora-Catalog-Context']).toBe('x'.repeat(16));
    // An exact match: the context is gone, while the intent is that of the first request, which
    // marks both as the same read.
    expect(second).toEqual({
      Accept: 'application/json',
      'X-Zelvora-Catalog-Intent': first?.['X-Zelvora-Catalog-Intent'],
    });
    // Now the repeat is refused as well. It is not tried a third time, so this read adds two
    // requests to the earlier two, which makes four.
    shop.on(route, refused);
    await expect(reader.get(route)).rejects.toMatchObject({ statusCode: 409 });
    expect(shop.requests).toHaveLength(4);
    end();
  });

  test('ends when the shopper changes, and is no failure of the shop', async () => {
    const { shop, transport, reader } = setUpOffered();
    // This answer never comes, so only the cancelled lease can end the read.
    shop.on(route, () => new Promise(() => {}));
    const reading = reader.get(route);
    // The change must come after the HTTP request has gone out; earlier it would end the read
    // before the fallback under test.
    await expect.poll(() => shop.requests).toHaveLength(1);
    transport.invalidateContext();
    await expect(reading).rejects.toBeInstanceOf(CatalogQueryCancelled);
  });
});
