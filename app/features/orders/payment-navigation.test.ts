/*
 * Checks which payment pages an order may be paid on, and when the address shown means that the
 * payment has ended.
 */
import { expect, test } from 'vitest';
import type { JsonValue } from '../../base/json.ts';
import { PaymentNavigation } from './payment-navigation.ts';

const bank = 'https://pay.example';
/**
 * The 5 is dropped, since only strings are kept as hosts.
 */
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
  // The return address has its last word unescaped and the shown one has it in percent escapes;
  // both are brought to one written form before they are compared.
  expect(navigation.completed('https://shop.example/%D9%BE%D8%A7%DB%8C%D8%A7%D9%86?a=1')).toBe(true);
  expect(navigation.completed('https://shop.example/%D9%BE%D8%A7%DB%8C%D8%A7%D9%86?a=2')).toBe(false);
  // Here the empty path becomes `/` and `%d8` becomes `%D8`, so the two match.
  const atHome = new PaymentNavigation({ ...payment, return_url: 'https://shop.example?paid=%d8%a8' });
  expect(atHome.completed('https://shop.example/?paid=%D8%A8')).toBe(true);
  // None of these ends a payment: the payment page itself, a host outside the list, and no
  // address.
  for (const return_url of [payment.url, 'https://other.example/', null]) {
    const other = new PaymentNavigation({ ...payment, return_url });
    expect(other.completed(String(return_url))).toBe(false);
  }
});
