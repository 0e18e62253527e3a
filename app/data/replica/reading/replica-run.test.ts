/*
 * Runs whole synchronisations against a sample shop and checks what is stored, which outcome is
 * left and how often the shop was read. Each test builds a scene with `setUp`, spoils the answers
 * of the shop or changes its products, calls `synchronize` and then compares `shop.reads`, the
 * outcome and the stored pointer. A full reading costs every page plus a second look at page 1, so
 * 30 products at 24 to a page make three reads. `shop.reads` keeps growing, so a test that counts
 * one run empties it first. Time is moved by hand through `setWallClock`.
 */
import { afterEach, expect, test } from 'vitest';
import { ConnectionError, FormatError } from '../../../base/errors.ts';
import type { JsonObject } from '../../../base/json.ts';
import type { CatalogPage } from '../../../domain/catalog-page.ts';
import { CatalogQuery } from '../../../domain/catalog-query.ts';
import { CatalogQueryCancelled } from '../../catalog-read-errors.ts';
import {
  type CatalogStorage,
  dirtyMarkKey,
  snapshotPageKey,
  snapshotPointerKey,
} from '../../catalog-storage.ts';
import { StoreException } from '../../store-exception.ts';
import { createReplicaScene } from '../replica-scene.testing.ts';
import { SampleCatalog, sampleModel, sampleProduct } from '../sample-catalog.testing.ts';

const hour = 3_600_000;
const ends: (() => Promise<void>)[] = [];
// `splice(0)` empties the list as it hands it over, so no scene is ended a second time after a
// later test.
afterEach(async () => {
  for (const end of ends.splice(0)) await end();
});

/**
 * Registers the end of the scene at once, so it is cleaned up even when the test fails halfway.
 * `stored` gives null for a key that was never written.
 */
function setUp(shop: SampleCatalog) {
  const scene = createReplicaScene(shop);
  ends.push(scene.end);
  const stored = async (key: string) => JSON.parse((await scene.storage.read(key)) ?? 'null');
  return { ...scene, shop, stored };
}

test('a catalog is stored page by page with its models and categories', async () => {
  const shop = new SampleCatalog(50).addModels(3, [sampleModel(3, 100), sampleModel(3, 101)]);
  const { replica, clock, stored, storage } = setUp(shop);
  await storage.write(dirtyMarkKey, 'mark');
  shop.products[49] = sampleProduct(50, { is_in_stock: false });
  expect(await replica.synchronize()).toBe(true);
  expect(replica.outcome).toBe('committed');
  // Page 1 is not fetched again for its chapter, which only adds the models of product 3. The 1 at
  // the end is the second look that `_confirm` takes before the commit.
  expect(shop.reads).toEqual([1, 'm3', 2, 3, 1]);
  // Comparing the text and not the object fixes the order of the keys too. The token is the mark
  // that was in storage before the run began.
  expect(JSON.stringify(await stored(snapshotPointerKey))).toBe(
    JSON.stringify({
      revision: 'r1',
      total: 50,
      complete: true,
      models_complete: true,
      taxonomy_requested: true,
      taxonomy_complete: true,
      model_parent_count: 1,
      model_count: 2,
      at: clock.now(),
      pages: [1, 2, 3].map((page) => snapshotPageKey('r1', page)),
      dirty_token: 'mark',
    }),
  );
  const first = await stored(snapshotPageKey('r1', 1));
  expect(Object.keys(first)).toEqual(['items', 'revision', 'taxonomy_snapshot', 'models', 'pagination']);
  expect(first).toMatchObject({
    items: shop.products.slice(0, 24),
    taxonomy_snapshot: { revision: 'r1', complete: true, terms: shop.terms },
    models: { 3: { parent_id: 3, items: [{ id: 100 }, { id: 101 }] } },
    pagination: { page: 1, per_page: 24, total: 50, has_more: true },
  });
  const last = await stored(snapshotPageKey('r1', 3));
  // Only the first page carries the tree, and a page without variable products has no `models` key
  // at all, not an empty one.
  expect(Object.keys(last)).toEqual(['items', 'revision', 'pagination']);
  // 48 products fill the first two pages, so product 50 is the second item of page 3.
  expect(last.items[1]).toMatchObject({ id: 50, prices: { price: '' }, modified_at: null });
});

