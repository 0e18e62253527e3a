/*
 * Lays each conflict of the table over a request for five pieces, of which the account has one,
 * and compares the count that comes out.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { piecesLeft } from './pieces-left.ts';

test.each<[string, JsonObject, number | undefined, number | undefined]>([
  ['the shop says how many there are', { code: 'out_of_stock', stock_quantity: 3 }, 9, 3],
  ['a line changed elsewhere, of which there are enough', { stock_quantity: 5 }, 0, undefined],
  ['a line changed elsewhere, of which there are too few as well', { stock_quantity: 4 }, 9, 4],
  ['a shop without numbers, and a product that was read since', { code: 'out_of_stock' }, 2, 2],
  ['a shop without numbers, and an old copy of the product', { code: 'out_of_stock' }, 9, 1],
  ['a line changed elsewhere', { code: 'quantity_changed' }, 2, undefined],
])('%s', (_, conflict, known, left) => {
  const product = new Product({ id: 7, stock_quantity: known ?? null });
  // The conflict is spread last, so its own members win. Without a told number, a known 9 is not
  // below the requested 5, and the current 1 counts instead.
  expect(piecesLeft({ requested_quantity: 5, current_quantity: 1, ...conflict }, product)).toBe(left);
});
