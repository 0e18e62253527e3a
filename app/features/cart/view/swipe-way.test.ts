/*
 * Pins down the limits at which a swiped cart row opens, closes or is removed.
 */
import { expect, test } from 'vitest';
import { actionWidth, exitWay, settleSwipe } from './swipe-way.ts';

test('a row stands as far aside as the words behind it need, and never half of a narrow one', () => {
  const widths = [
    [400, 13],
    [200, 13],
    [400, 10],
    [600, 40],
  ] as const;
  expect(widths.map(([width, letters]) => actionWidth(width, letters))).toEqual([122, 96, 116, 192]);
});

// The limit for opening is 0.45 * 122 = 54.9, hence 54 and 55. Removal starts at 0.72 * 400 = 288
// and is decided before speed counts.
test.each([
  ['a little', 54, 0, 'closed'],
  ['nearly half', 55, 0, 'open'],
  ['far, and flung back', 200, -551, 'closed'],
  ['far, and drawn back', 200, -549, 'open'],
  ['nearly out', 288, -2000, 'removed'],
])('a row of 400 points that was pushed %s', (_, extent, speed, end) => {
  expect(settleSwipe(extent, speed, 400, 122)).toBe(end);
});

test('a row that was pushed out goes on to the edge; one that a button removes moves a little', () => {
  // 0.18 * 400 is 72, capped at 68.
  expect([exitWay(300, 400), exitWay(0, 400), exitWay(122, 300)]).toEqual([100, 68, 54]);
});
