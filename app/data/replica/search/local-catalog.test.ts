/*
 * Tests that a stored catalog answers searches, filters, sorting and paging, and gives no answer
 * where it can not be exact. Most tests go through `setUp`, which synchronises a sample shop into
 * a real database, so that reading, storing, checking and indexing all take part. Its `ask`
 * returns the ids in order, an empty text for no hits and `undefined` for no answer, and the tests
 * lean on that difference. The last test leaves storage out: it feeds random shops straight to a
 * `LocalCatalog` and compares the rows with those of `plainAnswer`, which scans product by
 * product.
 */
import * as fc from 'fast-check';
import { afterEach, expect, test } from 'vitest';
import { type JsonObject, objectMap } from '../../../base/json.ts';
import { localText } from '../../../base/local-text.ts';
import { CatalogFeature } from '../../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../../domain/catalog-filters.ts';
import { CatalogQuery, type CatalogSort } from '../../../domain/catalog-query.ts';
import { Product } from '../../../domain/product.ts';
import { snapshotPageKey, snapshotPointerKey } from '../../catalog-storage.ts';
import { createReplicaScene } from '../replica-scene.testing.ts';
import { SampleCatalog, sampleModel, sampleProduct } from '../sample-catalog.testing.ts';
import { LocalCatalog } from './local-catalog.ts';
import { searchableText, searchTokens, wordPattern } from './search-text.ts';
import { questionOf } from './snapshot-index.ts';

const ends: (() => Promise<void>)[] = [];
afterEach(async () => {
  // `splice(0)` empties the list as it hands the entries over, so a scene is not ended again after
  // the next test.
  for (const end of ends.splice(0)) await end();
});

/**
 * Registers the end of the scene before it synchronises, so the database and its folder are
 * removed even if that first step fails. Changes to the shop's products must be made before this
 * call, or be followed by another synchronisation, to reach the stored catalog.
 */
async function setUp(shop: SampleCatalog) {
  const scene = createReplicaScene(shop);
  ends.push(scene.end);
  expect(await scene.replica.synchronize()).toBe(true);
  /** The ids on a page, with the matched model behind a colon. */
  const ask = async (choices: ConstructorParameters<typeof CatalogQuery>[0], page = 1) => {
    const text = await scene.replica.page(new CatalogQuery(choices), page);
    const items: JsonObject[] | undefined = text && JSON.parse(text).items;
    return items
      ?.map(({ id, matched_variation_id: model }) => (model ? `${id}:${model}` : `${id}`))
      .join(' ');
  };
  return { ...scene, shop, ask };
}

/**
 * Ids count from 1 in the order of the names, and the codes follow them as S1, S2 and so on.
 * Searches see these codes too, so a digit in a question can hit a product whose name does not
 * have it.
 */
function named(...names: string[]): SampleCatalog {
  return new SampleCatalog(names.map((name, index) => sampleProduct(index + 1, { name })));
}

test('finds words however they are written', async () => {
  const { ask } = await setUp(named('برد آردوینو کوچک', 'Sensor 2.3 volt', 'LED ۱۲ ولت', 'S9'));
  // The question has the Arabic forms of two letters where the name has the Persian ones, and
  // spaces around it; neither may matter.
  expect(await ask({ search: ' آردوينو كوچك ' })).toBe('1');
  // Tokens may lie within words and apart from each other: "ensor" and "3" are both parts of
  // "Sensor 2.3 volt".
  for (const search of ['2/3', '2٫3', '۲٫۳', 'SENS', 'ensor 3']) expect(await ask({ search })).toBe('2');
  expect(await ask({ search: '12' })).toBe('3');
  expect(await ask({ search: '٣' })).toBe('2 3'); // the code of the third product is S3
  // Each word is in some product, but no product has both, so the answer is empty and not
  // `undefined`.
  expect(await ask({ search: 'sensor led' })).toBe('');
});

