/** The size in which a text of `points` is shown. */
type TextScaler = (points: number) => number;

/** Heights and widths of catalog tiles, known before any tile is built. In points. */
export const CatalogTileMetrics = {
  priceHeight: (scaler: TextScaler) => scaler(15) * 2,
  codeHeight: (scaler: TextScaler) => scaler(11) * 1.65 + 50,
  modelHeight: (scaler: TextScaler) => scaler(12) * 1.55,
  titleLines: (scaler: TextScaler) => (scaler(14) > 16 ? 5 : 4),
  titleHeight: (scaler: TextScaler) => scaler(14) * 1.45 * CatalogTileMetrics.titleLines(scaler) + 1,

  /** Whether a row has room for its price beside its controls; a quantity among them is wider. */
  barPrice: (scaler: TextScaler, width: number, { quantity = false } = {}) =>
    width >= (quantity ? 406 : 310) && scaler(14) <= 18,

  /** The width of the photo in a row. */
  rowPhoto: (width: number) => Math.min(168, Math.max(104, width * 0.35)),

  /** Whether the stock badge of a row stands below the title, which is `width` wide, and not beside it. */
  stackStock: (scaler: TextScaler, inStock: boolean, width: number) =>
    scaler(14) > 21 || width < scaler(inStock ? 154 : 181),
};
