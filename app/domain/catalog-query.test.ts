/*
 * Checks what `CatalogQuery` sends to the shop, how it names a stored listing, and what changes
 * when a search begins. Much hangs on whether the trimmed search text is empty: it picks the
 * default sort, adds the search parameter and ends the photo view. `browsing` is the shared
 * starting point for the photo tests; being immutable, it can be copied from freely.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../base/json.ts';
import { CatalogFeature } from './catalog-feature.ts';
import { CatalogFilters } from './catalog-filters.ts';
import { CatalogQuery } from './catalog-query.ts';
import { Product } from './product.ts';

const withPhotos = new CatalogFilters([CatalogFeature.images]);
const browsing = new CatalogQuery({ browsePhotos: true, filters: withPhotos });

test('the application sorts by relevance as soon as something is searched', () => {
  expect(new CatalogQuery().effectiveSort).toBe('explore');
  expect(new CatalogQuery({ search: '  ' }).effectiveSort).toBe('explore');
  expect(new CatalogQuery({ search: ' esp ' }).effectiveSort).toBe('relevance');
  expect(new CatalogQuery({ search: 'esp', orderBy: 'price' }).effectiveSort).toBe('price');
});

test('parameters go out in their fixed order', () => {
  // Models are given before images on purpose: the output follows the order of
  // `CatalogFeature.values`, not that of the caller.
  const filters = new CatalogFilters([CatalogFeature.models, CatalogFeature.images], 10, 20);
  const query = new CatalogQuery({ search: ' a b ', category: 7, inStock: true, filters });
  expect([...query.parameters(2)].map((pair) => pair.join('=')).join(' | ')).toBe(
    'page=2 | per_page=24 | orderby=relevance | order=desc | search=a b | category=7 | stock_status=instock' +
      ' | has_images=1 | has_models=1 | min_price=10 | max_price=20',
  );
  // The search makes the sort `relevance`, which the store's route doesn't know, so `date` goes
  // out instead. A sort it knows, like `title` below, passes unchanged.
  expect(query.parameters(1, { wooFallback: true }).get('orderby')).toBe('date');
  expect(new CatalogQuery({ orderBy: 'title' }).parameters(1, { wooFallback: true }).get('orderby')).toBe(
    'title',
  );
  expect(new CatalogQuery({ search: '  ' }).parameters(1).has('search')).toBe(false);
});

// Without filters the values are joined raw, even with a space or an ampersand in them. With
// filters they are encoded: the space becomes `+` and the lone surrogate `%EF%BF%BD`. Making the
// two forms alike would orphan pages already stored under the old keys.
test.each([
  [new CatalogQuery(), 'per_page=24&orderby=explore&order=desc'],
  [new CatalogQuery({ filters: withPhotos }), 'filtered&per_page=24&orderby=explore&order=desc&has_images=1'],
  [new CatalogQuery({ search: 'a é&' }), 'per_page=24&orderby=relevance&order=desc&search=a é&'],
  [
    new CatalogQuery({ search: "a é&('\ud800", filters: withPhotos }),
    'filtered&per_page=24&orderby=relevance&order=desc&search=a+%C3%A9%26%28%27%EF%BF%BD&has_images=1',
  ],
])('the key of a stored listing keeps its form (%#)', (query, key) => {
  expect(query.key).toBe(key);
});

test('a search leaves the photo view, and the photo filter only with it', () => {
  // The photo view is asked for in the same call, but the search wins.
  const searched = browsing.copyWith({ search: 'esp', browsePhotos: true });
  expect(searched.browsePhotos).toBe(false);
  expect(searched.filters.active).toBe(false);
  expect(browsing.copyWith({ search: ' ' }).requiresBrowsePhoto).toBe(true);
  // This query has the photo filter without the photo view, so the filter is the shopper's own
  // choice and survives the search.
  const filtered = new CatalogQuery({ filters: withPhotos, category: 4 }).copyWith({ search: 'esp' });
  expect(filtered.filters.features.has(CatalogFeature.images)).toBe(true);
  expect(filtered.category).toBe(4);
  // Clearing beats a category given along with it.
  expect(filtered.copyWith({ clearCategory: true, category: 5 }).category).toBeUndefined();
});

test('rows without a real photo are refused while browsing photos, and only then', () => {
  const photo = { src: 'https://media.zelvora.example/a.jpg' };
  const accepts = (json: JsonObject, query = browsing) => query.acceptsBrowseRow(new Product(json));
  expect(accepts({ images: [photo] })).toBe(true);
  expect(accepts({}, new CatalogQuery({ filters: withPhotos }))).toBe(true);
  // A good picture isn't enough when the shop's flag or status denies it. The last address also
  // shows that the placeholder is recognised whatever its letter case.
  const refused: JsonObject[] = [
    {},
    { images: [photo], has_images: false },
    { images: [photo], photo_status: 'none' },
    { images: [{ src: 'http://media.zelvora.example/a.jpg' }] },
    { images: [{ src: 'https://me@media.zelvora.example/a.jpg' }] },
    { images: [{ src: 'https://media.zelvora.example/WooCommerce-Placeholder.png' }] },
  ];
  for (const json of refused) expect(accepts(json), JSON.stringify(json)).toBe(false);
});
