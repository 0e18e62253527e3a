/*
 * Drives the listing code through a real StoreRepository, with a scripted shop in place of the
 * network and a test platform for preferences and storage. Each test scripts the answers of the
 * application route or its twin, reads a page and compares the ids, the error or the requests that
 * the shop saw. Repository and platform are made anew for every test, so copies kept by one test
 * can't answer in another. Pages are stored in the background, and that is why some tests poll
 * before they go on.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { createTestPlatform, type TestPlatform } from '../../../host/test-platform.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { CatalogFeature } from '../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../domain/catalog-filters.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { type ScriptedAnswer, ScriptedShop, sampleProduct } from '../scripted-shop.testing.ts';
import { StoreRepository } from '../store-repository.ts';

const route = '/app-api/products';
const twin = '/wp-json/wc/store/v1/products';
const pinout = new CatalogQuery({ filters: new CatalogFilters([CatalogFeature.pinout]) });
const photos = new CatalogQuery({ filters: new CatalogFilters([CatalogFeature.images]) });

let phone: TestPlatform;
let shop: ScriptedShop;
let repository: StoreRepository;
beforeEach(() => {
  phone = createTestPlatform();
  shop = new ScriptedShop();
  // The scripted shop replaces the platform's HTTP, while preferences and storage stay those of
  // the test platform, so a test can look at them directly.
  repository = new StoreRepository({ ...phone.platform, http: shop });
});
afterEach(async () => {
  repository.dispose();
  await phone.dispose();
});

/**
 * What is given in `more` is spread last and replaces `items` or `pagination` as a whole; it is
 * not merged into them.
 */
const listing = (ids: readonly number[], more: JsonObject = {}): ScriptedAnswer => ({
  body: { items: ids.map((id) => sampleProduct(id)), pagination: { total: 90, has_more: true }, ...more },
});

/** The ids of a page, marked when they come from a copy, or what went wrong. */
async function outcome(query = CatalogQuery.all, page = 1, options = {}): Promise<string> {
  try {
    const { products, cached } = await repository.products(query, page, options);
    // A fresh page of products 1 and 2 reads "1,2", the same page from a copy "kept 1,2", and an
    // empty fresh page is an empty string.
    return `${cached ? 'kept ' : ''}${products.map(({ id }) => id)}`;
  } catch (error) {
    const { name, statusCode = '' } = error as { name: string; statusCode?: number };
    return `${name} ${statusCode}`.trim();
  }
}

describe('when the application route fails', () => {
  const signedIn = () => ({ Authorization: 'Bearer a' });
  // The twin is asked after a 404 or 503 alone, and then only without filters, identity headers or
  // a snapshot. If it answers 404 after a 503, the 503 is what comes out, since the shop was
  // merely busy. With filters, 404 and 422 mean that the filter is unknown, but 403 stays a plain
  // refusal. No copy exists in these cases, so a 500 reaches the caller.
  test.each<
    [
      string,
      status: number,
      twinAnswer: ScriptedAnswer,
      expected: string,
      Partial<{ query: CatalogQuery; signedIn: boolean; replica: boolean }>,
    ]
  >([
    ['404: the store API answers', 404, { body: [sampleProduct(2)] }, '2', {}],
    ['503: the store API answers', 503, { body: [sampleProduct(2)] }, '2', {}],
    ['503 without a twin is a 503', 503, { status: 404 }, 'StoreException 503', {}],
    ['404 twice is a 404', 404, { status: 404 }, 'StoreException 404', {}],
    ['500 asks nobody else', 500, { body: [sampleProduct(2)] }, 'StoreException 500', {}],
    [
      'a signed-in shopper is never sent elsewhere',
      404,
      { body: [] },
      'StoreException 404',
      { signedIn: true },
    ],
    ['an offline copy takes no substitute', 404, { body: [] }, 'StoreException 404', { replica: true }],
    ['404 with filters', 404, { body: [] }, 'CatalogFilterUnavailable', { query: pinout }],
    ['422 with filters', 422, { body: [] }, 'CatalogFilterUnavailable', { query: pinout }],
    ['403 with filters', 403, { body: [] }, 'StoreException 403', { query: pinout }],
  ])('%s', async (_, status, twinAnswer, expected, { query, signedIn: identified, replica }) => {
    shop.on(route, status).on(twin, twinAnswer);
    // Any identity header at all takes the twin away, which leaves the 404 of the first route as
    // the result.
    if (identified) repository.searchIdentityHeaders = signedIn;
    expect(await outcome(query, 1, { taxonomySnapshot: replica })).toBe(expected);
  });

  // Every failure but the refusal leads to the copy. 429 is exempt from counting as a refusal, and
  // an answer that can't be read as a listing is treated like a shop that can't be reached.
  test.each([
    ['no network', () => void (shop.online = false), 'kept 1'],
    ['overload', () => void shop.on(route, 429), 'kept 1'],
    ['a broken shop', () => void shop.on(route, 500), 'kept 1'],
    ['an answer that is no listing', () => void shop.on(route, { body: { message: 'Hello' } }), 'kept 1'],
    [
      'a listing that does not say how it goes on',
      () => void shop.on(route, listing([2], { pagination: { has_more: 'yes' } })),
      'kept 1',
    ],
    ['a refusal', () => void shop.on(route, 403), 'StoreException 403'],
  ])('%s gives what was kept before: %#', async (_, breakShop, expected) => {
    shop.on(route, listing([1]));
    await outcome();
    // The stored page is written later, on a chain of its own. The poll ends once that copy or the
    // first page in the preferences can be read.
    await expect.poll(() => repository.cachedBrowserPage(CatalogQuery.all, 1)).toBeDefined();
    breakShop();
    expect(await outcome()).toBe(expected);
    // Page 2 was not read before, and the first page must not stand in for it.
    expect(await outcome(CatalogQuery.all, 2)).not.toContain('kept');
    // The copy outlives each of these failures, the refusal included: a page is kept only after
    // its answer has been read without an error.
    expect((await repository.cachedBrowserPage(CatalogQuery.all, 1))?.products[0]?.id).toBe(1);
  });
});

