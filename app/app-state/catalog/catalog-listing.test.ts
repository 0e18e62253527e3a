/*
 * Checks what the listing shows while its reads are still open, are overtaken or fail. Each test
 * builds its own scene, starts a read without awaiting it, and later hands over the answer through
 * a question's `give`. What happens between those two steps is mostly the point: a change of the
 * catalog, another session, a newer read or a replaced listing. The outcome is read from the rows,
 * the listing's state and the calls the scene has recorded.
 */
import { describe, expect, test } from 'vitest';
import { settle } from '../../base/fake-clock.testing.ts';
import { CatalogFilterUnavailable, CatalogQueryCancelled } from '../../data/catalog-read-errors.ts';
import { StoreException } from '../../data/store-exception.ts';
import { CatalogFeature } from '../../domain/catalog-feature.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { ListingScene, page, product } from './listing-scene.testing.ts';

const led = new CatalogQuery({ search: 'led' });

test('the same listing keeps its rows while it is read again; another one begins with what is known of it', async () => {
  const scene = new ListingScene({ firstPage: [product(1)] });
  expect(scene.ids).toBe('1');
  await scene.open(page([1, 2]));
  // Not awaited, because the read stays open until `give` answers it and the state in between is
  // what is checked.
  void scene.listing.refresh();
  expect([scene.ids, scene.listing.state.loading]).toEqual(['1,2', true]);
  await scene.question.give(page([2, 3]));
  expect([scene.ids, scene.listing.state.loading]).toEqual(['2,3', false]);

  // Two sources know product 7: the kept first page and the memory. The row must carry the name
  // from the memory, and kept rows count neither as a loaded page nor towards a total.
  scene.firstPages.set(led.key, [product(7)]);
  scene.memory.remember([product(7, { name: 'New' })]);
  void scene.listing.refresh(led);
  expect(scene.listing.state).toMatchObject({ total: undefined, loadedPages: 0, hasMore: false });
  expect(scene.listing.state.products.map(({ id, name }) => [id, name])).toEqual([[7, 'New']]);
});

test('a search without kept rows shows what this phone finds until the shop answers', async () => {
  const scene = new ListingScene();
  // Pages are filed under the query's key, a space and the page number. The doubled 4 must come
  // out as one row.
  scene.pages.set(`${led.key} 1`, page([4, 4, 5], { cached: true, local: true }));
  void scene.listing.refresh(led);
  await settle();
  expect([scene.ids, scene.listing.state.localResults]).toEqual(['4,5', true]);
  await scene.question.give(page([5, 6]));
  expect([scene.ids, scene.listing.state.localResults]).toEqual(['5,6', false]);
});

test('the newest request wins, whichever answer comes last', async () => {
  const scene = new ListingScene();
  void scene.listing.refresh(led);
  void scene.listing.refresh(CatalogQuery.all);
  // Questions stand in the order they were asked. The older answer changes neither the rows nor
  // `loading`, since the newer read is still open.
  const [older, newer] = scene.questions;
  await older?.give(page([1]));
  expect([scene.ids, scene.listing.state.loading]).toEqual(['', true]);
  await newer?.give(page([2]));
  expect([scene.ids, scene.listing.state.loading]).toEqual(['2', false]);
});

// Row 9 outlives the dropped answer in both cases. Only the changed catalog leads to another read
// of the listing; the new session records no call.
test.each<[string, (scene: ListingScene) => void, readonly string[]]>([
  ['the catalog has changed', (scene) => scene.memory.outdate(), ['read listing']],
  ['somebody else is signed in', (scene) => (scene.session = 'b'), []],
])('an answer is dropped when %s meanwhile', async (_, disturb, calls) => {
  const scene = new ListingScene({ firstPage: [product(9)] });
  void scene.listing.refresh();
  // Must come after the refresh has begun and before its answer, or there would be nothing to
  // overtake.
  disturb(scene);
  await scene.question.give(page([1]));
  expect([scene.ids, scene.listing.state.loading, scene.calls]).toEqual(['9', false, calls]);
});

