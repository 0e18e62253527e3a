import { expect, test } from 'vitest';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { CheckoutItem } from './checkout-item.ts';
import { CheckoutOffer } from './checkout-offer.ts';

const item: JsonObject = {
  product_id: 5,
  variation_id: 0,
  quantity: 2,
  name: ' <b>برد</b> &amp; کابل ',
  unit_price: '100',
  line_subtotal: '200',
  line_total: '00200',
  image: 'https://media.zelvora.example/a.webp',
};

test('the lines of an order are read as a whole or not at all', () => {
  expect(
    CheckoutItem.parseSnapshot([
      { ...item, sku: 7 },
      { ...item, image: 'http://a.example/' },
    ]),
  ).toEqual([
    { quantity: 2, name: 'برد & کابل', sku: '', total: '00200', image: item.image },
    { quantity: 2, name: 'برد & کابل', sku: '', total: '00200', image: undefined },
  ]);
  const changes: JsonObject[] = [
    { product_id: 0 },
    { variation_id: -1 },
    { quantity: 0 },
    { quantity: '2' },
    { name: '<br>' },
    { unit_price: '1.5' },
    { line_subtotal: '-1' },
    { line_total: 200 },
    { line_total: '9223372036854775808' },
  ];
  for (const change of changes)
    expect(CheckoutItem.parseSnapshot([item, { ...item, ...change }])).toBeUndefined();
  for (const value of [undefined, {}, [], [5], Array(501).fill(item)]) {
    expect(CheckoutItem.parseSnapshot(value)).toBeUndefined();
  }
  expect(CheckoutItem.parseSnapshot(Array(500).fill(item))).toHaveLength(500);
});

test.each<[JsonValue, JsonObject, string]>([
  ['12345', { code: 'IRT' }, '۱۲٬۳۴۵ تومان'],
  [12345, { code: 'IRT', symbol: 'T' }, '۱۲٬۳۴۵ تومان'],
  ['9007199254740993', { code: 'IRR' }, '۹٬۰۰۷٬۱۹۹٬۲۵۴٬۷۴۰٬۹۹۳ ریال'],
  ['12345', { code: 'USD', symbol: '$', minor_unit: 2 }, '۱۲۳٫۴۵ $'],
  ['12000000', { code: 'EUR', minor_unit: 9 }, '۱۲ EUR'],
  [12.5, { code: 'IRT' }, '—'],
  ['', { code: 'IRT' }, '—'],
])('%j in %j is read as %s', (total, currency, text) => {
  const { totals } = new CheckoutOffer({ totals: { total, discount: null }, currency });
  expect(totals).toMatchObject({ total: { text, currency: currency.code }, discount: undefined });
});
