/*
 * Checks how `productSpecs` cleans, skips and replaces attributes, and that no product gives an
 * empty map.
 */
import { expect, test } from 'vitest';
import type { JsonValue } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { productSpecs } from './product-specs.ts';

test('specifications are read from options or terms; a later one of the same name takes its place', () => {
  // Markup, blank options, terms without a name and attributes without a name or values all drop
  // out. The second voltage replaces the first value but keeps its first place.
  const attributes: JsonValue = [
    { name: ' <b>ولتاژ</b> ', options: ['5V', ' ', '12V'] },
    { name: 'رنگ', terms: [{ name: 'آبی &amp; سفید' }, {}, 'قرمز'] },
    'no attribute',
    { name: 'وزن', options: [] },
    { options: ['بی‌نام'] },
    { name: 'ولتاژ', options: ['3.3V'] },
  ];
  expect([...productSpecs(new Product({ attributes }))]).toEqual([
    ['ولتاژ', '3.3V'],
    ['رنگ', 'آبی & سفید'],
  ]);
  expect(productSpecs(undefined).size).toBe(0);
});
