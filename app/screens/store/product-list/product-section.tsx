/*
 * Lays out the store's products, with loading tiles after them, in a virtual list or grid. The
 * screen's width, the text size and the shopper's choice go through `layProducts`; the outcome
 * decides between `LazyList` and `LazyGrid` and sets the width of a tile. Products and
 * placeholders share one list of items, and one memoized function draws either kind.
 */
import { type CSSProperties, useLayoutEffect, useMemo, useRef } from 'react';
import { useHub } from '../../../app-state/hub-scope.tsx';
import type { Product } from '../../../domain/product.ts';
import { useDeviceSettings } from '../../../toolkit/device.tsx';
import { LazyGrid, LazyList } from '../../../toolkit/lists/lazy-scroller.tsx';
import type { CatalogReturn } from '../catalog-return.ts';
import { CatalogLoadingTile } from '../tiles/catalog-loading-tile.tsx';
import { CatalogTile } from '../tiles/catalog-tile.tsx';
import { gridExtent } from '../tiles/product-tile-metrics.ts';
import { countPlaceholders, layProducts, pageMargin, productGap } from './product-list-layout.ts';
import styles from './product-section.module.css';
import { useScreenWidth } from './use-screen-width.tsx';

export interface ProductSectionProps {
  readonly products: readonly Product[];
  readonly anchor: CatalogReturn;
  /** At both sides; the page's own when not given. */
  readonly margin?: number;
  /** More products are on their way. */
  readonly loading?: boolean;
  /** Shows the only result on its own. */
  readonly spotlight?: boolean;
  readonly label: string;
}

/** For a skeleton where a product will be. */
interface Placeholder {
  /**
   * A text, while products have numbers, so the keys of the two never clash.
   */
  readonly id: string;
  /**
   * Marks the one tile that announces the loading; having this field at all is also how `tile`
   * tells a placeholder from a product.
   */
  readonly isFirst: boolean;
}
type Item = Product | Placeholder;
/** As in the style. */
const widestSingle = 580;
const keyOf = ({ id }: Item) => id;

/** Virtual list of products, as a grid or as rows, whichever the shopper likes and the screen has room for. */
export function ProductSection({
  products,
  anchor,
  margin: ownMargin,
  loading = false,
  spotlight = false,
  label,
}: ProductSectionProps) {
  const screenWidth = useScreenWidth();
  const scaleText = useDeviceSettings((settings) => settings.scaleText);
  const { grid, mayBuy } = useHub((hub) => ({ grid: hub.grid, mayBuy: hub.privateContextAllowed }));
  const margin = ownMargin ?? pageMargin(screenWidth);
  const layout = layProducts({ grid, screenWidth, margin, scaleText });
  const { columns, cellWidth } = layout;
  // A spotlight is drawn as a row even when the layout asks for a grid.
  const rowView = layout.rows || spotlight;
  // Decided for the whole list, so that all tiles share one form: a single product whose photo is
  // not confirmed missing keeps the room for photos everywhere. An empty list expects photos too.
  const photos = products.length === 0 || products.some((product) => !product.confirmedMissingPhoto);
  const models = products.some(({ modelLabel }) => modelLabel !== '');
  const placeholders = loading ? countPlaceholders(layout, products.length) : 0;

  // Placeholders are numbered on from the products: after 7 products in 3 columns come
  // "catalog-loading-7" and "catalog-loading-8". Without any, the products' own array is passed on
  // uncopied.
  const items = useMemo<readonly Item[]>(() => {
    if (placeholders === 0) return products;
    const places = Array.from({ length: placeholders }, (_, n) => products.length + n);
    return [...products, ...places.map((place, n) => ({ id: `catalog-loading-${place}`, isFirst: n === 0 }))];
  }, [products, placeholders]);
  // Tiles get this ref instead of the array, so `tile` need not change when more products arrive.
  // The layout effect brings it up to date before the browser paints.
  const list = useRef(products);
  useLayoutEffect(() => {
    list.current = products;
  }, [products]);

  // On a screen of 1024 with margins of 28, a row is 968 wide, but a spotlight stops at 580.
  const width = rowView
    ? Math.min(screenWidth - 2 * margin, spotlight ? widestSingle : Number.POSITIVE_INFINITY)
    : cellWidth;
  // The list of dependencies must name everything the tiles are drawn from; a value left out would
  // stay old in them.
  const tile = useMemo(() => {
    const shown = { rowView, photos, models };
    const room = { width, scaleText };
    return (item: Item) =>
      'isFirst' in item ? (
        <CatalogLoadingTile {...shown} list={rowView} announce={item.isFirst} favorites={mayBuy} />
      ) : (
        <CatalogTile
          {...shown}
          room={room}
          product={item}
          list={list}
          anchor={anchor}
          spotlight={spotlight}
        />
      );
  }, [rowView, photos, models, mayBuy, anchor, spotlight, width, scaleText]);

  const shared = { items, keyOf, tile, label, gap: productGap };
  return (
    <div className={styles.section} style={{ '--margin': `${margin}px` } as CSSProperties}>
      {rowView ? (
        <div className={spotlight ? styles.single : undefined}>
          <LazyList {...shared} estimate={220} />
        </div>
      ) : (
        <LazyGrid
          {...shared}
          columns={columns}
          height={gridExtent(scaleText, { models, photos, cellWidth })}
        />
      )}
    </div>
  );
}
