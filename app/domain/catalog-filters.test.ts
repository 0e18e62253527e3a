/*
 * Checks how `CatalogFilters` reads typed prices, validates and names a range, toggles features
 * and judges products. `matches` has three answers: yes, no, and undefined when the data can't
 * tell, so the expected values keep `false` and `undefined` apart. The price tests build products
 * through `priced` and hold them against bounds in Toman.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../base/json.ts';
import { CatalogFeature } from './catalog-feature.ts';
import { CatalogFilters } from './catalog-filters.ts';
import { Product } from './product.ts';

const { images, pinout, models } = CatalogFeature;

// Twelve digits are the most that is read. A thousands separator or a sign makes the whole text
// unreadable rather than being skipped.
test.each([
  [' ۱۲۰۰۰ ', 12_000],
  ['٤٥', 45],
  ['999999999999', 999_999_999_999],
  ['1000000000000', undefined],
  ['1٬000', undefined],
  ['-5', undefined],
  ['', undefined],
])('the typed price %j is %s', (text, amount) => {
  expect(CatalogFilters.parseToman(text)).toBe(amount);
});

test('a price range must lie between nothing and twelve digits, low to high', () => {
  const valid = (min?: number, max?: number) => CatalogFilters.none.prices(min, max).valid;
  expect([valid(), valid(0, 0), valid(5), valid(undefined, 999_999_999_999)]).toEqual([
    true,
    true,
    true,
    true,
  ]);
  // `prices` accepts any bounds without throwing; `valid` is what tells a reversed or oversized
  // range.
  expect([valid(-1), valid(6, 5), valid(undefined, 1_000_000_000_000)]).toEqual([false, false, false]);
});

test('a price range is named by the prices that were set', () => {
  expect(new CatalogFilters([], 100_000, 500_000).priceLabel).toBe('از ۱۰۰٬۰۰۰ تا ۵۰۰٬۰۰۰ تومان');
  expect(new CatalogFilters([], undefined, 5000).priceLabel).toBe('تا ۵٬۰۰۰ تومان');
});

test('a feature is toggled in a copy; the prices stay', () => {
  const filters = new CatalogFilters([images], 5);
  expect([...filters.toggle(pinout).features]).toEqual([images, pinout]);
  expect(filters.toggle(images)).toMatchObject({ minPrice: 5, features: new Set() });
  // The two toggles above must not have touched the set they started from.
  expect(filters.features.size).toBe(1);
});

// A flag counts only as a real boolean, so 1 decides nothing. A placeholder picture doesn't prove
// that photos are missing, but `photo_status: 'none'` does. Without a variable type there can be
// no models, hence a plain `false`.
test.each<[CatalogFeature, JsonObject, boolean | undefined]>([
  [pinout, { has_pinout: true }, true],
  [pinout, { has_pinout: false }, false],
  [pinout, { has_pinout: 1 }, undefined],
  [models, {}, false],
  [models, { type: 'variable' }, undefined],
  [models, { type: 'variable', variation_count: 0 }, false],
  [models, { type: 'variable', variation_count: 2 }, true],
  [images, { images: [{ src: 'https://x.example/a.jpg' }] }, true],
  [images, { images: [{ src: 'https://x.example/woocommerce-placeholder.png' }] }, undefined],
  [images, { photo_status: 'none' }, false],
  [images, {}, undefined],
])('%s of %j: %s', (feature, json, expected) => {
  expect(new CatalogFilters([feature]).matches(new Product(json))).toBe(expected);
});

/**
 * In stock by default, because with a price range a product out of stock is refused before its
 * price is looked at. `json` comes last, so a case can override that.
 */
function priced(price: string, currency = 'IRT', minorUnit = 0, json: JsonObject = {}): Product {
  const prices = { price, currency_code: currency, currency_minor_unit: minorUnit };
  return new Product({ is_in_stock: true, prices, ...json });
}

// The price is held in minor units and the bound is scaled up to it: 100 Toman is 1000 in rials,
// and 10000 in Toman with two minor digits. Unknown currencies and more than six minor digits
// leave the answer open.
test.each<[string, Product, boolean | undefined]>([
  ['the lower bound itself', priced('100'), true],
  ['below it', priced('99'), false],
  ['rials', priced('999', 'IRR'), false],
  ['enough rials', priced('1000', 'IRR'), true],
  ['minor units', priced('10000', 'IRT', 2), true],
  ['dollars', priced('100', 'USD'), undefined],
  ['odd minor units', priced('100', 'IRT', 7), undefined],
  ['no readable price', priced('?'), undefined],
  ['out of stock', priced('100', 'IRT', 0, { is_in_stock: false }), false],
])('from 100 Toman: %s', (_, product, expected) => {
  expect(new CatalogFilters([], 100).matches(product)).toBe(expected);
});

test('bounds that a number cannot hold exactly are compared exactly', () => {
  const price = String(Number.MAX_SAFE_INTEGER); // 900 719 925.4740991 Toman in these units
  expect(new CatalogFilters([], 900_719_925).matches(priced(price, 'IRR', 6))).toBe(true);
  // The bound becomes 900,719,926 × 10^7 = 9,007,199,260,000,000, just above the price.
  expect(new CatalogFilters([], 900_719_926).matches(priced(price, 'IRR', 6))).toBe(false);
  expect(new CatalogFilters([], undefined, 999_999_999_999).matches(priced(price, 'IRR', 6))).toBe(true);
});

test('a variable product is judged by its models, or by the shop', () => {
  // Its own price of 1 lies below the bound of 100, yet must not lead to a refusal.
  const parent = priced('1', 'IRT', 0, { id: 5, type: 'variable' });
  const model = (price: string, parent_id = 5) =>
    priced(price, 'IRT', 0, { id: 6, parent_id, type: 'variation' });
  const filters = new CatalogFilters([], 100);
  expect(filters.matches(parent)).toBeUndefined();
  expect(filters.matches(parent, { appliedByServer: true })).toBe(true);
  // An empty list is an answer: there are no models, so none fits. A missing list leaves it open.
  expect(filters.matches(parent, { models: [] })).toBe(false);
  expect(filters.matches(parent, { models: [model('?'), model('100')] })).toBe(true);
  // The unreadable price might have fitted, so the cheap model alone can't settle a refusal.
  expect(filters.matches(parent, { models: [model('?'), model('5')] })).toBeUndefined();
  // The foreign row comes first and ends the check before the fitting model is reached.
  expect(filters.matches(parent, { models: [model('5', 9), model('100')] })).toBeUndefined();
});