test.each([0, 24, 48])('a catalog of %i products ends where it should', async (count) => {
  const { replica, shop } = setUp(new SampleCatalog(count));
  expect(await replica.synchronize()).toBe(true);
  // An empty catalog still has a first page: 0 products give 1 + 1 reads, 24 give 1 + 1 and 48
  // give 2 + 1.
  expect(shop.reads).toHaveLength(Math.max(1, count / 24) + 1);
  expect(await replica.verifiedStatus()).toMatchObject({ products: count, fresh: true });
});

/**
 * Spoils page 2 unless told otherwise, so the run has already accepted page 1 and fails on the
 * way. With `at` 1 the very first answer is bad, and there is nothing yet to compare it with.
 */
const page =
  (change: Partial<CatalogPage>, at = 2) =>
  (shop: SampleCatalog) => {
    shop.spoilPage = (answer, number) => (number === at ? { ...answer, ...change } : answer);
  };
const models = (change: JsonObject) => (shop: SampleCatalog) => {
  shop.spoilModels = (answer) => ({ ...answer, ...change });
};
/**
 * Rejects every attempt at page 2, so asking again does not help. Page 1 still arrives.
 */
const failure = (error: Error) => (shop: SampleCatalog) => {
  shop.spoilPage = (answer, number) => (number === 2 ? Promise.reject(error) : answer);
};
/**
 * Gives the change back untouched; it only lets such a row read like those made by the other
 * helpers.
 */
const catalog = (change: (shop: SampleCatalog) => void) => change;

// A row without a fourth value expects `validation` to be undefined. A revision or total that
// differs from page 1 means that the shop has moved on, which counts as passing; one that is
// missing or malformed is an invalid answer, because `readPage` checks the form before it
// compares. A total of 48,001 makes 2001 pages of 24.
test.each<[string, (shop: SampleCatalog) => void, string, string?]>([
  ['a page from a cache', page({ cached: true }), 'transientFailure'],
  ['another revision on the way', page({ revision: 'r2' }), 'transientFailure'],
  ['another total on the way', page({ total: 47 }), 'transientFailure'],
  ['no revision', page({ revision: undefined }), 'invalidResponse', 'metadata'],
  ['an impossible revision', page({ revision: 'r 1' }, 1), 'invalidResponse', 'metadata'],
  ['a negative total', page({ total: -1 }, 1), 'invalidResponse', 'metadata'],
  ['too few products', page({ products: [] }), 'invalidResponse', 'pagination'],
  ['an endless list', page({ hasMore: true }), 'invalidResponse', 'pagination'],
  [
    'a product twice',
    catalog((shop) => void (shop.products[30] = sampleProduct(1))),
    'invalidResponse',
    'productIdentity',
  ],
  ['models that are not all there', models({ complete: false }), 'invalidResponse', 'models'],
  ['models from a cache', models({ cached: true }), 'invalidResponse', 'models'],
  ['models of another revision', models({ revision: 'r2' }), 'invalidResponse', 'models'],
  ['miscounted models', models({ total: 3 }), 'invalidResponse', 'models'],
  [
    'another count than the product says',
    catalog((shop) => void Object.assign(shop.products[2] ?? {}, { variation_count: 3 })),
    'invalidResponse',
    'models',
  ],
  [
    'a model of another product',
    catalog((shop) => shop.addModels(3, [sampleModel(4, 100)])),
    'invalidResponse',
    'modelIdentity',
  ],
  [
    'one model under two products',
    catalog((shop) => shop.addModels(5, [sampleModel(5, 100)])),
    'invalidResponse',
    'modelIdentity',
  ],
  [
    'a model that is a product too',
    catalog((shop) => shop.addModels(3, [sampleModel(3, 40)])),
    'invalidResponse',
    'overlap',
  ],
  ['an answer that is no JSON', failure(new FormatError('x')), 'invalidResponse', 'payload'],
  ['an answer of another shape', failure(new TypeError('x')), 'invalidResponse', 'payload'],
  ['a busy shop', failure(new StoreException(503)), 'transientFailure'],
  ['a refusal', failure(new StoreException(401)), 'invalidResponse'],
  ['another shopper', failure(new CatalogQueryCancelled()), 'superseded'],
  [
    'a page that is too large',
    catalog((shop) => void Object.assign(shop.products[0] ?? {}, { description: 'x'.repeat(1_572_864) })),
    'capacityExceeded',
  ],
  ['too many pages', page({ total: 48_001 }, 1), 'capacityExceeded'],
  [
    'other products when the first page is read again',
    (shop) => {
      // The first reading of page 1 must stay whole, so the list of reads tells the two apart. The
      // second has the same products in reverse, with count and `hasMore` unchanged: only the
      // comparison of ids place by place notices it.
      shop.spoilPage = (answer, number) =>
        number === 1 && shop.reads.length > 1
          ? { ...answer, products: answer.products.toReversed() }
          : answer;
    },
    'transientFailure',
  ],
])('%s leaves the stored catalog as it was', async (_, spoil, outcome, issue) => {
  const shop = new SampleCatalog(48).addModels(3, [sampleModel(3, 100), sampleModel(3, 101)]);
  const { replica, stored } = setUp(shop);
  await replica.synchronize();
  const before = await stored(snapshotPointerKey);
  // The row that spoils the second look at page 1 counts from here; with the reads of the first
  // run still listed, it would spoil the first look as well.
  shop.reads.length = 0;
  spoil(shop);
  // The snapshot is young and its mark unchanged, so without force the run would end as fresh
  // before it met the spoiled answer.
  expect(await replica.synchronize(undefined, true)).toBe(false);
  expect([replica.outcome, replica.validation]).toEqual([outcome, issue]);
  expect(await stored(snapshotPointerKey)).toEqual(before);
  // Product 30 lies on page 2, so this also shows that the later pages of the old snapshot are
  // still there.
  expect(await replica.page(new CatalogQuery({ search: 'board 30' }), 1)).toContain('"id":30');
});

