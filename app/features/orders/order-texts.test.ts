/*
 * Pins the Persian text of order amounts and status slugs, including amounts that are no number.
 */
import { expect, test } from 'vitest';
import { orderMoney } from './order-money.ts';
import { orderStatus } from './order-states.ts';

test.each([
  ['12500', 'IRT', '۱۲٬۵۰۰ تومان'],
  [990.5, 'IRR', '۹۹۰٫۵ ریال'],
  ['abc', 'IRT', '— تومان'],
  ['', 'IRT', '— تومان'],
  ['7', 'EUR', '۷ EUR'],
])('%s in %s is %s', (amount, currency, text) => {
  expect(orderMoney(amount, currency)).toBe(text);
});

test('a state that only the shop knows is named as the shop names it', () => {
  // Every plain object inherits a `constructor`; the lookup in a Map does not find it.
  expect(['on-hold', 'shipped', 'constructor'].map(orderStatus)).toEqual([
    'در انتظار بررسی',
    'shipped',
    'constructor',
  ]);
});
