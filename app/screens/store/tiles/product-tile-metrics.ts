import { CatalogTileMetrics } from './catalog-tile-metrics.ts';

/** The height of the photo in a grid tile of this width. */
export function photoExtent(cellWidth: number): number {
  return Math.min(234, Math.max(124, cellWidth * 0.82));
}

/** The height of every tile of a grid, known before any is built. */
export function gridExtent(
  scaleText: (points: number) => number,
  { models, photos, cellWidth }: { models: boolean; photos: boolean; cellWidth: number },
): number {
  const { modelHeight, titleHeight, codeHeight, priceHeight } = CatalogTileMetrics;
  return (
    (photos ? photoExtent(cellWidth) : 48) +
    (models ? modelHeight(scaleText) + 3 : 0) +
    titleHeight(scaleText) +
    codeHeight(scaleText) -
    12 +
    priceHeight(scaleText) +
    114
  );
}
