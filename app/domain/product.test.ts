/*
 * Checks what `Product` derives from the shop's JSON: stock, prices, names, part numbers, model
 * codes and search matches. It also covers the conditions and the two functions that strip or
 * merge raw catalog data before a product is built from it. Most tests pass just the fields that a
 * rule looks at, so a field left out is part of the case. Expected texts are in Persian, with
 * Persian digits and separators, and have to agree to the character.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../base/json.ts';
import { CatalogQuery } from './catalog-query.ts';
import { mergeProductPresentationSnapshot } from './merge-product-presentation-snapshot.ts';
import { Product } from './product.ts';
import { ProductCondition } from './product-condition.ts';
import { publicCatalogProduct } from './public-catalog-product.ts';

const toman = { currency_code: 'IRT', currency_minor_unit: 0 };
/**
 * Has to agree with `ProductCondition.highCopy` in all three texts, or the tests of the display
 * name would run without a known condition.
 */
const highCopy = { key: 'high_copy', fa: 'های‌کپی', en: 'High Copy' };

/**
 * In stock by default, since a product out of stock shows no price at all. `json` can override
 * that but not `prices`, which is spread last. The cast lets numbers and null through to the code
 * under test.
 */
function priced(price: unknown, json: JsonObject = {}, prices: JsonObject = toman): Product {
  return new Product({ id: 5, is_in_stock: true, ...json, prices: { ...prices, price: price as string } });
}

test('an empty map gives the empty value of everything', () => {
  const product = new Product({});
  expect(product).toMatchObject({
    id: 0,
    parentId: 0,
    type: 'simple',
    name: '',
    sku: '',
    link: '',
    description: '',
    partNumber: '',
    modelLabel: '',
    inStock: false,
    purchasable: false,
    formattedPrice: 'مشاهده جزئیات',
    images: [],
    isPublicCatalogItem: false,
  });
  expect(product.price).toBeUndefined();
  expect(product.cardCodes()).toEqual([]);
});

// A plain false outweighs `instock`, and the status decides when the flag is absent. Neither the
// text `yes` nor `onbackorder` makes a product available.
test.each<[JsonObject, boolean]>([
  [{ is_in_stock: false, stock_status: 'instock' }, false],
  [{ stock_status: 'instock' }, true],
  [{ is_in_stock: 'yes', stock_status: 'onbackorder' }, false],
])('stock of %j is %s', (json, inStock) => {
  expect(new Product(json).inStock).toBe(inStock);
});

// Amounts are whole numbers of minor units, given as a number or as digits; `12.5` is refused, not
// rounded.
test.each<[unknown, number | undefined]>([
  ['1250000', 1_250_000],
  [1250000, 1_250_000],
  ['12.5', undefined],
  ['', undefined],
  [null, undefined],
])('a price of %j is %s', (price, amount) => {
  expect(priced(price).price).toBe(amount);
});

test('what is out of stock has no price and cannot be bought, whatever its prices say', () => {
  const product = priced('100', { is_in_stock: false });
  expect(product.price).toBeUndefined();
  expect(product.regularPrice).toBeUndefined();
  expect(product.formattedPrice).toBe('مشاهده جزئیات');
  expect(product.purchasable).toBe(false);
});

test('money is written in Persian, from minor units', () => {
  expect(priced('1250000').formattedPrice).toBe('۱٬۲۵۰٬۰۰۰ تومان');
  // Two minor digits divide by 100: 1250000 becomes 12500.
  expect(priced('1250000', {}, { currency_code: 'IRT', currency_minor_unit: 2 }).formattedPrice).toBe(
    '۱۲٬۵۰۰ تومان',
  );
  // Without `currency_minor_unit` the amount isn't divided.
  expect(priced('1250', {}, { currency_code: 'IRR' }).formattedPrice).toBe('۱٬۲۵۰ ریال');
  // 1250 over 100 is 12.5, written without a closing zero. A code that has no Persian name here
  // stands as it is.
  expect(priced('1250', {}, { currency_code: 'USD', currency_minor_unit: 2 }).formattedPrice).toBe(
    '۱۲٫۵ USD',
  );
});

// A starting price needs a range whose lower end is the price itself and whose upper end is
// higher. From 90 to 250 the price of 100 is not the lowest, so no "from" is written.
test.each([
  ['100', '250', true],
  ['100', '100', false],
  ['90', '250', false],
  ['100', '', false],
])('models from %s to %s: a starting price is %s', (min_amount, max_amount, expected) => {
  const prices = { ...toman, price_range: { min_amount, max_amount } };
  const product = priced('100', { type: 'variable' }, prices);
  expect(product.hasStartingPrice).toBe(expected);
  expect(product.formattedPrice).toBe(expected ? 'از ۱۰۰ تومان' : '۱۰۰ تومان');
  // Though in stock and priced, a variable product can't be bought as such.
  expect(product.purchasable).toBe(false);
});

