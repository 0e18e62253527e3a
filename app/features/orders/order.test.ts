/*
 * Checks how orders and their items are read from loose JSON: the title and id, the payment that a
 * receipt carries beside its order, and the product an item leads to.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { Order } from './order.ts';
import { OrderItem } from './order-item.ts';

test('an order is called by its number, else by its id, and has no invoice before it is billed', () => {
  const read = (json: JsonObject) => {
    const { id, title, invoiceNumber } = new Order(json);
    return [id, title, invoiceNumber];
  };
  expect(read({ id: 12, number: 'Z-7', invoice_number: 'F1' })).toEqual(['12', 'سفارش Z-7', 'F1']);
  // This id is 2^53 + 1, which a number cannot hold, so it has to stay text from the JSON to the
  // title. The blank invoice number counts as none.
  expect(read({ id: '9007199254740993', invoice_number: ' ' })).toEqual([
    '9007199254740993',
    'سفارش 9007199254740993',
    undefined,
  ]);
});

test('what is to be paid for a receipt stands beside its order', () => {
  const payment = { url: 'https://pay.example/', allowed_hosts: ['pay.example'] };
  const { title, payment: now } = Order.ofReceipt({ order: { id: 1, payment: { url: null } }, payment });
  expect([title, now.supported]).toEqual(['سفارش 1', true]);
  // A receipt without a payment of its own puts null over the one inside the order.
  expect(Order.ofReceipt({ order: { id: 1, payment } }).payment.supported).toBe(false);
});

test.each([
  [{ variation_id: 0, product_id: 42 }, 42],
  [{ variation_id: '43', product_id: 42 }, 43],
  [{ variation_id: null, product_id: '42' }, 42],
  [{ product_id: 42 }, 42],
  [{ variation_id: 0, product_id: 0 }, 0],
])('the item %j leads to product %d', (item, id) => {
  expect(new OrderItem(item).boughtId).toBe(id);
});
