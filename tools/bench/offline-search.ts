/*
 * Times the application's offline search against MiniSearch, with the same searches over texts
 * made from the same 20,000 products. A sample catalog is handed to the replica by readers that
 * answer from memory, and the replica must have stored it before it can be asked. The searches are
 * drawn from the indexed texts themselves, and the result is the replica's time divided by that of
 * MiniSearch.
 */
import MiniSearch from 'minisearch';
import { systemClock } from '../../app/base/clock.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { createCatalogStorage } from '../../app/data/catalog-storage.ts';
import { readCatalogPage } from '../../app/data/readers/catalog-page-reader.ts';
import { CatalogReplica } from '../../app/data/replica/catalog-replica.ts';
import { searchableText } from '../../app/data/replica/search/search-text.ts';
import { CatalogQuery, productsPerPage } from '../../app/domain/catalog-query.ts';
import { Product } from '../../app/domain/product.ts';
import { createTestPlatform } from '../../host/test-platform.testing.ts';
import { Catalog } from '../../sample-shop/catalog/catalog.ts';
import { categories } from '../../sample-shop/catalog/category-tree.ts';
import { chance } from '../../sample-shop/catalog/chance.ts';
import { listingRow, modelRow } from '../../sample-shop/catalog/product-json.ts';
import { ShopDatabase } from '../../sample-shop/state/shop-database.ts';
import { ShopEvents } from '../../sample-shop/state/shop-events.ts';
import type { Benchmark } from './benchmark.ts';

const count = 20_000;
const questions = 400;

const benchmark: Benchmark = {
  name: 'offline-search',
  async run() {
    const database = new ShopDatabase();
    const catalog = new Catalog('bench', count, database, new ShopEvents(database, systemClock));
    const { platform, dispose } = createTestPlatform();
    const storage = createCatalogStorage(platform.preferences, platform.databases);
    const replica = new CatalogReplica(storage, readersOf(catalog));
    if (!(await replica.synchronize())) throw new Error(`The catalog was not stored: ${replica.outcome}`);

    // Products and their models are entries of one index, so their ids must not overlap:
    // MiniSearch throws on an id it already has.
    const texts = catalog.list.flatMap((product) =>
      [listingRow(catalog, product), ...product.models.map((model) => modelRow(product, model))].map(
        (row) => ({
          id: Number(row.id),
          text: searchableText(new Product(row)),
        }),
      ),
    );
    // With AND an entry must match every word of a search; MiniSearch would otherwise accept any
    // one of them. The prefix option lets the beginning of a word match too.
    const index = new MiniSearch<{ id: number; text: string }>({
      fields: ['text'],
      searchOptions: { prefix: true, combineWith: 'AND' },
    });
    index.addAll(texts);

    const ask = async (search: string) => {
      if (!(await replica.page(new CatalogQuery({ search }), 1))) throw new Error(`No answer for ${search}`);
    };
    // Asked before the clock starts, so that loading is not charged to the first timed search.
    await ask('the first question loads the catalog');
    const searches = searchesIn(texts.map(({ text }) => text));
    const began = performance.now();
    for (const search of searches) await ask(search);
    // Ends the replica's time and begins that of MiniSearch: 300 ms against 4,000 ms would give
    // 0.075.
    const between = performance.now();
    for (const search of searches) index.search(search).slice(0, productsPerPage);
    const ended = performance.now();
    await dispose();
    return [
      { name: 'offline-search-of-minisearch', value: (between - began) / (ended - between), goal: 0.1 },
    ];
  },
};
export default benchmark;

/**
 * The revision is taken once, so all pages and models carry the same one.
 */
function readersOf(catalog: Catalog): ConstructorParameters<typeof CatalogReplica>[1] {
  const { revision, list } = catalog;
  const schema = 'zelvora.product-category-tree.v1';
  const terms = categories.map(({ id, parent }) => ({ id, parent }));
  return {
    isTransient: () => false,
    async readPage(page) {
      // Pages count from 1. With 100 products to a page, page 2 would hold places 100 to 199, and
      // page 200 would end at 20,000 and have no more after it.
      const end = page * productsPerPage;
      const items = list.slice(end - productsPerPage, end).map((product) => listingRow(catalog, product));
      const pagination = { page, per_page: productsPerPage, total: list.length, has_more: end < list.length };
      const tree = page === 1 ? { taxonomy_snapshot: { schema, revision, complete: true, terms } } : {};
      return readCatalogPage({ items, revision, pagination, ...tree } as JsonObject, CatalogQuery.all);
    },
    async readModels({ id }) {
      const product = catalog.product(id);
      // An unknown product gives an empty list that still counts as complete.
      const items = product?.models.map((model) => modelRow(product, model)) ?? [];
      return { parent_id: id, revision, total: items.length, items, complete: true, cached: false };
    },
  };
}

/** What shoppers type of the things they look for: a word, two words, or the beginning of one. Each is asked once. */
function searchesIn(texts: readonly string[]): Set<string> {
  const searches = new Set<string>();
  // Repeated searches do not enlarge the set, so the loop goes on until enough different ones are
  // found; the texts must be able to yield that many.
  for (let step = 0; searches.size < questions; step++) {
    const words = (texts[Math.floor(chance('text', step) * texts.length)] ?? '').split(' ');
    const word = (name: string) => words[Math.floor(chance(name, step) * words.length)] ?? '';
    const first = word('first');
    // The step picks the form in turn: 0 gives one word, 1 gives two, 2 gives the first three
    // letters, and 3 begins again.
    const search = [first, `${first} ${word('second')}`, first.slice(0, 3)][step % 3] ?? '';
    if (search.length > 1) searches.add(search);
  }
  return searches;
}
