/*
 * Runs finger paths through a PullGesture and checks whether letting go asks for a renewal.
 */
import { expect, test } from 'vitest';
import { type Point, PullGesture } from './pull-gesture.ts';

/**
 * From y 200, a finger at 338 is 138 points down; less the slop of 10, that is just the 128
 * needed, and 337 falls one short.
 */
const from = { x: 100, y: 200 };

test.each<[string, boolean, readonly (Point & { below?: boolean })[], boolean]>([
  [
    'far enough',
    true,
    [
      { x: 104, y: 260 },
      { x: 110, y: 338 },
    ],
    true,
  ],
  ['not far enough', true, [{ x: 100, y: 337 }], false],
  [
    'down and back again',
    true,
    [
      { x: 100, y: 400 },
      { x: 100, y: 210 },
    ],
    false,
  ],
  ['in the middle of the list', false, [{ x: 100, y: 400 }], false],
  [
    'along a shelf, and only then down',
    true,
    [
      { x: 130, y: 215 },
      { x: 130, y: 400 },
    ],
    false,
  ],
  [
    'the list itself has moved',
    true,
    [
      { x: 100, y: 180, below: true },
      { x: 100, y: 400 },
    ],
    false,
  ],
])('a pull %s', (_case, atTop, moves, renews) => {
  const pull = new PullGesture();
  pull.begin(from, atTop);
  for (const { below = false, ...point } of moves) pull.move(point, !below);
  expect(pull.end()).toBe(renews);
  // Ending also resets the gesture, whether or not it was armed.
  expect(pull.progress).toBe(0);
});
