import { expect, test } from 'vitest';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { bankTransferOf } from './bank-transfer.ts';
import { CheckoutItem } from './checkout-item.ts';
import { CheckoutOffer } from './checkout-offer.ts';
import { PaymentNavigation } from './payment-navigation.ts';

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

const bank = 'https://pay.example';
const hosts = ['pay.example', 5, 'shop.example'];

test.each<[string, JsonValue, JsonValue, boolean]>([
  ['a page of the bank', `${bank}/p?a=1`, hosts, true],
  ['with the port written out', 'https://PAY.example:443/p', hosts, true],
  ['over http', 'http://pay.example/p', hosts, false],
  ['on another port', 'https://pay.example:8443/p', hosts, false],
  ['with a user', 'https://a@pay.example/p', hosts, false],
  ['of another host', 'https://a.pay.example/p', hosts, false],
  ['without hosts', `${bank}/p`, 'pay.example', false],
  ['without a page', null, hosts, false],
])('an order can be paid: %s', (_, url, allowed_hosts, isSupported) => {
  expect(new PaymentNavigation({ url, allowed_hosts }).supported).toBe(isSupported);
});

test('a payment has ended at exactly its return address', () => {
  const payment = { url: `${bank}/p`, return_url: 'https://shop.example/پایان?a=1', allowed_hosts: hosts };
  const navigation = new PaymentNavigation(payment);
  expect(navigation.completed('https://shop.example/%D9%BE%D8%A7%DB%8C%D8%A7%D9%86?a=1')).toBe(true);
  expect(navigation.completed('https://shop.example/%D9%BE%D8%A7%DB%8C%D8%A7%D9%86?a=2')).toBe(false);
  const atHome = new PaymentNavigation({ ...payment, return_url: 'https://shop.example?paid=%d8%a8' });
  expect(atHome.completed('https://shop.example/?paid=%D8%A8')).toBe(true);
  for (const return_url of [payment.url, 'https://other.example/', null]) {
    const other = new PaymentNavigation({ ...payment, return_url });
    expect(other.completed(String(return_url))).toBe(false);
  }
});

test('a transfer is described by what the shop says of it, and only while it is awaited', () => {
  const payment: JsonObject = {
    status: 'awaiting_bank_transfer',
    instructions: '<p> </p>',
    bank_accounts: [{ iban: 'IR1', bank_name: ' بانک ', note: 'x' }, { iban: 5 }, 'x'],
  };
  expect(bankTransferOf(payment)).toMatchObject({
    instructions: '',
    accounts: [
      [
        { key: 'bank_name', value: 'بانک', isCode: false },
        { key: 'iban', value: 'IR1', isCode: true },
      ],
    ],
  });
  expect(bankTransferOf({ ...payment, bank_accounts: [{ iban: 5 }] })).toBeUndefined();
  expect(bankTransferOf({ ...payment, status: 'paid' })).toBeUndefined();
});