test('a model that was meant comes with its product', async () => {
  const shop = named('Relay', 'Relay board', 'Plain').addModels(1, [
    sampleModel(1, 10, { name: 'Relay 5V', sku: 'R-5', is_in_stock: false }),
    sampleModel(1, 11, { name: 'Relay 12V red', sku: 'R-12' }),
    sampleModel(1, 12, { name: 'Relay 12V blue', sku: 'R-12-B' }),
  ]);
  const { ask } = await setUp(shop);
  // Both products have the word in their own names, so no model is named, although the models of
  // the first one match as well.
  expect(await ask({ search: 'relay' })).toBe('1 2');
  expect(await ask({ search: 'r-12' })).toBe('1:11'); // the exact code goes before the word
  // Models 11 and 12 both fit, and neither has this as its code, so the product comes without a
  // model. Adding "blue" in the next question leaves only 12.
  expect(await ask({ search: '12v relay' })).toBe('1');
  expect(await ask({ search: '12v blue' })).toBe('1:12');
  expect(await ask({ search: 'r-5' })).toBe('1:10');
  expect(await ask({ search: '2v re' })).toBe('1'); // found, but only within words
  // Product 1 is in stock, but only its model 10 has this code, and that one is sold out.
  expect(await ask({ search: 'r-5', inStock: true })).toBe('');
});

test('a stored catalog is sorted, searched and cut into pages as the shop does it', async () => {
  const names = ['b', 'Ac', 'ab', 'ab', ...Array.from({ length: 30 }, (_, index) => `z${index + 10}`)];
  const shop = named(...names);
  Object.assign(shop.products[1] ?? {}, { category_ids: [1, 3] });
  Object.assign(shop.products[2] ?? {}, { category_ids: [3] });
  const { replica, ask } = await setUp(shop);
  // Equal names go by id, so 3 comes before 4, and "Ac" sorts between "ab" and "b" because case
  // does not count.
  expect((await ask({ orderBy: 'title', order: 'asc' }))?.slice(0, 9)).toBe('3 4 2 1 5');
  // Of 34 products the first page takes ids 34 to 11. Descending order is the exact reverse of
  // ascending, ties included, so 4 now comes before 3.
  expect(await ask({ orderBy: 'title', order: 'desc' }, 2)).toBe('10 9 8 7 6 5 1 2 4 3');
  expect(await ask({ category: 3 })).toBe('2 3');
  // Product 2 is in category 1 itself, while 1, 4 and 5 get there through its child 2. Product 3
  // is only in category 3 and is missing.
  expect((await ask({ category: 1 }))?.slice(0, 7)).toBe('1 2 4 5');
  expect(await ask({ search: 'z', inStock: true }, 2)).toBe('29 30 31 32 33 34');
  const answer = await replica.page(new CatalogQuery({ search: 'z' }), 2);
  const { items, ...rest } = JSON.parse(answer ?? '');
  expect(items[0]).toEqual(shop.products[28]);
  expect(rest).toEqual({
    revision: 'r1',
    local_query: true,
    pagination: { page: 2, per_page: 24, total: 30, has_more: false },
  });
  // The plain catalog is answered with the stored page itself.
  expect(JSON.parse((await replica.page(CatalogQuery.all, 2)) ?? '')).not.toHaveProperty('local_query');
  // The 34 products fill two pages, so there is no stored third one to hand out.
  expect(await replica.page(CatalogQuery.all, 3)).toBeUndefined();
});

test('what can not be answered exactly is not answered', async () => {
  const shop = named('a', 'b');
  // The product without a code is moved to category 3. Questions within category 2 then see only
  // the sound first product, so what makes them unanswerable is the choice itself.
  Object.assign(shop.products[1] ?? {}, { sku: null, category_ids: [3] });
  const { ask } = await setUp(shop);
  for (const choices of [
    { search: 'a' }, // the other product has no code
    { category: 2, search: 'x'.repeat(257) },
    { category: 2, search: 'a '.repeat(17) },
    { category: 2, orderBy: 'relevance', order: 'asc' },
    { category: 2, orderBy: 'price' },
    { category: 9 },
    { category: 2, filters: new CatalogFilters([CatalogFeature.pinout]) },
    { category: 2, filters: new CatalogFilters([], 5, 4) },
  ] satisfies Parameters<typeof ask>[0][]) {
    expect(await ask(choices)).toBeUndefined();
  }
  // The counterpart of the 17 words above: 16 are still answered, so the limit lies exactly
  // between them.
  expect(await ask({ category: 2, search: 'a '.repeat(16) })).toBe('1');
  expect(await ask({ category: 2, search: 'a' }, 0)).toBeUndefined();
});