test('a page from before a change of the catalog is given, but not kept', async () => {
  let answer = (_: ScriptedAnswer) => {};
  // The answer is held back until the test gives it, so that the catalog can change between
  // request and answer.
  shop.on(route, () => new Promise((resolve) => (answer = resolve)));
  const reading = outcome();
  // `answer` does nothing until the request has arrived and put its resolver there; answering
  // earlier would leave the reading waiting for good.
  await expect.poll(() => shop.requests).toHaveLength(1);
  // The reading joined its generation before it asked, so its run is stale by the time the answer
  // could be kept.
  repository.invalidateCatalog();
  answer(listing([1]));
  expect(await reading).toBe('1');
  // The preferences are checked here and the stored pages on the next line, because a first page
  // is kept in both places.
  expect(repository.cachedProducts(CatalogQuery.all)).toEqual([]);
  expect(await repository.cachedBrowserPage(CatalogQuery.all, 1)).toBeUndefined();
});

describe('filters', () => {
  const applied = { applied_filters: { has_pinout: '1' } };
  const items = [sampleProduct(1, { has_pinout: true })];
  // The shop must repeat exactly the filters that were asked for, as text, and give a total; the
  // rows may not contradict them. For photos a `photo_filter` with partial coverage is proof
  // enough.
  test.each<[string, CatalogQuery, JsonObject, expected: string]>([
    ['proven', pinout, { items, ...applied }, '1'],
    ['not mentioned', pinout, { items }, 'CatalogFilterUnavailable'],
    [
      'more than asked for',
      pinout,
      { items, applied_filters: { has_pinout: '1', x: '1' } },
      'CatalogFilterUnavailable',
    ],
    ['as numbers', pinout, { items, applied_filters: { has_pinout: 1 } }, 'CatalogFilterUnavailable'],
    [
      'contradicted by a row',
      pinout,
      { items: [sampleProduct(1, { has_pinout: false })], ...applied },
      'CatalogFilterUnavailable',
    ],
    [
      'without a total',
      pinout,
      { items, ...applied, pagination: { has_more: false } },
      'CatalogFilterUnavailable',
    ],
    [
      'on photos, as far as the shop knows them',
      photos,
      { items: [sampleProduct(1, { has_images: true })], photo_filter: { coverage: 'partial' } },
      '1',
    ],
  ])('%s', async (_, query, body, expected) => {
    // The body is laid over an empty listing, so the cases without a `pagination` of their own
    // keep the total of 90. The case without a total replaces that part entirely.
    shop.on(route, listing([], body));
    expect(await outcome(query)).toBe(expected);
  });

  test('that make no sense are not sent', async () => {
    const prices = (min: number | undefined, max: number | undefined) =>
      outcome(new CatalogQuery({ filters: new CatalogFilters([], min, max) }));
    // A maximum of this size makes the filters invalid, which is found out before anything is
    // sent. The list of requests therefore stays empty.
    expect(await prices(undefined, 1_000_000_000_000)).toBe('CatalogFilterUnavailable');
    expect(shop.requests).toEqual([]);
    // A minimum of 0 is a real filter and not a missing one: it is sent, and the shop has to
    // confirm it as "0".
    shop.on(route, listing([], { applied_filters: { min_price: '0' } }));
    expect(await prices(0, undefined)).toBe('');
  });

  test('that a kept page does not prove are not served from it', async () => {
    // Written under the key that the copies use for page 1, but without `applied_filters`. The
    // copy is found and can't be used, so the 500 remains.
    await repository.storage.write(`products:${pinout.key}:1`, JSON.stringify({ items }));
    shop.on(route, 500);
    expect(await outcome(pinout)).toBe('StoreException 500');
  });
});