test.each<[string, (shop: SampleCatalog) => void]>([
  ['a cycle', (shop) => void (shop.terms = [...shop.terms, { id: 4, parent: 5 }, { id: 5, parent: 4 }])],
  ['a parent that is missing', (shop) => void (shop.terms = [...shop.terms, { id: 4, parent: 9 }])],
  ['a category twice', (shop) => void (shop.terms = [...shop.terms, { id: 2, parent: 0 }])],
  [
    'a product in an unknown category',
    (shop) => void (shop.products[1] = sampleProduct(2, { category_ids: [9] })),
  ],
  ['a tree on a later page', page({ taxonomySnapshot: {} })],
  [
    'a product that has moved',
    (shop) => {
      // The earlier function is kept and called, so this row only adds the move to what the shop
      // answers anyway.
      const { spoilPage } = shop;
      shop.spoilPage = (answer, number) => {
        // Page 1 was read before the move and is read again after it. Its ids are the same, so the
        // reading stands, but the category fingerprint differs and the tree is distrusted.
        if (number === 2) shop.products[0] = sampleProduct(1, { category_ids: [3] });
        return spoilPage(answer, number);
      };
    },
  ],
])('with %s the catalog is stored, but not its categories', async (_, spoil) => {
  const shop = new SampleCatalog(30);
  spoil(shop);
  const { replica, stored } = setUp(shop);
  expect(await replica.synchronize()).toBe(true);
  expect(await stored(snapshotPointerKey)).toMatchObject({ taxonomy_complete: false });
  // Without a trusted tree a question about a category gets no answer from the replica, while a
  // search still does.
  expect(await replica.page(new CatalogQuery({ category: 2 }), 1)).toBeUndefined();
  expect(await replica.page(new CatalogQuery({ search: 'board' }), 1)).toBeDefined();
});

test('a young and unchanged catalog is not read again', async () => {
  const { replica, clock, shop, storage } = setUp(new SampleCatalog(3));
  const reads = async (force = false) => {
    shop.reads.length = 0;
    expect(await replica.synchronize(undefined, force)).toBe(true);
    return shop.reads.length;
  };
  // Three products fit on one page: one read for it and one to confirm it.
  expect(await reads()).toBe(2);
  clock.setWallClock(clock.now() + 5 * hour);
  expect(await reads()).toBe(0);
  expect(replica.outcome).toBe('fresh');
  expect(await reads(true)).toBe(2);
  // The forced run has just renewed the snapshot, so its age is now exactly six hours, which is no
  // longer young.
  clock.setWallClock(clock.now() + 6 * hour);
  expect(await reads()).toBe(2);
  // The snapshot now seems to come from the future. A negative age does not count as young, so it
  // is read again.
  clock.setWallClock(clock.now() - 1);
  expect(await reads()).toBe(2);
  // The snapshot is young and page 1 would match, yet this mark is not dispelled by one page: that
  // would have cost a single read.
  await storage.write(dirtyMarkKey, 'changed');
  expect(await reads()).toBe(2);
});