test('only a whole count belongs to a variable product', () => {
  expect(new Product({ type: 'variable', variation_count: 3 }).variationCount).toBe(3);
  expect(new Product({ type: 'variable', variation_count: '3' }).variationCount).toBeUndefined();
  expect(new Product({ variation_count: 3 }).variationCount).toBeUndefined();
});

test('the display name counts only beside a known condition and with something to read', () => {
  const name = 'ماژول &amp; برد';
  const named = (json: JsonObject) => new Product({ name, ...json }).name;
  // Markup and outer blanks are removed from the display name, as the entity is decoded in the
  // plain name below.
  expect(named({ display_name: ' <b>برد</b> ', zelvora_condition: highCopy })).toBe('برد');
  expect(named({ display_name: 'برد' })).toBe('ماژول & برد');
  // Dashes, spaces and a zero-width non-joiner leave nothing to read, so the plain name is used
  // even beside a known condition.
  expect(named({ display_name: ' – — \u200c', zelvora_condition: highCopy })).toBe('ماژول & برد');
});

test('files are named by their title, else by their name, and some shops call them documents', () => {
  const files: JsonObject[] = [
    { title: 'A &amp; B', name: 'a.pdf', url: '/a' },
    { title: '', name: 'b.pdf' },
  ];
  for (const key of ['resources', 'documents'])
    expect(new Product({ [key]: files }).resources).toEqual([
      { title: 'A & B', url: '/a' },
      { title: 'b.pdf', url: '' },
    ]);
});

test('a condition is known only when key and both labels agree', () => {
  expect(ProductCondition.read(highCopy)).toBe(ProductCondition.highCopy);
  // The Persian label is that of `copy`, so key and label name different conditions.
  expect(ProductCondition.read({ ...highCopy, fa: 'کپی' })).toBeUndefined();
  expect(ProductCondition.read('high_copy')).toBeUndefined();
});

// The last name looks filled but consists of dashes, spaces and invisible format characters, which
// `placeholderTitle` matches as a whole.
test.each<[JsonObject, boolean]>([
  [{ id: 1, name: 'برد' }, true],
  [{ id: 0, name: 'برد' }, false],
  [{ id: 1, name: ' -–\u200c\u200f ' }, false],
])('%j is a public item: %s', (json, expected) => {
  expect(new Product(json).isPublicCatalogItem).toBe(expected);
});

// The fields are tried before the attributes, and a blank field counts as absent. An attribute
// with two terms gives no number, because nothing tells which one is meant.
test.each<[JsonObject, string]>([
  [{ mpn: ' A1 ', manufacturer_part_number: 'B2' }, 'A1'],
  [{ part_number: ' ', attributes: [{ taxonomy: 'pa_part-number', terms: [{ name: 'C&amp;3 ' }] }] }, 'C&3'],
  [{ attributes: [{ name: 'پارت‌نامبر', terms: [{ name: 'D4' }] }] }, 'D4'],
  [{ attributes: [{ name: 'شماره فنی', terms: [{ name: 'E5' }, { name: 'F6' }] }] }, ''],
  [{ attributes: [{ name: 'رنگ', terms: [{ name: 'آبی' }] }] }, ''],
])('part number of %j is %j', (json, partNumber) => {
  expect(new Product(json).partNumber).toBe(partNumber);
});

// The package clause is cut before the code is sought, so `AMS1117` is found and not `SOT-223`.
// The caption loses the code only where the full name ends in it, together with the word for
// "model" before it. If nothing would be left, as in the fifth row, the whole name stays. `USB`
// has no digit and is no code.
test.each([
  ['برد توسعه مدل ESP32-S3', 'ESP32-S3', 'برد توسعه'],
  ['رگولاتور مدل: AMS1117، پکیج: SOT-223', 'AMS1117', 'رگولاتور مدل: AMS1117، پکیج: SOT-223'],
  ['سنسور دما DHT22 (package TO92)', 'DHT22', 'سنسور دما DHT22 (package TO92)'],
  ['NE555', 'NE555', 'NE555'],
  ['مدل NE555', 'NE555', 'مدل NE555'],
  ['سیم لحیم', '', 'سیم لحیم'],
  ['کابل USB', '', 'کابل USB'],
])('%s has the model %j and the caption %j', (name, modelLabel, cardCaption) => {
  expect(new Product({ name })).toMatchObject({ modelLabel, cardCaption });
});

