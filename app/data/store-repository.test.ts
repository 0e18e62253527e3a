/*
 * Checks StoreRepository against a scripted shop, where each test sets the answer for a path and
 * can so produce refusals, malformed bodies and answers out of order. Only the HTTP side of the
 * platform is replaced, and preferences stay those of the test platform, so a second repository on
 * the same platform finds what the first one stored. No bootstrap is read in the setup; tests that
 * depend on one read it themselves. The recorded requests show what was asked, and also that
 * nothing was.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { createTestPlatform, type TestPlatform } from '../../host/test-platform.testing.ts';
import { StoreLink } from '../domain/store-link.ts';
import { ScriptedShop } from './scripted-shop.testing.ts';
import { StoreRepository } from './store-repository.ts';

/**
 * The closing slash is deliberate: the prefix becomes '/api' without it, while the cached
 * bootstrap keeps the value as it came.
 */
const announcing = { capabilities: { unified_api: true }, api_base: '/api/' };
let phone: TestPlatform;
let shop: ScriptedShop;
let repository: StoreRepository;
beforeEach(() => {
  phone = createTestPlatform();
  shop = new ScriptedShop();
  repository = new StoreRepository({ ...phone.platform, http: shop });
});
afterEach(async () => {
  repository.dispose();
  await phone.dispose();
});

describe('the prefix of the routes', () => {
  test('follows the shop, from the next start on at once, and falls back when it is gone', async () => {
    shop.on('/app-api/bootstrap', { body: announcing });
    await repository.bootstrap();
    expect(repository.apiRoutes.prefix).toBe('/api');
    expect(repository.cachedBootstrap()).toEqual(announcing);

    const next = new StoreRepository({ ...phone.platform, http: shop });
    // Drops the paths of the first repository, so that the list below holds only what the second
    // one asked for.
    shop.takePaths();
    shop.on('/app-api/bootstrap', { body: { ...announcing, api_base: '/api' } });
    await next.bootstrap();
    expect(shop.takePaths()).toEqual(['/api/bootstrap', '/app-api/bootstrap']);
    // The answer announces '/api' once more, yet the prefix stays on the route that answered,
    // because '/api/bootstrap' has just failed to.
    expect(next.apiRoutes.prefix).toBe('/app-api');
    next.dispose();
  });

  test('is decided by the reading that began last', async () => {
    const answers: ((answer: { body: unknown }) => void)[] = [];
    // Each request hangs until the test resolves it, which lets the second be answered before the
    // first.
    shop.on('/app-api/bootstrap', () => new Promise((resolve) => answers.push(resolve)));
    const readings = [repository.bootstrap(), repository.bootstrap()];
    // Both requests must be out by now. A missing one would be skipped silently by the optional
    // call, and the next line would wait forever.
    answers[1]?.({ body: announcing });
    await readings[1];
    // The older answer arrives last and announces nothing. If it counted, the '/api' taken from
    // the newer one would be lost.
    answers[0]?.({ body: {} });
    await readings[0];
    expect(repository.apiRoutes.prefix).toBe('/api');
  });
});

test('an answer in which the shop does not describe itself leaves its last description in force', async () => {
  shop.on('/app-api/bootstrap', { body: { capabilities: { cloud_cart: true } } });
  await repository.bootstrap();
  // An array is valid JSON but no object, so the reading fails and the stored description is not
  // overwritten.
  shop.on('/app-api/bootstrap', { body: [] });
  await expect(repository.bootstrap()).rejects.toThrow();
  expect(repository.cachedBootstrap()).toEqual({ capabilities: { cloud_cart: true } });
});

test('the word on support is given whatever its status', async () => {
  shop.on('/app-api/bootstrap', { status: 503, body: 'later', headers: { age: '3' } });
  // Neither the 503 nor a body that is not JSON makes this reject. The caller gets both as they
  // are.
  expect(await repository.clientSupport('direct', 7)).toEqual({
    statusCode: 503,
    body: 'later',
    age: '3',
    cacheControl: undefined,
  });
  expect(shop.requests[0]).toMatchObject({
    query: { client_support: '1', distribution: 'direct', version_code: '7' },
    headers: { 'Cache-Control': 'no-cache, no-store' },
  });
});

describe('links', () => {
  const link = (path: string) => StoreLink.parse(`https://zelvora.example${path}`) as StoreLink;
  const key = 'public-link:https://zelvora.example/product/led/';
  // This address has http and no closing slash, while the key has https and a slash. Both still
  // count as the same page.
  const led = { type: 'product', id: 5, canonical_url: 'http://zelvora.example/product/led' };

  test('are resolved by the shop, and from memory when it is out of reach', async () => {
    shop.on('/app-api/links/resolve', { body: led });
    expect(await repository.resolveLink(link('/product/led'))).toEqual(led);
    shop.on('/app-api/links/resolve', 500);
    expect(await repository.resolveLink(link('/product/led'))).toEqual(led);
    // Nothing was remembered for this link, so the shop's 500 reaches the caller.
    await expect(repository.resolveLink(link('/product/other'))).rejects.toMatchObject({ statusCode: 500 });
    shop.on('/app-api/links/resolve', {
      body: { ...led, canonical_url: 'https://zelvora.example/product/x' },
    });
    // An answer that names another page counts as not found and also removes the remembered one,
    // which the 500 before had left in place.
    await expect(repository.resolveLink(link('/product/led'))).rejects.toMatchObject({ statusCode: 404 });
    expect(phone.platform.preferences.has(key)).toBe(false);
  });

  test('that lead to no product or category are never sent', async () => {
    await expect(repository.resolveLink(link('/cart'))).rejects.toMatchObject({ statusCode: 400 });
    expect(shop.requests).toEqual([]);
  });

  test('are remembered a hundred at a time', async () => {
    const { preferences } = phone.platform;
    // Entries 0 to 99 fill the memory. The link resolved next would be the 101st, so entry 0 has
    // to go and entry 1 stays.
    for (let n = 0; n < 100; n++) void preferences.setString(`public-link:${n}`, '{}');
    shop.on('/app-api/links/resolve', { body: led });
    await repository.resolveLink(link('/product/led'));
    expect([
      preferences.has('public-link:0'),
      preferences.has('public-link:1'),
      preferences.has(key),
    ]).toEqual([false, true, true]);
  });
});