test('filters look at the models of a product', async () => {
  const price = (amount: string) => ({
    prices: { price: amount, currency_code: 'IRT', currency_minor_unit: 0 },
  });
  const shop = new SampleCatalog([
    sampleProduct(1, { ...price('50'), has_images: true }),
    sampleProduct(2, price('100')),
    sampleProduct(3, { ...price('50'), has_images: false }),
  ]).addModels(2, [sampleModel(2, 10, price('100')), sampleModel(2, 11, price('300'))]);
  const { replica, ask } = await setUp(shop);
  // Product 2 costs 100 itself and is found through its model at 300, the only price between 200
  // and 400.
  expect(await ask({ filters: new CatalogFilters([], 200, 400) })).toBe('2');
  expect(await ask({ filters: new CatalogFilters([CatalogFeature.models]) })).toBe('2');
  // Product 2 does not say whether it has images. One undecided product is enough to leave the
  // whole question without an answer, rather than with a list that may lack it.
  expect(await ask({ filters: new CatalogFilters([CatalogFeature.images]) })).toBeUndefined();
  const answer = await replica.page(new CatalogQuery({ filters: new CatalogFilters([], 10, 60) }), 1);
  expect(JSON.parse(answer ?? '')).toMatchObject({
    items: [{ id: 1 }, { id: 3 }],
    applied_filters: { min_price: '10', max_price: '60' },
  });
});

test('who looks through photos sees only products that have one', async () => {
  const photo = (src: string) => ({ has_images: true, images: [{ src, thumbnail: src }] });
  const shop = new SampleCatalog([
    sampleProduct(1, photo('https://media/a.webp')),
    sampleProduct(2, { has_images: false }),
    sampleProduct(3, photo('https://media/woocommerce-placeholder.png')),
  ]);
  const { ask } = await setUp(shop);
  const filters = new CatalogFilters([CatalogFeature.images]);
  // The filter alone believes `has_images`. With `browsePhotos` the picture itself counts, and the
  // placeholder of product 3 is no photo.
  expect(await ask({ filters })).toBe('1 3');
  expect(await ask({ filters, browsePhotos: true })).toBe('1');
});

test('the models of a product are known too, and other phones get a list of everything with a code', async () => {
  const shop = named('A  b', 'c').addModels(1, [sampleModel(1, 10), sampleModel(1, 11)]);
  const { replica } = await setUp(shop);
  // `complete` is false although all models are listed; `snapshot_complete` is what tells that the
  // stored list is whole.
  expect(await replica.models(1)).toEqual({
    parent_id: 1,
    revision: 'r1',
    total: 2,
    items: shop.models.get(1),
    complete: false,
    cached: true,
    snapshot_complete: true,
    catalog_replica_cached: true,
  });
  expect(await replica.models(2)).toBeUndefined();
  const index = await replica.portableIndex();
  expect(index?.revision).toBe('r1');
  // Models stand right behind their product, and the double space in "A  b" has become a single
  // one.
  expect(index?.rows.map(({ id, code, name }) => `${id} ${code} ${name}`)).toEqual([
    '1 S1 A b',
    '10 S10 Model 10',
    '11 S11 Model 11',
    '2 S2 c',
  ]);
});