test('a full page goes on, also when one of its products can not be shown', async () => {
  // A bare list has no pagination, so its length decides. The 23 rows after the first plus the
  // nameless one make 24, a full page, and more is expected. Without the nameless one there are
  // 23, and the listing ends.
  const rows = Array.from({ length: 24 }, (_, at) => sampleProduct(at + 1));
  const nameless = { ...sampleProduct(30), name: '—' };
  shop.on(twin, { body: [...rows.slice(1), nameless] });
  expect(await repository.products(CatalogQuery.all, 1)).toMatchObject({ hasMore: true, total: undefined });
  shop.on(twin, { body: rows.slice(1) });
  expect((await repository.products(CatalogQuery.all, 1)).hasMore).toBe(false);
});

test('the shop learns who searches, and what for', async () => {
  shop.on(route, listing([]));
  await repository.products(new CatalogQuery({ search: ' led ' }), 1, { background: true });
  // Spaces alone are no search, so this request goes without the intent header although it runs in
  // the background.
  await repository.products(new CatalogQuery({ search: '  ' }), 1, { background: true });
  await repository.products(CatalogQuery.all, 2, { taxonomySnapshot: true, expectedRevision: 'r' });
  const [search, blank, copy] = shop.requests;
  // The whole set is compared, so an extra header fails the test as well. The session is 16 random
  // bytes, written as 32 hex digits.
  expect(search?.headers).toEqual({
    Accept: 'application/json',
    'X-Zelvora-Client': 'flutter-android',
    'X-Zelvora-Search-Session': expect.stringMatching(/^[0-9a-f]{32}$/),
    'X-Zelvora-Search-Page': '/shop/',
    'X-Zelvora-Search-Intent': 'background',
  });
  expect(blank?.headers).not.toHaveProperty('X-Zelvora-Search-Intent');
  // The order matters here: the snapshot mark and the revision are appended behind the query's own
  // parameters.
  expect(Object.keys(copy?.query ?? {}).slice(-3)).toEqual([
    'taxonomy_snapshot',
    'revision',
    'media_delivery',
  ]);
});

describe('first pages', () => {
  test('are there at once at the next start, twenty of them', async () => {
    const { preferences } = phone.platform;
    // Fills the room for first pages. The listing read next is the twenty-first, and "catalog:0",
    // written first, has to go.
    for (let n = 0; n < 20; n++) void preferences.setString(`catalog:${n}`, '[]');
    shop.on(route, listing([1, 2]));
    await repository.products(new CatalogQuery({ orderBy: 'date' }), 1);
    expect(preferences.keys().filter((key) => key.startsWith('catalog:'))).toHaveLength(20);
    expect(preferences.has('catalog:0')).toBe(false);
    const ids = (query: CatalogQuery) => repository.cachedProducts(query).map(({ id }) => id);
    // The page was kept for the order "date"; a query with the order "auto" falls back to it. The
    // order "price" has no such substitute, and a pinout filter is not answered from first pages.
    expect(ids(CatalogQuery.all)).toEqual([1, 2]);
    expect(ids(new CatalogQuery({ orderBy: 'price' }))).toEqual([]);
    expect(ids(pinout)).toEqual([]);
  });

  test('give those with photos to who looks for photos', async () => {
    const card = { card_image: { src: 'https://media.zelvora.example/a.webp' } };
    shop.on(route, { body: { items: [sampleProduct(1), sampleProduct(2, card)], pagination: {} } });
    await repository.products(CatalogQuery.all, 1);
    const browsing = photos.copyWith({ browsePhotos: true });
    const ids = () => repository.cachedProducts(browsing).map(({ id }) => id);
    // No page was kept for this filter yet, so the unfiltered first page is searched and gives
    // product 2, the one with a card image.
    expect(ids()).toEqual([2]);
    const proof = { photo_filter: { coverage: 'complete' }, pagination: { total: 1, has_more: false } };
    shop.on(route, { body: { items: [sampleProduct(3, card)], ...proof } });
    await repository.products(browsing, 1);
    // Now the filtered query has a first page of its own, which goes before the unfiltered one.
    expect(ids()).toEqual([3]);
  });
});