test('an empty list never passes for the truth: it takes the answer, or asks for the new shopper', async () => {
  const scene = new ListingScene();
  void scene.listing.refresh();
  scene.session = 'b';
  // With no rows to fall back on, dropping the old shopper's answer must not end the loading: a
  // further question is open and is answered below.
  await scene.question.give(page([1]));
  expect([scene.ids, scene.listing.state.loading]).toEqual(['', true]);
  scene.memory.outdate();
  // Unlike the case with row 9, an outdated answer is shown here because the list is empty, and
  // the listing is still read again afterwards.
  await scene.question.give(page([2]));
  expect([scene.ids, scene.listing.state.loading]).toEqual(['2', false]);
  expect(scene.calls).toContain('read listing');
});

test('after a change nothing is read twice when the whole listing has been read already', async () => {
  const scene = new ListingScene();
  void scene.listing.refresh();
  scene.memory.outdate();
  // The mark is taken after the change, so these rows already cover it. The late 9 is therefore
  // dropped without asking for another read.
  scene.listing.replace([page([1])], scene.marks.now());
  await scene.question.give(page([9]));
  expect([scene.ids, scene.calls]).toEqual(['1', []]);
});

describe('when the shop does not answer', () => {
  const unreachable = 'دریافت محصولات انجام نشد. اتصال را بررسی کنید.';
  const unknownFilters = 'امکان بررسی دقیق این فیلترها وجود ندارد. فیلترها را تغییر دهید.';
  // Columns are the rows shown before, the failure, and the state expected after it. The same 503
  // gives a message only when there are no rows, and only the 503 cases count as offline.
  test.each([
    ['rows stay and say nothing', [1], new StoreException(503), { offline: true, message: undefined }],
    ['an empty list says why', [], new StoreException(503), { offline: true, message: unreachable }],
    [
      'filters are to blame',
      [],
      new CatalogFilterUnavailable(),
      { offline: false, message: unknownFilters, filterUnavailable: true, hasMore: false },
    ],
    ['a read that was given up is no failure', [], new CatalogQueryCancelled(), { offline: false }],
  ])('%s', async (_, shown, failure, expected) => {
    const scene = new ListingScene({ firstPage: shown.map((id) => product(id)) });
    void scene.listing.refresh();
    await scene.question.give(failure);
    expect(scene.listing.state).toMatchObject({ ...expected, loading: false });
    expect(scene.ids).toBe(shown.join());
  });

  test('a list that is truly empty says so, and not what went wrong before', async () => {
    const scene = new ListingScene();
    void scene.listing.refresh(led);
    await scene.question.give(new StoreException(503));
    // The failure before has set a message, which an empty but successful answer has to clear.
    scene.listing.replace([page([])], scene.marks.now());
    expect(scene.listing.state).toMatchObject({ products: [], offline: false, message: undefined });
  });

  test('a search in which this phone has found nothing does not become a failed one', async () => {
    const scene = new ListingScene();
    const nothing = page([], { cached: true, local: true, hasMore: false, total: 0 });
    await scene.open(nothing);
    // Rows are empty and the listing is offline, which elsewhere brings a message. Here the empty
    // page is the phone's own result, so none appears.
    scene.listing.stayOffline(scene.marks.now(), { page: nothing, photoFallback: false });
    expect(scene.listing.state).toMatchObject({ offline: true, localResults: true, message: undefined });
  });

  test('filters are to blame, also while the catalog changes', async () => {
    const scene = new ListingScene();
    void scene.listing.refresh();
    // A change would normally make the answer obsolete, but a failure caused by the filters is
    // reported all the same.
    scene.memory.outdate();
    await scene.question.give(new CatalogFilterUnavailable());
    expect(scene.listing.state).toMatchObject({ message: unknownFilters, filterUnavailable: true });
  });

  test('what a sale has overtaken still tells whether the shop answers', async () => {
    const scene = new ListingScene({ firstPage: [product(9)] });
    // The order matters: the first round sets `offline`, so the second proves that a fresh answer
    // takes it back even though the catalog changed meanwhile.
    for (const cached of [true, false]) {
      void scene.listing.refresh();
      scene.memory.outdate();
      await scene.question.give(page([1], { cached }));
      expect(scene.listing.state.offline).toBe(cached);
    }
  });

  test('the account is asked again as soon as the shop is back', async () => {
    const scene = new ListingScene();
    await scene.open(page([1], { cached: true }));
    expect(scene.listing.state.offline).toBe(true);
    void scene.listing.refresh();
    await scene.question.give(page([1]));
    // The calls cover both reads, so the collections are asked for once and not for the cached
    // answer as well.
    expect(scene.calls).toEqual(['revision r1', 'collections']);
  });
});

