/*
 * Checks where the layout changes from phone to tablet to wide, and how the buy button and price
 * share a width. Letters get a fixed width, so the results can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { Product } from '../../domain/product.ts';
import { productLayout } from './product-layout.ts';
import { purchaseLayout } from './purchase-layout.ts';

test.each([
  [360, 780, 'phone'],
  [780, 360, 'phone'],
  [600, 960, 'tablet'],
  [899, 700, 'tablet'],
  [900, 539, 'phone'],
  [900, 540, 'wide'],
  [1000, 1000, 'tablet'],
])('a room of %d × %d is that of a %s', (width, height, expected) => {
  const { wide, tablet } = productLayout(width, height);
  expect(wide ? 'wide' : tablet ? 'tablet' : 'phone').toBe(expected);
  expect(wide && !tablet).toBe(false);
});

const product = new Product({
  is_in_stock: true,
  prices: { price: '1000', regular_price: '2000000', currency_code: 'IRT' },
});

function arrange(width: number, scale = 1, shown = product) {
  return purchaseLayout(shown, 'label', {
    ...productLayout(width, 700),
    width,
    // Scales text as a shopper's larger letters would.
    scaleText: (points) => points * scale,
    // Every letter is half as wide as it is high.
    measure: (text, points) => (text.length * points * scale) / 2,
  });
}

test('price and action stand side by side only where both have room', () => {
  expect(arrange(599).stacked).toBe(true);
  // 600 × 0.56 = 336, more than the label or the least width needs.
  expect(arrange(600)).toEqual({ stacked: false, buttonWidth: expect.closeTo(336) });
  // This room is wide: (928 - 28) × 54 / 100 = 486.
  expect(arrange(928)).toEqual({ stacked: false, buttonWidth: 486 });
  // At scale 4 the least width of 155 grows to 620, more than the whole room.
  expect(arrange(600, 4).stacked).toBe(true);
  // The scaled least width, 155 × 1.3 = 201.5, beats 340 × 0.56 = 190.4.
  expect(arrange(340, 1.3).buttonWidth).toBeCloseTo(201.5);
  const soldOut = new Product({ ...product.json, is_in_stock: false });
  // The button takes 465, the gap 12 and the sold out label 149.5: 626.5 in all, too much for 600.
  expect(arrange(600, 3, soldOut).stacked).toBe(true);
});