test('the checked catalog is used until it is replaced, and let go when idle', async () => {
  const { replica, storage, shop, clock, ask } = await setUp(named('old'));
  let loads = 0;
  const { readSnapshotPages } = storage;
  // The replica holds this same storage object, so replacing the method here counts its loads. The
  // original is called with `storage` as `this`, which it lost when it was taken off the object.
  storage.readSnapshotPages = (keys) => {
    loads++;
    return readSnapshotPages.call(storage, keys);
  };
  // The elements are evaluated from left to right, so `loads` is read after both questions: two
  // questions, one load.
  expect([await ask({ search: 'old' }), await ask({ search: 'new' }), loads]).toEqual(['1', '', 1]);
  replica.invalidate();
  expect(await replica.verifiedStatus()).toMatchObject({ fresh: false });
  // Invalidating makes the catalog stale, not useless: it still answers, and without another load.
  expect([await ask({ search: 'old' }), loads]).toEqual(['1', 1]);
  await clock.advance(300_000);
  expect([await ask({ search: 'old' }), loads]).toEqual(['1', 2]);
  replica.eligible = false;
  expect([await ask({ search: 'old' }), loads]).toEqual(['1', 3]);
  replica.eligible = true;
  // The new shop has the same revision and the same total of one product, so these two can not
  // tell that the catalog has changed.
  shop.products = named('new').products;
  await replica.synchronize(undefined, true);
  expect([await ask({ search: 'old' }), await ask({ search: 'new' }), loads]).toEqual(['', '1', 4]);
});

test.each<[string, (page: JsonObject, pointer: JsonObject) => void]>([
  ['a wrong page size', (page) => void (page.pagination = { ...objectMap(page.pagination), per_page: 25 })],
  ['another revision', (page) => void (page.revision = 'r2')],
  ['a missing product', (page) => void (page.items as JsonObject[]).pop()],
  ['a product twice', (page) => void ((page.items as JsonObject[])[1] = sampleProduct(1))],
  ['models that are not all there', (page) => void (page.models = {})],
  ['no categories', (page) => void delete page.taxonomy_snapshot],
  ['miscounted models', (_, pointer) => void (pointer.model_count = 7)],
  ['pages out of order', (_, pointer) => void (pointer.pages as string[]).reverse()],
])('a stored catalog with %s counts as none', async (_, damage) => {
  // Thirty products make two pages, and the one model gives the model count and the stored models
  // something to be wrong about.
  const shop = new SampleCatalog(30).addModels(2, [sampleModel(2, 100)]);
  const { replica, storage, ask } = await setUp(shop);
  const read = async (key: string) => JSON.parse((await storage.read(key)) ?? '');
  const keys = [1, 2].map((page) => snapshotPageKey('r1', page));
  const [pointer, first, second] = await Promise.all([snapshotPointerKey, ...keys].map(read));
  const write = () =>
    storage.commitSnapshot(
      snapshotPointerKey,
      JSON.stringify(pointer),
      new Map(
        [first, second].map((page, at) => [keys[at] ?? '', new TextEncoder().encode(JSON.stringify(page))]),
      ),
    );
  // The unharmed catalog is written back first. It shows that rewriting alone does no damage, so
  // what fails afterwards fails because of `damage`. Raising `at` makes the pointer differ from
  // the last one even when only a page is changed.
  pointer.at++;
  await write();
  expect(await ask({ search: 'board 12' })).toBe('12');
  damage(first, pointer);
  pointer.at++;
  await write();
  expect(await ask({ search: 'board 12' })).toBeUndefined();
  expect(await replica.models(2)).toBeUndefined();
  expect(await replica.verifiedStatus()).toBeUndefined();
  expect(await replica.portableIndex()).toBeUndefined();
});

