/*
 * Pins the tile measures at the edges where they change, with plain functions as text scalers and
 * nothing rendered.
 */
import { expect, test } from 'vitest';
import { CatalogTileMetrics as metrics } from './catalog-tile-metrics.ts';

/** Shows a text of 14 points in this size, and all others in proportion. */
const showing = (size: number) => (points: number) => (points * size) / 14;

test('heights follow the text; the title gets a fifth line only with larger ones', () => {
  const { titleHeight, codeHeight, modelHeight, priceHeight, titleLines } = metrics;
  // With text at its plain size: 14 * 1.45 * 4 + 1 = 82.2, 11 * 1.65 + 50 = 68.15, 12 * 1.55 =
  // 18.6 and 15 * 2 = 30.
  const heights = [titleHeight, codeHeight, modelHeight, priceHeight].map((height) => height(showing(14)));
  for (const [index, expected] of [82.2, 68.15, 18.6, 30].entries()) {
    expect(heights[index]).toBeCloseTo(expected);
  }
  expect([titleLines(showing(16)), titleLines(showing(16.1))]).toEqual([4, 5]);
});

test('a row gives its photo, price and stock the room that there is', () => {
  const { rowPhoto, barPrice, stackStock } = metrics;
  // The photo takes 0.35 of the width, held between 104 and 168: 280 gives 98 and so 104, 400
  // gives 140, 600 gives 210 and so 168.
  expect([280, 400, 600].map(rowPhoto)).toEqual([104, 140, 168]);
  const bar = (width: number, quantity: boolean, size = 14) => barPrice(showing(size), width, { quantity });
  expect([bar(406, true), bar(405.9, true), bar(310, false), bar(309.9, false)]).toEqual([
    true,
    false,
    true,
    false,
  ]);
  expect([bar(500, false, 18), bar(500, false, 18.1)]).toEqual([true, false]);
  const stacks = (inStock: boolean, width: number, size = 14) => stackStock(showing(size), inStock, width);
  // In stock a width of 154 is just enough; otherwise 181 is needed. Above a text size of 21 even
  // 900 does not help.
  expect([stacks(true, 154), stacks(true, 153), stacks(false, 180), stacks(true, 900, 21.1)]).toEqual([
    false,
    true,
    true,
    true,
  ]);
});
