/*
 * Checks which attributes are listed for a family and for its models, and in which order. Every
 * case is read against the same family, so the cases differ only in what the product itself brings
 * along.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { specificationsOf } from './product-specifications.ts';

/**
 * Holds both kinds of known values: terms with a slug, and an option that is no term. One term's
 * name ends in a model code, which must vanish for the model with that code alone.
 */
const color = {
  name: 'رنگ',
  slug: 'pa_color',
  variation: true,
  terms: [
    { name: 'قرمز &amp; آبی', slug: 'red-blue' },
    { name: 'سبز [S71]', slug: 'green' },
  ],
  options: ['نقره‌ای'],
};
/**
 * Model 72 has its value recorded here and not in its own data. The varying attributes stand among
 * the others, to show that a model gets them last.
 */
const family = new Product({
  id: 7,
  attributes: [
    { name: 'وزن', terms: [{ name: '12 g' }] },
    color,
    { name: 'توان', options: ['<b>5</b> W', '9 W'] },
    { name: 'طول', slug: 'length', variation: true },
  ],
  variations: [{ id: 72, attributes: { attribute_pa_color: 'green' } }],
});

function shown(json: JsonObject): string[] {
  const product = new Product(json);
  return specificationsOf(product, family).map(({ name, values }) => `${name}: ${values.join(', ')}`);
}

// The term for green loses its ending for S71 but keeps it for S72. Gold is neither term nor
// option, so the whole attribute is left out.
test.each<[string, JsonObject, string[]]>([
  ['the family itself', family.json, ['وزن: 12 g', 'رنگ: قرمز & آبی, سبز [S71]', 'توان: 5 W, 9 W', 'طول: ']],
  [
    'a model: its own values in place, and what it was made of',
    {
      id: 71,
      sku: 'S71',
      attributes: [{ name: 'توان', options: ['5 W'] }],
      variation_attributes: { attribute_pa_color: 'green', length: '20 cm' },
    },
    ['وزن: 12 g', 'توان: 5 W', 'رنگ: سبز', 'طول: 20 cm'],
  ],
  [
    'a model whose values only the family knows',
    { id: 72, sku: 'S72' },
    ['وزن: 12 g', 'توان: 5 W, 9 W', 'رنگ: سبز [S71]'],
  ],
  [
    'a value that is no term but an option',
    { id: 73, variation_attributes: { pa_color: 'نقره‌ای' } },
    ['وزن: 12 g', 'توان: 5 W, 9 W', 'رنگ: نقره‌ای'],
  ],
  [
    'a value that the family does not know',
    { id: 74, variation_attributes: { attribute_pa_color: 'gold' } },
    ['وزن: 12 g', 'توان: 5 W, 9 W'],
  ],
])('%s', (_, json, expected) => {
  expect(shown(json)).toEqual(expected);
});
