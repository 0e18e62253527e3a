/*
 * Checks the arithmetic of the product list: columns and widths by screen, the change to rows for
 * large texts, and the number of loading tiles.
 */
import { expect, test } from 'vitest';
import { countPlaceholders, layProducts, pageMargin } from './product-list-layout.ts';

const lay = (screenWidth: number, textSize = 14, grid = true) =>
  layProducts({
    grid,
    screenWidth,
    margin: pageMargin(screenWidth),
    // `textSize` is what a text of 14 points comes out as.
    scaleText: (points) => (points * textSize) / 14,
  });

// At 360 the margins leave 320: (320 + 12) / 162 gives 2 columns of (320 - 12) / 2 = 154. At 1200
// six would fit, but five is the most.
test.each([
  [200, 1, 160],
  [360, 2, 154],
  [412, 2, 180],
  [600, 3, 520 / 3],
  [1024, 5, 184],
  [1200, 5, 198.4],
])('on a screen %i wide, %i products stand side by side', (width, columns, cellWidth) => {
  const layout = lay(width);
  expect([layout.rows, layout.columns]).toEqual([false, columns]);
  expect(layout.cellWidth).toBeCloseTo(cellWidth, 5);
});

// Exactly 22 still keeps the grid.
test('large texts have no room in a grid', () => {
  expect([lay(360, 22).rows, lay(360, 22.1).rows, lay(360, 14, false).rows]).toEqual([false, true, true]);
});

test('loading tiles fill the last line, or make one more', () => {
  const three = lay(600);
  expect([7, 6, 0].map((products) => countPlaceholders(three, products))).toEqual([2, 3, 6]);
  expect(countPlaceholders({ ...three, rows: true }, 7)).toBe(2);
});
