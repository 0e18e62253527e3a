/*
 * Checks `placeBeside` with plain numbers and no browser layout: first points without size, then a
 * button with a gap to keep.
 */
import { expect, test } from 'vitest';
import { placeBeside } from './place-beside.ts';

/**
 * With a margin of 8, panels have x from 8 to 352 and y from 8 to 772.
 */
const screen = { x: 0, y: 0, width: 360, height: 780 };
const panel = { width: 200, height: 300 };

test.each([
  ['right to left it extends to the left of a point', { x: 300, y: 100 }, true, { x: 100, y: 100 }],
  ['and to the right when there is no room', { x: 50, y: 100 }, true, { x: 50, y: 100 }],
  ['left to right it extends to the right', { x: 50, y: 100 }, false, { x: 50, y: 100 }],
  ['near the lower edge it goes up', { x: 300, y: 700 }, true, { x: 100, y: 400 }],
  ['where it fits on neither side it stays on the screen', { x: 180, y: 400 }, true, { x: 8, y: 400 }],
])('%s', (_case, point, rightToLeft, expected) => {
  expect(placeBeside({ ...point, width: 0, height: 0 }, panel, screen, { rightToLeft })).toMatchObject(
    expected,
  );
});

test('beside a button it never covers it, and shrinks to the room that is left', () => {
  // Below the button 772 - 452 leaves 320 points, above it 400 - 4 - 8 leaves 388. The panel of
  // 300 stays below; one of 600 fits neither and takes the larger side.
  const button = { x: 300, y: 400, width: 48, height: 48 };
  expect(placeBeside(button, panel, screen, { rightToLeft: true })).toMatchObject({
    x: 148,
    y: 452,
    maxHeight: 320,
    origin: 'right top',
  });
  const tall = placeBeside(button, { width: 200, height: 600 }, screen, { rightToLeft: true });
  expect([tall.y, tall.maxHeight]).toEqual([8, 388]);
});
