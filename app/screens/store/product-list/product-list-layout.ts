/** How the store's products stand on a screen. In points. */
export interface ProductListLayout {
  /** One below the other, each as high as its content; otherwise a grid of equal tiles. */
  readonly rows: boolean;
  readonly columns: number;
  readonly cellWidth: number;
}

/** Between products, in both directions. */
export const productGap = 12;
/** A grid has as many columns as tiles of this width and their gaps fit. */
const columnStep = 162;
const mostColumns = 5;
/** From this size of a text of 14 points on, a tile of the grid has no room for its words. */
const largestGridText = 22;

/** What stays free at both sides of a page. */
export function pageMargin(screenWidth: number): number {
  if (screenWidth >= 1100) return (screenWidth - 1040) / 2;
  return screenWidth >= 600 ? 28 : 20;
}

/** Responsive layout of the product list: grid or rows, and how many columns. */
export function layProducts({
  grid,
  screenWidth,
  margin,
  scaleText,
}: {
  /** The shopper likes a grid. */
  grid: boolean;
  screenWidth: number;
  margin: number;
  scaleText: (points: number) => number;
}): ProductListLayout {
  const room = screenWidth - 2 * margin;
  const columns = Math.min(mostColumns, Math.max(1, Math.floor((room + productGap) / columnStep)));
  return {
    rows: showsRows(grid, scaleText),
    columns,
    cellWidth: (room - (columns - 1) * productGap) / columns,
  };
}

/** The shopper likes rows, or reads texts that are too large for a grid. */
export function showsRows(grid: boolean, scaleText: (points: number) => number): boolean {
  return !grid || scaleText(14) > largestGridText;
}

/** How many loading tiles follow the products: they fill the last line, or make one more. */
export function countPlaceholders({ rows, columns }: ProductListLayout, products: number): number {
  if (rows) return 2;
  return products === 0 ? 2 * columns : columns - (products % columns);
}
