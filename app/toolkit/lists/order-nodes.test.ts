/*
 * Checks which positions `alreadyRising` keeps in fixed lists, and that what it keeps of random
 * distinct integers rises.
 */
import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { alreadyRising } from './order-nodes.ts';

test('as many as possible stay where they are', () => {
  for (const { numbers, staying } of [
    { numbers: [1, 2, 3], staying: [0, 1, 2] },
    { numbers: [7, 8, 3, 4, 5], staying: [2, 3, 4] },
    { numbers: [4, 5, 6, 2], staying: [0, 1, 2] },
    { numbers: [], staying: [] },
  ]) {
    // The set is filled from the last position back to the first, so it is sorted before it is
    // compared.
    expect([...alreadyRising(numbers)].sort((a, b) => a - b)).toEqual(staying);
  }
  void fc.assert(
    fc.property(fc.uniqueArray(fc.integer()), (numbers) => {
      const kept = numbers.filter((_, at) => alreadyRising(numbers).has(at));
      expect(kept).toEqual([...kept].sort((a, b) => a - b));
    }),
  );
});