test.each([
  ['an outage', 1],
  ['an outage, a restart', 1],
  ['an outage, a renewal, an outage, a restart, an outage', 1],
  ['an outage, six hours, a renewal, an outage', 1],
  ['a change', 3],
  ['a change, an outage', 3],
  ['a change, a restart, an outage', 3],
  ['an outage, a change', 3],
  ['an outage, another revision', 3],
  ['an outage, another total', 3],
  ['an outage, six hours', 3],
])('after %s a stored catalog is renewed with %i reads', async (events, reads) => {
  const { clock, shop, start } = setUp(new SampleCatalog(30));
  let replica = start();
  const happen: Record<string, () => unknown> = {
    'an outage': () => replica.observeFreshRevision(undefined),
    'a renewal': () => replica.synchronize(),
    'a change': () => replica.invalidate(),
    'a restart': async () => {
      await replica.verifiedStatus(); // every mark is written by then
      replica = start();
    },
    'another revision': () => {
      shop.revision = 'r2';
    },
    'another total': () => shop.products.push(sampleProduct(31)),
    'six hours': () => clock.setWallClock(clock.now() + 6 * hour),
  };
  await replica.synchronize();
  for (const event of events.split(', ')) {
    clock.setWallClock(clock.now() + 1);
    await happen[event]?.();
  }
  expect(await replica.verifiedStatus()).toMatchObject({ fresh: false });
  shop.reads.length = 0;
  expect(await replica.synchronize()).toBe(true);
  expect(await replica.verifiedStatus()).toMatchObject({ fresh: true });
  // The second call must find everything fresh and add no read, so the count below belongs to the
  // first one alone.
  await replica.synchronize();
  expect([replica.outcome, shop.reads.length]).toEqual(['fresh', reads]);
});

test('a read that dies on the way is asked for again, and each page comes once', async () => {
  const { replica, shop } = setUp(new SampleCatalog(100));
  let reads = 0;
  const arrived: number[] = [];
  shop.spoilPage = (answer, number) => {
    // Counts all reads, repeated ones too. Six pages have to arrive, so the third and the sixth of
    // eight reads are lost.
    if (++reads % 3 === 0) throw new ConnectionError('The line broke');
    arrived.push(number);
    return answer;
  };
  expect(await replica.synchronize()).toBe(true);
  // Sorted, because a page that is asked for again may arrive after its neighbours. Page 1 stands
  // twice for the confirmation.
  expect(arrived.toSorted()).toEqual([1, 1, 2, 3, 4, 5]);
});

test('a catalog that will not fit is known after a few pages', async () => {
  const long = { description: 'x'.repeat(30_000) };
  const { replica, shop, clock } = setUp(
    new SampleCatalog(Array.from({ length: 1200 }, (_, at) => sampleProduct(at + 1, long))),
  );
  const readsAfterChange = async () => {
    replica.invalidate();
    shop.reads.length = 0;
    clock.setWallClock(clock.now() + 1);
    await replica.synchronize();
    return [replica.outcome, shop.reads.length];
  };
  // A page takes about 720,000 bytes, and fifty of them are too much. Page 1 and the seven probes,
  // pages 6, 13, 19, 25, 31, 38 and 44, all say so, which makes eight reads.
  expect(await readsAfterChange()).toEqual(['capacityExceeded', 8]);
  shop.products.length = 600;
  // The change lifts the block that the last outcome left. Half the catalog fits: 25 pages and the
  // confirmation.
  expect(await readsAfterChange()).toEqual(['committed', 26]);
});

