/*
 * Builds a real scrolling list in the browser and checks which products count as seen before and
 * after scrolling.
 */
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-react';
import { ProductsInSight } from '../../app-state/catalog/products-in-sight.ts';
import { ViewPlace } from '../../toolkit/pages/view-place.ts';
import { watchProductsOnScreen } from './products-on-screen.ts';

test('of a long list only what is on the screen counts as seen, and a scrolled list is looked at again', async () => {
  const inSight = new ProductsInSight();
  const stop = watchProductsOnScreen(inSight);
  await render(
    <div data-testid="list" style={{ blockSize: innerHeight, overflowY: 'auto' }}>
      {[1, 2, 3].map((id) => (
        <div key={id} data-product={id} style={{ blockSize: innerHeight }} />
      ))}
    </div>,
  );
  // The last one is shown without a tile.
  for (const id of [1, 2, 3, 4]) inSight.show(id, new ViewPlace());
  // Each tile is as high as the window, so the second one starts no higher than its bottom edge.
  // Product 4 has no tile and therefore counts as seen.
  expect([...inSight.ids]).toEqual([1, 4]);
  const look = vi.fn();
  inSight.addListener(look);
  // One and a half windows down, halves of tiles 2 and 3 show.
  document.querySelector('[data-testid=list]')?.scrollTo(0, 1.5 * innerHeight);
  await expect.poll(() => look.mock.calls.length).toBeGreaterThan(0);
  expect([...inSight.ids]).toEqual([2, 3, 4]);
  stop();
});
