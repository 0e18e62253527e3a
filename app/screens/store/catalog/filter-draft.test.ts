/*
 * Checks the filter draft without any view: which filters survive what the shop offers, which
 * price texts make a range, and which sort is marked as chosen. Each test builds a draft from a
 * query and a bootstrap object, and most of what is checked comes out of `finish`.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../../base/json.ts';
import { CatalogFeature } from '../../../domain/catalog-feature.ts';
import { CatalogFilters } from '../../../domain/catalog-filters.ts';
import { CatalogQuery } from '../../../domain/catalog-query.ts';
import { FilterDraft } from './filter-draft.ts';

/**
 * Sets each named filter to exactly `true`, the one value that the draft accepts as an offer.
 */
const offering = (...filters: string[]): JsonObject => ({
  capabilities: { catalog_filters: Object.fromEntries(filters.map((name) => [name, true])) },
});
const everything = offering('has_pinout', 'has_description', 'has_models', 'min_price', 'max_price');
const { images, pinout } = CatalogFeature;

// Images stay even with an empty bootstrap, while pinout and the bounds 5 and 900 go. When only
// `max_price` is offered, 900 is kept and 5 is still dropped.
test('what the shop no longer offers leaves the query with the sheet', () => {
  const query = new CatalogQuery({ filters: new CatalogFilters([pinout, images], 5, 900) });
  const bare = new FilterDraft(query, {});
  expect([bare.features, bare.hasMinPrice, bare.hasMaxPrice]).toEqual([[images], false, false]);
  expect(bare.finish()?.filters).toEqual(new CatalogFilters([images]));
  expect(new FilterDraft(query, offering('max_price')).finish()?.filters).toEqual(
    new CatalogFilters([images], undefined, 900),
  );
  expect(new FilterDraft(query, everything).finish()).toEqual(query);
});

// Persian and Arabic digits read like Latin ones, spaces around them don't matter, and an empty
// field leaves its side open. Equal bounds, 500 to 500, are a valid range.
test.each([
  ['۵۰۰', '', 500, undefined],
  [' 500 ', '٥٠٠', 500, 500],
  ['', '999999999999', undefined, 999_999_999_999],
])('the prices «%s» to «%s» are a range', (min, max, minPrice, maxPrice) => {
  const draft = new FilterDraft(new CatalogQuery(), everything);
  draft.minPrice = min;
  draft.maxPrice = max;
  expect(draft.finish()?.filters).toMatchObject({ minPrice, maxPrice });
});

// A separator, a sign, thirteen digits, a word and a minimum above the maximum are refused, and
// the texts stay as they were typed.
test.each([
  ['1,000', ''],
  ['-5', ''],
  ['', '9999999999999'],
  ['500', '400'],
  ['ارزان', ''],
])('the prices «%s» to «%s» are refused until one is changed', (min, max) => {
  const draft = new FilterDraft(new CatalogQuery(), everything);
  draft.minPrice = min;
  draft.maxPrice = max;
  expect([draft.finish(), draft.minPrice, draft.maxPrice]).toEqual([undefined, min, max]);
  expect(draft.error).toBe('مبلغ را به عدد وارد کنید. حداقل قیمت نباید بیشتر از حداکثر باشد.');
  // The edit clears the error without a new check: in the row of 500 and 400, a maximum of 7 is
  // still below the minimum.
  draft.maxPrice = '7';
  expect(draft.error).toBeUndefined();
});

test('the first sort is the one that suits the search; one sort is chosen', () => {
  const chosen = (query: CatalogQuery) =>
    new FilterDraft(query, {}).sortOptions.filter(({ selected }) => selected).map(({ label }) => label);
  expect(chosen(new CatalogQuery())).toEqual(['پیشنهادی']);
  expect(chosen(new CatalogQuery({ search: 'esp' }))).toEqual(['مرتبط‌ترین']);
  expect(chosen(new CatalogQuery({ orderBy: 'price', order: 'asc' }))).toEqual(['ارزان‌تر']);
  const draft = new FilterDraft(new CatalogQuery(), {});
  draft.choose({ orderBy: 'price', order: 'desc' });
  expect(draft.finish()).toMatchObject({ orderBy: 'price', order: 'desc' });
});