test.each([
  ['a few very long pages', [1, 6, 7, 13, 14, 19, 21], 58_000],
  ['long pages in front', Array.from({ length: 30 }, (_, at) => at + 1), 37_000],
])('%s do not keep a catalog from the phone that has room for it', async (_, long, length) => {
  const { replica, shop } = setUp(
    new SampleCatalog(
      Array.from({ length: 1200 }, (_, at) => {
        // Turns the place in the list into a page number from 1: places 0 to 23 are page 1, place
        // 24 begins page 2.
        const isLong = long.includes(Math.floor(at / 24) + 1);
        return sampleProduct(at + 1, { description: 'x'.repeat(isLong ? length : 5000) });
      }),
    ),
  );
  expect(await replica.synchronize()).toBe(true);
  // Probing stops at the first short page, page 25 in the first row and page 31 in the second.
  // Pages that were probed wait in the queue and are not read again, so fifty pages and the
  // confirmation remain.
  expect(shop.reads).toHaveLength(51);
});

test('one page that is too long is read again when the catalog has changed', async () => {
  const { replica, shop, clock } = setUp(new SampleCatalog(48));
  shop.products[30] = sampleProduct(31, { description: 'x'.repeat(1_572_864) });
  expect(await replica.synchronize()).toBe(false);
  expect(replica.outcome).toBe('capacityExceeded');
  shop.products[30] = sampleProduct(31);
  clock.setWallClock(clock.now() + 1);
  // A page that is too large blocks the calendar, and no waiting lifts that; the change does.
  replica.invalidate();
  expect(await replica.synchronize()).toBe(true);
});

test('a change of the catalog during a run ends it; a change during the commit makes the result stale', async () => {
  const { replica, clock, shop, stored, storage, start } = setUp(new SampleCatalog(100));
  shop.spoilPage = (answer, number) => {
    if (number === 3) replica.invalidate();
    return answer;
  };
  expect(await replica.synchronize()).toBe(false);
  expect(replica.outcome).toBe('superseded');
  // The quick first page raises the pages under way from three to four, so page 4 may have been
  // asked for already, but page 5 comes after the change.
  expect(shop.reads).not.toContain(5);
  expect(await stored(snapshotPointerKey)).toBeNull();

  shop.spoilPage = (answer) => answer;
  clock.setWallClock(clock.now() + 1);
  // Inherits everything from the real storage except the commit, which first succeeds and then
  // lets the catalog change. `second` is declared further down, but is only touched once its run
  // commits.
  const late: CatalogStorage = Object.assign(Object.create(storage), {
    commitSnapshot: async (...commit: Parameters<CatalogStorage['commitSnapshot']>) => {
      const committed = await storage.commitSnapshot(...commit);
      second.invalidate();
      return committed;
    },
  });
  const second = start(late);
  expect(await second.synchronize()).toBe(false);
  expect(second.outcome).toBe('superseded');
  // The snapshot was stored in spite of the outcome. It carries the mark from before the change,
  // so it can be used but is not taken for fresh.
  expect(await second.verifiedStatus()).toMatchObject({ products: 100, fresh: false });
});

test('a storage that refuses is tried again later', async () => {
  const { shop, storage, start } = setUp(new SampleCatalog(3));
  const failing = (change: Partial<CatalogStorage>) => start(Object.assign(Object.create(storage), change));
  const failed = () => Promise.reject(new ConnectionError('The host is gone'));
  // One storage declines the commit after the whole reading, the other fails at the first read.
  // Both count as a passing failure, with the first wait of one minute.
  for (const replica of [failing({ commitSnapshot: async () => false }), failing({ read: failed })]) {
    expect(await replica.synchronize()).toBe(false);
    expect([replica.outcome, replica.retryAfter]).toEqual(['storageFailure', 60_000]);
  }
  const unreadable = failing({ snapshotStamp: failed });
  await expect(unreadable.verifiedStatus()).rejects.toThrow(ConnectionError);
  // The status passes the error on, but a shopper's question is only left unanswered.
  expect(await unreadable.page(new CatalogQuery({ search: 'board' }), 1)).toBeUndefined();

  const replica = failing({ write: failed });
  replica.invalidate();
  shop.reads.length = 0;
  expect(await replica.synchronize()).toBe(false);
  // The mark of the change cannot be written, so the run ends before it asks the shop for
  // anything.
  expect([replica.outcome, shop.reads]).toEqual(['storageFailure', []]);
});
