/*
 * Plays the way back from a product page in a rendered page: a lazy grid of 500 products in two
 * columns, a CatalogReturn bound to its ListPosition, and a page stack whose transition gets that
 * same CatalogReturn. The open helper wires them together, and the tests then open and close
 * routes. Expected offsets follow from tiles 200 high in a window 780 high, so changing either
 * size changes the numbers.
 */
import { expect, test } from 'vitest';
import { LazyGrid, LazyScroller } from '../../toolkit/lists/lazy-scroller.tsx';
import { ListPosition } from '../../toolkit/lists/list-position.ts';
import { holdMotion } from '../../toolkit/pages/hold-motion.testing.ts';
import { renderPage } from '../../toolkit/pages/test-page.testing.tsx';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { catalogProductTransition } from './catalog-product-transition.ts';
import { CatalogReturn } from './catalog-return.ts';
import { useReturnLight } from './use-return-light.tsx';
import '../../design/theme/theme.css';

const ids = Array.from({ length: 500 }, (_, index) => index + 1);

function Tile({ origin, id }: { origin: CatalogReturn; id: number }) {
  return (
    <div data-product={id}>
      <button type="button">محصول {id}</button>
      {useReturnLight(origin, id)}
    </div>
  );
}

async function open({ reducedMotion = false } = {}) {
  const list = new ListPosition();
  const origin = new CatalogReturn(list);
  const page = await renderPage(
    <LazyScroller position={list}>
      <LazyGrid
        items={ids}
        keyOf={(id) => id}
        columns={2}
        height={200}
        tile={(id) => <Tile origin={origin} id={id} />}
      />
    </LazyScroller>,
    new TestDevice({ reducedMotion }),
  );
  // With false the attribute is removed, so a test without reduced motion does not inherit it from
  // an earlier one.
  document.documentElement.toggleAttribute('data-reduced-motion', reducedMotion);
  const openProduct = (id: number) => {
    // The target has to be set before the route opens, since bounds() yields nothing without one.
    origin.follow(id);
    const route = page.stack.open({
      view: () => <main data-testid="product">صفحه</main>,
      transition: catalogProductTransition(origin),
    });
    // Closing is what calls returned(), which forgets the target. The tile may light up only with
    // motion, and when no other page is left to pop.
    void route.closed.then(() => origin.returned(!reducedMotion && page.stack.canPop === false));
    return route;
  };
  // Without the exact match, the text of product 1 would also be found in those of 10 and 100.
  const tile = (id: number) => page.screen.getByText(`محصول ${id}`, { exact: true });
  return { ...page, list, origin, openProduct, tile };
}

test('the page shrinks into the tile of the last product, which then lights up', async () => {
  const { screen, list, origin, openProduct, tile } = await open();
  const route = openProduct(1);
  await expect.poll(() => route.phase).toBe('shown');
  expect(list.offset).toBe(0);
  // The open page moves on to another product: the target changes from 1 to 301, so the way back
  // must lead to a tile that was far out of sight.
  origin.follow(301);
  route.close();
  const layer = screen.getByTestId('product').element().closest<HTMLElement>('[data-kind]');
  // Product 301 has index 300 and so stands in row 150 of two columns. Its middle is at 30000 +
  // 100, and half the window less gives 29710.
  const middle = 150 * 200 + 100 - 780 / 2;
  await expect.poll(() => list.offset).toBe(middle);
  // Pausing all animations before setting one common time freezes a single frame, so page and tile
  // can be measured together.
  const animations = layer?.getAnimations() ?? [];
  for (const animation of animations) animation.pause();
  for (const animation of animations) animation.currentTime = 309.9;
  const shrunk = layer?.getBoundingClientRect();
  const target = tile(301).element().closest('[data-product]')?.getBoundingClientRect() ?? new DOMRect();
  // As wide or as high as the tile, and in its middle.
  expect(shrunk?.width).toBeCloseTo(Math.min(180, (200 * 360) / 780), 0);
  expect((shrunk?.x ?? 0) + (shrunk?.width ?? 0) / 2).toBeCloseTo(target.x + target.width / 2, 0);
  for (const animation of animations) animation.play();
  // Enter opens what the list shows.
  await expect.element(tile(301)).toHaveFocus();
  await expect.poll(() => origin.highlight.value).toBe(301);
  await expect.poll(() => origin.highlight.value).toBeUndefined();
});

test('the list is gone before the product can be read, and back when that one is left half-way', async () => {
  const { openProduct, tile } = await open();
  const list = tile(1).element().closest('[data-kind]');
  const opacity = () => list && getComputedStyle(list).opacity;
  const letGo = holdMotion(70);
  const route = openProduct(1);
  await expect.poll(opacity).toBe('0');
  letGo();
  route.close();
  await route.closed;
  expect(opacity()).toBe('1');
});

test('without motion the list is where it should be, and nothing lights up', async () => {
  const { list, origin, openProduct, tile } = await open({ reducedMotion: true });
  const route = openProduct(301);
  route.close();
  await expect.element(tile(301)).toBeVisible();
  expect([list.offset, origin.highlight.value]).toEqual([150 * 200 + 100 - 780 / 2, undefined]);
  // A tile in full view stays where it is; a product that has left the list moves nothing.
  for (const id of [303, 9000]) {
    // At offset 29710 the window reaches to 30490. Product 303 fills 30200 to 30400 and is in full
    // view; 9000 is no key of the list.
    openProduct(id).close();
    await route.closed;
    expect(list.offset).toBe(150 * 200 + 100 - 780 / 2);
  }
});
