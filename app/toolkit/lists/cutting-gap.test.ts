/*
 * Puts rows of items 100 wide, with a usual gap of 12, through `cuttingGap` and compares the
 * rounded results.
 */
import { expect, test } from 'vitest';
import { cuttingGap } from './cutting-gap.ts';

test.each([
  ['fits as a whole', 3, 340, 12],
  ['has a good part of the next item in view', 9, 300, 12],
  ['ends just before the next item', 9, 339, 4],
  ['ends just behind an item', 9, 322, 21],
  ['would have to push its items together', 9, 335, 28],
  ['shows a part of its first item', 9, 80, 12],
  ['has room for one item alone', 9, 105, 12],
])('a row that %s', (_, count, room, expected) => {
  const gap = cuttingGap(Array(count).fill(100), 12, room);
  // A room of 339 gives 12 - 25 / 3, about 3.67, hence 4.
  expect(Math.round(gap)).toBe(expected);
});
