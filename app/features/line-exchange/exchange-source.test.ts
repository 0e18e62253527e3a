/*
 * Checks which rows may leave the phone. Products and order items go through `productLine` and
 * `orderLine`, which give a line or nothing, and `exchangeSource` then drops repeated products and
 * counts all that is lost.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { CartLine } from '../../data/cart-line.ts';
import { OrderItem } from '../orders/order-item.ts';
import { sampleProduct } from './exchange-scene.testing.ts';
import { exchangeSource, orderLine, productLine } from './exchange-source.ts';

test('what needs a model, or stands there twice, can not be sent', () => {
  const lines = [
    productLine(sampleProduct(1), 1),
    productLine(sampleProduct(2, 'B', 'variable'), 1),
    productLine(sampleProduct(3), 2),
    productLine(sampleProduct(4), 1),
    productLine(sampleProduct(3), 5),
  ];
  // Of five candidates the variable product is already nothing, and both rows of product 3 drop
  // out because their quantities disagree on what to send. Two lines are left, so 5 - 2 = 3 are
  // unavailable.
  const source = exchangeSource('order', lines);
  expect(source).toEqual({ kind: 'order', lines: [lines[0], lines[3]], unavailable: 3 });
});

// Each row breaks a single rule, so no other check can hide the one that is meant.
test.each([
  [0, 'a', 1],
  [2_147_483_648, 'a', 1],
  [1, 'a b', 1],
  [1, 'a'.repeat(33), 1],
  [1, 'a', 0],
  [1, 'a', 10_000],
])('product %j with the code %j can not be sent %j times', (id, sku, quantity) => {
  expect(productLine(sampleProduct(id, sku), quantity)).toBeUndefined();
});

// A model of 0 or none at all means the product's own number counts, while a model above 0
// replaces it. A model that can't be read, such as -1 or null, refuses the item instead of falling
// back to the product.
test.each<[JsonObject, string | undefined]>([
  [{ product_id: 5, sku: 'A', quantity: 2 }, '5:A:2'],
  [{ product_id: 5, variation_id: 0, sku: 'A', quantity: '03' }, '5:A:3'],
  [{ product_id: 5, variation_id: 6, sku: 'A', quantity: '3' }, '6:A:3'],
  [{ product_id: '5', variation_id: '6', sku: 'A', quantity: 1 }, '6:A:1'],
  [{ product_id: 5, variation_id: -1, sku: 'A', quantity: 1 }, undefined],
  [{ product_id: 5, variation_id: null, sku: 'A', quantity: 1 }, undefined],
  [{ sku: 'A', quantity: 1 }, undefined],
  [{ product_id: 5, sku: 'A', quantity: '3.0' }, undefined],
  [{ product_id: 5, sku: 'A' }, undefined],
  [{ product_id: 5, sku: 12, quantity: 1 }, undefined],
  // Known products: 1 from the lists, 2 from the cart, 3 has models, 4 is kept under a wrong number.
  [{ product_id: 1, sku: '', quantity: 1 }, '1:S1:1'],
  [{ product_id: 2, quantity: 1 }, '2:S2:1'],
  [{ product_id: 3, sku: 'A', quantity: 1 }, undefined],
  [{ product_id: 4, sku: 'A', quantity: 1 }, undefined],
  [{ product_id: 5, sku: '', quantity: 1 }, '5::1'],
])('the item %j is sent as %s', (item, sent) => {
  const known = {
    knownProducts: new Map([
      [1, sampleProduct(1)],
      [3, sampleProduct(3, 'C', 'variable')],
      [4, sampleProduct(40)],
    ]),
    cartLines: new Map([[2, new CartLine(sampleProduct(2), 7)]]),
  };
  // Product 4 is found as number 40, so the line is refused rather than given the code of another
  // product.
  const line = orderLine(known, new OrderItem(item));
  expect(line && `${line.productId}:${line.sku}:${line.quantity}`).toBe(sent);
});
