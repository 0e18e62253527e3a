/*
 * Checks the cap on a stock and the reading of typed digits, whose failures are compared by their
 * exact message.
 */
import { expect, test } from 'vitest';
import { quantityLimits } from './quantity-limits.ts';
import { readQuantity } from './read-quantity.ts';

test.each([
  [undefined, 999],
  [3, 3],
  [5000, 999],
])('a stock of %o sells %i at most', (max, most) => {
  expect(quantityLimits(0, max).max).toBe(most);
});

// Thirty nines yield no number and are answered like an empty field; 1000 is a number, but out of
// range.
test.each([
  ['۱۲', 12],
  ['١٢', 12],
  ['0012', 12],
  ['0', 0],
  ['999', 999],
  ['', 'تعداد را وارد کنید.'],
  ['9'.repeat(30), 'تعداد را وارد کنید.'],
  ['1000', 'تعداد باید بین 0 و 999 باشد.'],
])('«%s» reads as %o', (text, expected) => {
  const read = readQuantity(text, { min: 0, max: 999 });
  expect('quantity' in read ? read.quantity : read.error).toBe(expected);
});
