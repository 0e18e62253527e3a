/*
 * Builds the content of one grid cell by filling the named slots of `gridBody`, all in a single
 * pass from `ProductTile`. The widths of the price, the part number and the purchase control are
 * reckoned from `room` beforehand. While `selecting`, the purchase control and the heart give way
 * to controls that tick, and both of these call `onOpen`, which toggles the product once a
 * selection has begun.
 */
import type { ReactNode } from 'react';
import type { PageContext } from '../../../app-state/page-context.ts';
import { ZvPartNumber } from '../../../design/product/part-number.tsx';
import { ZvProductMetadata } from '../../../design/product/product-metadata.tsx';
import { ProductFavoriteButton } from '../../../features/product-actions/view/product-favorite-button.tsx';
import { ProductCodeControl } from '../../../features/product-models/view/product-code-control.tsx';
import { gridBody } from './catalog-grid-body.tsx';
import { CatalogTileMetrics } from './catalog-tile-metrics.ts';
import type { ProductTileProps } from './product-tile.tsx';
import { TileMissingPhoto, TilePhoto } from './tile-photo.tsx';
import { tilePrice } from './tile-price.tsx';
import { TilePurchase } from './tile-purchase.tsx';
import { innerWidth, partNumberSize } from './tile-room.ts';
import { TileCheckbox, TileSelect } from './tile-selection.tsx';
import { TileTitle } from './tile-title.tsx';

/** What stands at both sides of the texts, and beside the purchase control. */
const textMargins = 22;
/**
 * In points: an inner width of 150 leaves 80 for the purchase control, and 128 for the price and
 * the part number.
 */
const besidePurchase = 70;

/**
 * A cell of the product grid, exactly as high as `gridExtent` says. A list that is flung hands on hundreds of them, so
 * what has no state of its own is called here, which spares a component for each.
 */
export function gridTile({
  product,
  context,
  room,
  selected,
  selecting,
  photos,
  models,
  onOpen,
  onModels,
  onOpenCode,
}: ProductTileProps & { context: PageContext }): ReactNode {
  const width = innerWidth(room);
  const purchase = width - besidePurchase;
  // Functions called here as plain calls must not use hooks: these would run as hooks of
  // `ProductTile`, which skips this call for rows, and their order would change with `rowView`.
  // With `models`, the number is built even for an empty label, as `gridExtent` has counted its
  // line. A code chosen while `selecting` opens nothing.
  return gridBody(room.scaleText, {
    photo: photos && <TilePhoto product={product} selecting={selecting} />,
    title: (
      <TileTitle
        product={product}
        context={context}
        selected={selecting ? selected : undefined}
        maxLines={CatalogTileMetrics.titleLines(room.scaleText)}
      />
    ),
    number:
      models || product.modelLabel !== ''
        ? ZvPartNumber({ product, fontSize: partNumberSize(room, product.modelLabel, width - textMargins) })
        : undefined,
    metadata: ZvProductMetadata({
      product,
      compact: true,
      codeControl: (
        <ProductCodeControl product={product} onOpen={(model) => selecting || onOpenCode(model)} />
      ),
    }),
    price: tilePrice({ product, room, width: width - textMargins }),
    missingPhoto: !photos && product.confirmedMissingPhoto && (
      <TileMissingPhoto product={product} selecting={selecting} compact />
    ),
    purchase: selecting ? (
      <TileSelect room={room} width={purchase} selected={selected} onPress={onOpen} />
    ) : (
      <TilePurchase {...{ product, context, room, onOpen, onModels }} width={purchase} />
    ),
    control: selecting ? (
      <TileCheckbox product={product} selected={selected} onChange={onOpen} />
    ) : (
      <ProductFavoriteButton product={product} compact />
    ),
  });
}
