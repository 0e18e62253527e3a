/*
 * Checks besidePin on a grid of two rows of three, where place 1 has no pin and is either passed
 * over or ends the way.
 */
import { expect, test } from 'vitest';
import { besidePin } from './beside-pin.ts';

test.each([
  [0, 'ArrowRight', 2],
  [2, 'ArrowRight', undefined],
  [2, 'ArrowDown', 5],
  [5, 'ArrowLeft', 4],
  [4, 'ArrowUp', undefined],
  [3, 'ArrowUp', 0],
  [0, 'Enter', undefined],
])('from place %i %s leads to %s', (at, key, next) => {
  const grid = ['p-p', 'ppp'].map((row) =>
    [...row].map((pin) => ({ state: pin === '-' ? 'missing' : 'pin' })),
  );
  expect(besidePin(grid, at, key)).toBe(next);
});