test('a search match stays on the row only where it tells something', () => {
  const search = new CatalogQuery({ search: 'esp' });
  const row = { id: 5, type: 'variable', matched_variation_id: 7 };
  // Each case below spoils one condition of the first: a search that isn't blank, a variable
  // product without a parent, and a numeric match other than the product's own id.
  const match = (json: JsonObject, query = search) => Product.catalogRow(json, query).matchedVariationId;
  expect(match(row)).toBe(7);
  expect(match(row, new CatalogQuery({ search: ' ' }))).toBeUndefined();
  expect(match({ ...row, type: 'simple' })).toBeUndefined();
  expect(match({ ...row, parent_id: 3 })).toBeUndefined();
  expect(match({ ...row, matched_variation_id: 5 })).toBeUndefined();
  expect(match({ ...row, matched_variation_id: '7' })).toBeUndefined();
  // Without a search the match is also taken out of the JSON, so it can't come back from there.
  expect(Product.catalogRow(row, new CatalogQuery()).json).toEqual({ id: 5, type: 'variable' });

  const found = Product.catalogRow(row, search);
  // The update brings the new code but knows of no match; the match is carried over because the id
  // is the same. For id 6 below it is dropped.
  expect(found.withCatalogUpdate(new Product({ id: 5, type: 'variable', sku: 'N' }))).toMatchObject({
    sku: 'N',
    matchedVariationId: 7,
  });
  expect(
    found.withCatalogUpdate(new Product({ id: 6, type: 'variable' })).matchedVariationId,
  ).toBeUndefined();
  expect(found.withoutSearchMatch.matchedVariationId).toBeUndefined();
});

test('a card shows the matched code alone, else all codes once', () => {
  const json = {
    id: 5,
    type: 'variable',
    sku: ' P ',
    variations: [
      { id: 7, sku: 'A' },
      { id: 8, sku: ' ' },
      { id: 5, sku: 'X' },
      { id: 9, sku: 12 },
    ],
    model_codes: [
      { id: 10, parent_id: 5, sku: 'P' },
      { id: 11, parent_id: 6, sku: 'foreign' },
      { id: 7, parent_id: null, sku: 'A2' },
    ],
  };
  // Model 7 has a code in both lists, and the `A2` of `model_codes` replaces the `A` of
  // `variations`.
  expect(new Product(json, 7).cardCodes()).toEqual(['A2']);
  // Model 8 matched but its code is blank, so all codes are shown. `P` appears once, and the entry
  // with the product's own id, the one of another parent and the numeric code are left out.
  expect(new Product(json, 8).cardCodes()).toEqual(['P', 'A2']);
  expect(new Product({ ...json, type: 'simple' }).cardCodes()).toEqual(['P']);
  const models = [
    new Product({ id: 7, parent_id: 5, type: 'variation', sku: 'M' }),
    new Product({ id: 8, parent_id: 6, type: 'variation', sku: 'foreign' }),
  ];
  // Models handed in take the place of those in the JSON: `A2` is gone, and the model of parent 6
  // is ignored.
  expect(new Product(json).cardCodes({ models })).toEqual(['P', 'M']);
});

test('the catalog keeps no price of what is out of stock', () => {
  const inStock = { id: 1, is_in_stock: true, price: '5' };
  // What is in stock comes back as the very same object, not a copy.
  expect(publicCatalogProduct(inStock)).toBe(inStock);
  // Has no stock field at all, which counts as out of stock.
  const gone = {
    id: 1,
    price: '5',
    price_updated_at: '2026-01-01',
    prices: { ...toman, price: '5', price_range: { min_amount: '1' } },
  };
  expect(publicCatalogProduct(gone)).toEqual({
    id: 1,
    price: '',
    price_updated_at: null,
    modified_at: null,
    prices: { ...toman, price: '', regular_price: '', sale_price: '', price_range: null },
  });
  // The prices were emptied in a copy; the caller's object is unchanged.
  expect(gone.price).toBe('5');
});

test('a resolved presentation outlives newer listing data, prices and stock do not', () => {
  const snapshot = { id: 1, name: 'کامل', price: '5', content_presentation_resolved: true };
  const update = { name: 'کوتاه', price: '6', images: [{ src: 'x' }] };
  // Just the price gets through. The shorter name is ignored, and the images aren't added although
  // the snapshot has none.
  expect(mergeProductPresentationSnapshot(snapshot, update)).toEqual({ ...snapshot, price: '6' });
  const open = { ...snapshot, content_presentation_resolved: false };
  // While the presentation is unresolved, the update wins in every field that it names.
  expect(mergeProductPresentationSnapshot(open, update)).toEqual({ ...open, ...update });
});