/** The rules read plainly, one product after another: what the index must agree with. */
function plainAnswer(shop: SampleCatalog, query: CatalogQuery): string[] {
  const tokens = searchTokens(query.search);
  // Tokens must all be in the text of one product or of one model; they are never gathered from
  // both.
  const holds = (product: Product) => tokens.every((token) => searchableText(product).includes(token));
  const rows: { product: Product; model: number | undefined }[] = [];
  for (const product of shop.products.map(Product.fromJson)) {
    if (query.inStock && !product.inStock) continue;
    let model: number | undefined;
    // Models are looked at only when the product does not match by itself, so a match of its own
    // never names a model.
    if (!holds(product)) {
      const models = (shop.models.get(product.id) ?? []).map(Product.fromJson);
      const found = models.filter((it) => (!query.inStock || it.inStock) && holds(it));
      if (found.length === 0) continue;
      const exact = found.filter((it) => localText(it.sku.trim()) === localText(query.search.trim()));
      const words = found.filter((it) =>
        tokens.every((token) => wordPattern(token).test(searchableText(it))),
      );
      const meant = exact.length > 0 ? exact : words;
      // A model is named only if it is the single one meant. An exact code wins over whole words,
      // and two candidates leave the product without a model.
      model = meant.length === 1 ? meant[0]?.id : undefined;
    }
    rows.push({ product, model });
  }
  if (query.orderBy === 'title') {
    const title = ({ product }: { product: Product }) => localText(product.name);
    const compare = (a: string, b: string) => (a === b ? 0 : a < b ? -1 : 1);
    rows.sort((a, b) => compare(title(a), title(b)) || a.product.id - b.product.id);
    // Reversed after sorting, so products with equal names turn round too: ids 3 and 4 become 4
    // and 3.
    if (query.order === 'desc') rows.reverse();
  }
  return rows.map(({ product, model }) => (model ? `${product.id}:${model}` : `${product.id}`));
}

test('any catalog and question: the same rows as by the plain rules', async () => {
  // Few short words, so that random names and questions often meet. They mix digits and letters of
  // several scripts, separators within numbers, and `Σ`, which has two small forms depending on
  // its place in a word.
  const word = fc.constantFrom(
    'a',
    'ab',
    'b',
    'ba.b',
    'A/b',
    '1',
    '۱۲',
    '2/1',
    '1٫2',
    'ی',
    'يك',
    '-',
    'Σ',
    'aΣ',
  );
  const text = fc.array(word, { minLength: 1, maxLength: 3 }).map((words) => words.join(' '));
  // "-" alone would be no title.
  const base = fc.record({ name: text.map((name) => `${name} x`), sku: text, is_in_stock: fc.boolean() });
  const product = fc.record({ base, models: fc.array(base, { maxLength: 3 }) });
  const question = fc.record({
    search: text,
    inStock: fc.boolean(),
    orderBy: fc.constantFrom<CatalogSort>('auto', 'title'),
  });
  // At most 24 products, because `snapshot` stores one page and the comparison below reads only
  // page 1 of the answer.
  const scene = fc.record({
    products: fc.array(product, { minLength: 1, maxLength: 24 }),
    questions: fc.array(question, { minLength: 1, maxLength: 20 }),
  });
  await fc.assert(
    fc.asyncProperty(scene, async ({ products, questions }) => {
      const shop = new SampleCatalog(products.map((it, at) => sampleProduct(at + 1, it.base)));
      products.forEach(({ models }, at) => {
        const parent = at + 1;
        // Product 1 gets models from 100 on and product 24 from 2400 on. With at most three models
        // each, no id meets another model's or a product's.
        const rows = models.map((json, number) => sampleModel(parent, parent * 100 + number, json));
        // `addModels` would turn a product without models into a variable one, so it is called
        // only when there are some.
        if (rows.length > 0) shop.addModels(parent, rows);
      });
      const snapshot = await shop.snapshot();
      const catalog = new LocalCatalog();
      expect(catalog.begin(snapshot.pointer(1, ''))).toBe(true);
      // The order matters: `begin` takes the pointer, `add` the pages, and `finish` runs only if
      // the pages were accepted. Questions come after that.
      expect(catalog.add([...snapshot.pages.values()]) && catalog.finish()).toBe(true);
      for (const choices of questions) {
        const query = new CatalogQuery(choices);
        const answer = catalog.page(questionOf(query, 1));
        const items: JsonObject[] = JSON.parse(answer ?? '').items;
        const rows = items.map(({ id, matched_variation_id: model }) => (model ? `${id}:${model}` : `${id}`));
        expect(rows).toEqual(plainAnswer(shop, query));
      }
    }),
  );
});