describe('viewer presence', () => {
  const path = '/app-api/products/5/viewer-presence';
  const receipt = {
    product_id: 5,
    total: 3,
    wordpress: 1,
    flutter: 2,
    sampled_at_ms: 9,
    ttl_seconds: 10,
    heartbeat_seconds: 5,
  };
  // Each row changes the valid receipt, in which 1 and 2 add up to the total of 3. A lifetime of
  // 10 seconds is taken, but 9 and 121 are refused. So is 11 with a heartbeat of 6, where two
  // heartbeats would need 12 seconds.
  test.each([
    [{}, 'taken'],
    [{ ttl_seconds: 9 }, 'Invalid PDP presence receipt'],
    [{ ttl_seconds: 121 }, 'Invalid PDP presence receipt'],
    [{ ttl_seconds: 11, heartbeat_seconds: 6 }, 'Invalid PDP presence receipt'],
    [{ total: 4 }, 'Invalid PDP presence receipt'],
    [{ product_id: 6 }, 'Invalid PDP presence receipt'],
  ])('with %o is %s', async (change, expected) => {
    shop.on(path, { body: { ...receipt, ...change } });
    // Success and failure both become text, so one table can hold either. The receipt's seconds
    // must arrive as milliseconds: 5 as 5000 and 10 as 10,000.
    const outcome = await repository.writeViewerPresence(5, 'tab', true).then(
      ({ heartbeat, ttl }) => (heartbeat === 5000 && ttl === 10_000 ? 'taken' : 'wrong times'),
      (error: Error) => error.message,
    );
    expect(outcome).toBe(expected);
    expect(shop.requests[0]?.body).toBe('{"client":"flutter","tab_id":"tab","active":true}');
  });

  test('needs status 200', async () => {
    // The receipt itself is valid here, so the status alone causes the refusal.
    shop.on(path, { status: 201, body: receipt });
    await expect(repository.writeViewerPresence(5, 't', true)).rejects.toMatchObject({ statusCode: 201 });
  });
});

test('exchange rates come from the newest word, else from the bootstrap', async () => {
  const currency = {
    unit: 'IRT',
    state_revision: `sha256:${'a'.repeat(64)}`,
    dollar_price: 90_000,
    yuan_price: 12_000,
    usd_effective_date: '2026-12-30',
    cny_effective_date: '2026-12-30',
  };
  const freshness = '/wp-json/zelvora/v1/events/search-freshness';
  shop.on('/app-api/bootstrap', { body: { currency } });
  // The freshness route has no answer yet. The result is then undefined, and the bootstrap is not
  // asked in its place.
  expect(await repository.storeRates()).toBeUndefined();
  expect(shop.takePaths()).toEqual([freshness]);
  // A dollar price of 0 is not accepted, so the 90,000 of the bootstrap is given.
  shop.on(freshness, { body: { currency: { ...currency, dollar_price: 0 } } });
  expect((await repository.storeRates())?.rates[0]?.priceToman).toBe(90_000);
  // A missing unit does not spoil the newest word, and its 91,000 goes before the bootstrap's
  // 90,000.
  shop.on(freshness, { body: { currency: { ...currency, dollar_price: 91_000, unit: undefined } } });
  expect((await repository.storeRates())?.rates[0]?.priceToman).toBe(91_000);
});

test('a refused gallery report carries the reason', async () => {
  const path = '/wp-json/zelvora/v1/gallery-report';
  shop.on(path, { status: 409, body: { code: 'closed' } });
  await expect(repository.galleryReport({ a: 1 })).rejects.toMatchObject({ code: 'closed' });
  shop.on(path, { status: 409, body: {} });
  await expect(repository.galleryReport()).rejects.toMatchObject({ code: '' });
  // With a report the call is a POST that carries it as JSON; without one it is a GET.
  expect(shop.requests.map(({ method, body }) => [method, body])).toEqual([
    ['POST', '{"a":1}'],
    ['GET', ''],
  ]);
});

test('categories come from the store API when the shop has no route for them', async () => {
  // The entry 'x' is no object and is left out without failing the rest, and the HTML entity in
  // the name is decoded.
  shop.on('/wp-json/wc/store/v1/products/categories', { body: [{ id: 3, name: 'A &amp; B' }, 'x'] });
  expect((await repository.categories()).map(({ id, name }) => [id, name])).toEqual([[3, 'A & B']]);
});

test('stories need their list', async () => {
  // A well-formed answer without stories is an error, not an empty feed.
  shop.on('/app-api/bootstrap', { body: { capabilities: {} } });
  await expect(repository.publishedStoryFeed()).rejects.toThrow('Invalid story response');
});
