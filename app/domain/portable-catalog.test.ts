/*
 * Checks that a catalog file has exactly one written form, that rows survive encoding and
 * decoding, that damaged files are refused at the expected step, and that search ignores
 * differences between keyboards. `signed` builds files independently of `encode`, with a matching
 * checksum, so that a case can reach the rule it is about.
 */
import { createHash } from 'node:crypto';
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { PortableCatalog } from './portable-catalog.ts';
import { PortableProduct } from './portable-product.ts';
import { Product } from './product.ts';

/**
 * The two names mix Persian and Latin digits, Arabic and Persian kaf, and a zero-width non-joiner,
 * which the searches below rely on. The empty code is allowed.
 */
const rows = [new PortableProduct(1, 'A-1', 'برد ۱۲ كی'), new PortableProduct(2, '', 'می‌شود 12 ک')];
const catalog = new PortableCatalog('r:1', rows);
const text = (bytes: Uint8Array) => new TextDecoder().decode(bytes);
const bytes = (content: string) => new TextEncoder().encode(content);

/** A file with a right checksum whatever it holds. */
function signed(content: object): Uint8Array {
  // The digest covers the JSON without `sha256`, which is then added as the last member; another
  // order would change the bytes.
  const sha256 = createHash('sha256').update(JSON.stringify(content)).digest('hex');
  return bytes(JSON.stringify({ ...content, sha256 }));
}

test('a file has one form', () => {
  expect(catalog.encode()).toEqual(
    signed({
      kind: 'zelvora.catalog',
      revision: 'r:1',
      rows: rows.map((row) => [row.id, row.code, row.name]),
    }),
  );
});

test('whatever a product is called, its row survives the journey', () => {
  // Ids end at the highest one accepted, and the `x` keeps a name from consisting of blanks or
  // control characters alone.
  const product = fc.record({
    id: fc.integer({ min: 1, max: 999_999_999_999 }),
    sku: fc.string({ unit: 'binary', maxLength: 20 }),
    name: fc.string({ unit: 'binary', minLength: 1, maxLength: 40 }).map((name) => `x${name}`),
  });
  void fc.assert(
    fc.property(fc.uniqueArray(product, { selector: ({ id }) => id, minLength: 1 }), (products) => {
      const sent = new PortableCatalog('r', products.map(Product.fromJson).map(PortableProduct.fromProduct));
      expect(PortableCatalog.decode(sent.encode()).rows).toEqual(sent.rows);
    }),
  );
});

const good = text(catalog.encode());
const content = { kind: 'zelvora.catalog', revision: 'r', rows: [[1, 'A', 'B']] as unknown[] };

// The cases follow the order of the checks in `decode`. Counts lie just past their limits: 144,004
// commas against 3 × 48,000 + 3 = 144,003, and 48,001 inner brackets plus the outer one against
// 48,001. The escaped half character parses, but is written back as a replacement character, so
// the bytes differ.
test.each<[string, Uint8Array, string]>([
  ['nothing', new Uint8Array(), 'catalog size'],
  ['too much', new Uint8Array(4_194_305), 'catalog size'],
  ['too many commas', bytes(`[${','.repeat(144_004)}`), 'catalog size'],
  ['too many rows', bytes(`[${'[]'.repeat(48_001)}`), 'catalog shape'],
  ['depth', bytes('[[[['), 'catalog shape'],
  ['an inner object', bytes('{"a":{'), 'catalog shape'],
  ['no JSON', bytes('{"a"'), 'catalog text'],
  ['no UTF-8', Uint8Array.of(0x22, 0xff, 0x22), 'catalog text'],
  ['a fifth member', signed({ ...content, more: 1 }), 'catalog envelope'],
  ['another kind', signed({ ...content, kind: 'x' }), 'catalog envelope'],
  ['a short row', signed({ ...content, rows: [[1, 'A']] }), 'catalog row'],
  ['a code as number', signed({ ...content, rows: [[1, 2, 'B']] }), 'catalog row'],
  ['an id too high', signed({ ...content, rows: [[1_000_000_000_000, 'A', 'B']] }), 'catalog rows'],
  ['no name', signed({ ...content, rows: [[1, 'A', '']] }), 'catalog rows'],
  ['a name with a space behind', signed({ ...content, rows: [[1, 'A', 'B ']] }), 'catalog rows'],
  ['a hidden mark', signed({ ...content, rows: [[1, 'A', 'B\u200f']] }), 'catalog rows'],
  ['an id twice', signed({ ...content, rows: Array(2).fill([1, 'A', 'B']) }), 'catalog rows'],
  ['a space more', bytes(good.replace(',', ', ')), 'catalog checksum'],
  ['a changed code', bytes(good.replace('A-1', 'A-2')), 'catalog checksum'],
  ['an escaped letter', signed({ ...content, rows: [[1, 'A', '\ud800']] }), 'catalog checksum'],
])('a file with %s is refused', (_, file, message) => {
  // Anchored at both ends, since `catalog row` would otherwise match `catalog rows` too.
  expect(() => PortableCatalog.decode(file)).toThrow(new RegExp(`^${message}$`));
});

// Words match anywhere in a row's text: `2` is found within `12`, but only the second row also has
// the other word.
test.each([
  ['۱۲ ك', [1, 2]],
  ['a-1', [1]],
  ['شود 2', [2]],
  ['  ', [1, 2]],
  ['هیچ', []],
])('a search for %j finds %j', (query, ids) => {
  expect(catalog.search(query).map((row) => row.id)).toEqual(ids);
});
