import { CatalogTileMetrics } from './catalog-tile-metrics.ts';
import { innerWidth, type TileRoom } from './tile-room.ts';

/** How a row of the list divides its room. In points. */
export interface RowLayout {
  readonly photo: { readonly inlineSize: number; readonly blockSize: number };
  /** The texts beside the photo, or below it. */
  readonly texts: number;
  /** What ticks and what saves the product, as wide as the photo where there is one; otherwise as it comes. */
  readonly controls: number | undefined;
  /** The price has found room between the controls and the purchase control. */
  readonly priceBeside: boolean;
  /** As wide as that price, if it stands there. */
  readonly purchase: number;
}

const textMargins = 24;
const barMargins = 14;
const gap = 6;
const control = 48;

/** Responsive layout of a product's row, for the room that it has. */
export function layRow(
  room: TileRoom,
  {
    spotlight,
    showsPhoto,
    controls: count,
    price,
    quantity,
  }: {
    spotlight: boolean;
    showsPhoto: boolean;
    /** How many there are. */
    controls: number;
    /** There is one that may stand in the lower bar. */
    price: boolean;
    /** The purchase control counts pieces. */
    quantity: boolean;
  },
): RowLayout {
  const width = innerWidth(room);
  const photo = CatalogTileMetrics.rowPhoto(width);
  const isBeside = showsPhoto && !spotlight;
  const controls = isBeside && count > 1 ? Math.min(142, Math.max(96, photo)) : undefined;
  const priceBeside = price && CatalogTileMetrics.barPrice(room.scaleText, width, { quantity });
  const parts = priceBeside ? 2 : 1;
  const left = width - barMargins - (controls ?? count * control) - parts * gap;
  return {
    photo: spotlight
      ? { inlineSize: width, blockSize: Math.min(344, Math.max(182, width * 0.8)) }
      : { inlineSize: photo, blockSize: Math.max(108, photo) },
    texts: (isBeside ? width - photo : width) - textMargins,
    controls,
    priceBeside,
    purchase: left / parts,
  };
}
