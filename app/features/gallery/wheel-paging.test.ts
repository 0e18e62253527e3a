/*
 * Feeds followWheel short runs of wheel events and compares the page step that each event yields.
 */
import { expect, test } from 'vitest';
import { followWheel, wheelAtRest } from './wheel-paging.ts';

type Turn = readonly [at: number, x: number, y?: number];

/**
 * Hands each state on to the next event, as a real listener would.
 */
function turn(...turns: readonly Turn[]): readonly number[] {
  let state = wheelAtRest;
  return turns.map(([at, x, y = 0]) => {
    const [next, step] = followWheel(state, { x, y }, at);
    state = next;
    return step;
  });
}

// In the swing, the page turned at 0 blocks others up to 320 ms. The 30 from 300 is kept, so 2
// more at 321 suffice: 32 reaches 28.
test.each<[string, readonly Turn[], readonly number[]]>([
  [
    'two steps in time turn one page',
    [
      [0, 15],
      [180, 15],
    ],
    [0, 1],
  ],
  [
    'two steps with a pause do not',
    [
      [0, 15],
      [181, 15],
    ],
    [0, 0],
  ],
  [
    'nor do steps against each other',
    [
      [0, 15],
      [50, -15],
      [100, -15],
    ],
    [0, 0, -1],
  ],
  [
    'one swing turns one page only',
    [
      [0, 30],
      [100, 30],
      [300, 30],
      [321, 2],
    ],
    [1, 0, 0, 1],
  ],
  [
    'up and down is no way to turn',
    [
      [0, 15],
      [50, 20, 19],
      [100, 15],
    ],
    [0, 0, 0],
  ],
])('%s', (_, turns, pages) => {
  expect(turn(...turns)).toEqual(pages);
});