describe('the next page', () => {
  test('shows what is known of it, then takes its place without repeating a row', async () => {
    const scene = new ListingScene();
    const { listing } = scene;
    // Nothing has been loaded yet, so there is no next page to ask for.
    await listing.loadMore();
    expect(scene.questions).toEqual([]);
    await scene.open(page([1, 2]));
    scene.pages.set(`${listing.state.query.key} 2`, page([2, 3], { cached: true }));
    void listing.loadMore();
    // A second call during the first adds no question: the two counted below are the opening read
    // and one for page 2.
    void listing.loadMore();
    await settle();
    expect(listing.visibleProducts.map(({ id }) => id)).toEqual([1, 2, 3]);
    expect([scene.questions.length, scene.question.page]).toEqual([2, 2]);
    // 2 is already on page 1 and 3 comes twice, so 1,2 and 2,3,3,4 make 1,2,3,4.
    await scene.question.give(page([2, 3, 3, 4], { hasMore: false }));
    expect(scene.ids).toBe('1,2,3,4');
    expect(listing.state).toMatchObject({ loadedPages: 2, hasMore: false, loadingMore: false, total: 90 });
    // With no preview left over, both are the very same array and not merely equal ones.
    expect(listing.visibleProducts).toBe(listing.state.products);
  });

  test('counts once when the listing was read anew meanwhile', async () => {
    const scene = new ListingScene();
    await scene.open(page([1]));
    void scene.listing.loadMore();
    scene.listing.replace([page([1])], scene.marks.now());
    void scene.listing.loadMore();
    // The first question belongs to the opening read. The other two both ask for page 2, yet it
    // must count once: two loaded pages, not three.
    const [, first, second] = scene.questions;
    await first?.give(page([2]));
    await second?.give(page([2]));
    expect([scene.ids, scene.listing.state.loadedPages]).toEqual(['1,2', 2]);
  });

  test('fails quietly', async () => {
    const scene = new ListingScene();
    await scene.open(page([1]));
    void scene.listing.loadMore();
    await scene.question.give(new StoreException(500));
    // The failed page is not counted, so `loadedPages` stays at 1.
    expect(scene.listing.state).toMatchObject({ offline: true, loadingMore: false, loadedPages: 1 });
  });
});

test('photos: the shop can not judge them, so all products are read and judged here', async () => {
  const scene = new ListingScene({ photoExploration: true });
  expect(scene.listing.state.query.requiresBrowsePhoto).toBe(true);
  void scene.listing.refresh();
  // An empty answer with partial coverage makes the listing ask again without filters, so
  // `question` is a different one from here on.
  await scene.question.give({ products: [], hasMore: false, partialCoverage: true });
  expect(scene.question.query.filters.active).toBe(false);
  // Product 2 has no picture and is sorted out on this side, which leaves only 1.
  await scene.question.give({ products: [product(1), product(2, { card_image: null })], hasMore: true });
  expect(scene.ids).toBe('1');
  expect(scene.listing.state).toMatchObject({
    photoFallback: true,
    partialPhotoCoverage: true,
    total: undefined,
  });
  // Further pages keep to the fallback and are asked for without the photo filter too.
  void scene.listing.loadMore();
  expect(scene.question.query.filters.features.has(CatalogFeature.images)).toBe(false);
});

test('without a photo filter products with a photo come first', async () => {
  const scene = new ListingScene();
  // A placeholder picture counts as no photo. Within both groups the given order is kept: 2,4 and
  // then 1,3.
  const blank = { card_image: { src: 'https://m.example/WooCommerce-placeholder.png' } };
  await scene.open({ ...page([]), products: [product(1, blank), product(2), product(3, blank), product(4)] });
  expect(scene.ids).toBe('2,4,1,3');
});

test('what has not changed stays the same object, so that no tile is drawn again', async () => {
  const scene = new ListingScene({ firstPage: [product(1), product(2)] });
  const before = scene.listing.state.products;
  void scene.listing.refresh();
  await scene.question.give(page([1, 2]));
  // Compares identity: an answer with equal products must leave the array itself in place.
  expect(scene.listing.state.products).toBe(before);
  scene.memory.remember([product(2, { name: 'Other' })]);
  const after = scene.listing.state.products;
  // Only the renamed product is replaced; its neighbour remains the same object.
  expect([after[0] === before[0], after[1]?.name]).toEqual([true, 'Other']);
});
