/*
 * Checks the arithmetic behind the row gestures without a page: how far a row slides and where it
 * settles, which action a held finger chooses, and where the preview stands.
 */
import { expect, test } from 'vitest';
import { beginChoice, endChoice, moveChoice } from './held-choice.ts';
import { placeHeldPreview } from './held-preview-place.ts';
import { dragRow, settleRow } from './row-swipe.ts';

test.each([
  ['a short way', 34, 0, 0],
  ['far enough', 35, 0, 76],
  ['far enough to the left', -35, 100, -76],
  ['a short way, with a fling', 10, 500, 76],
  ['with a fling back', 60, -500, 0],
  ['a short way, slowly back', 10, -400, 0],
  ['not at all, with a fling', 0, 500, 0],
])('a row that was moved %s', (_, offset, speed, rests) => {
  // `toBe` tells -0 from 0, and `Math.abs` makes both 0.
  expect(Math.abs(settleRow(offset, speed) - rests)).toBe(0);
});

test('a row never leaves more than its panel free', () => {
  // 70 + 20 would be 90 and is held at 76; 10 - 4 stays 6.
  expect([dragRow(70, 20), dragRow(-70, -20), dragRow(10, -4)]).toEqual([76, -76, 6]);
});

test('only a finger that has moved onto an action chooses it, and only where it is lifted', () => {
  const held = beginChoice({ x: 100, y: 100 });
  const rested = moveChoice(held, { x: 105, y: 105 }, 2);
  // 5 across and 5 down is about 7.1, short of the 12 that count as a move; the next step is
  // exactly 12 and counts.
  expect([rested, endChoice(rested, 2)]).toEqual([held, undefined]);
  const chosen = moveChoice(rested, { x: 100, y: 88 }, 2);
  expect([chosen.selected, endChoice(chosen, 2), endChoice(chosen, 1)]).toEqual([2, 2, undefined]);
  // Back where it began, it still means what lies under it.
  const back = moveChoice(moveChoice(chosen, { x: 0, y: 0 }, undefined), { x: 100, y: 100 }, 0);
  expect([back.selected, endChoice(back, 0)]).toEqual([0, 0]);
});

test('the preview stands where there is more room, within the screen', () => {
  const none = { top: 0, bottom: 0 };
  const place = (x: number, y: number, width = 360, height = 700, insets = none) =>
    placeHeldPreview({ x, y }, { width, height }, insets);
  expect(place(180, 60)).toEqual({ left: 12, top: 78, width: 336, height: 248, isAbove: false });
  // Above the finger are 490, below it 190, so the top is 500 - 248 - 18 = 234.
  expect(place(180, 500)).toMatchObject({ top: 234, isAbove: true });
  expect(place(10, 60, 300)).toMatchObject({ left: 12, width: 276 });
  expect(place(790, 60, 800)).toMatchObject({ left: 398, width: 390 });
  // A keyboard covers the lower half.
  expect(place(180, 300, 360, 700, { top: 0, bottom: 350 })).toMatchObject({ isAbove: true });
  // Both sides offer 70; less the gap of 18 that leaves 52, under the 58 needed.
  expect(place(180, 80, 360, 160)).toBeUndefined();
});
