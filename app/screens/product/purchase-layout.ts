import type { Product } from '../../domain/product.ts';
import type { ProductLayout } from './product-layout.ts';

/** The width of a line of text in a size that is not scaled yet, in points as shown. */
export type MeasureText = (text: string, points: number, weight: number) => number;

export interface PurchaseRoom extends ProductLayout {
  /** What the bar has for price and action together. */
  readonly width: number;
  readonly measure: MeasureText;
  readonly scaleText: (points: number) => number;
}

/** Icon, gap and padding of the buy button. */
const besideLabel = 54;
const leastButton = 155;

/** The size of a price, in points. */
export function priceSize({ tablet }: ProductLayout): number {
  return tablet ? 24 : 20;
}

/** How wide the action is, and whether the price stands above it instead of beside it. */
export function purchaseLayout(
  product: Product,
  action: string,
  room: PurchaseRoom,
): { readonly stacked: boolean; readonly buttonWidth: number } {
  const { width, wide, tablet, measure, scaleText } = room;
  const buttonWidth = Math.max(
    wide ? ((width - 28) * 54) / 100 : width * 0.56,
    measure(action, tablet ? 18 : 15, 700) + besideLabel,
    (scaleText(14) * leastButton) / 14,
  );
  const stacked = width < 600 || buttonWidth + 12 + priceWidth(product, room) > width;
  return { stacked, buttonWidth };
}

function priceWidth(product: Product, room: PurchaseRoom): number {
  const { measure } = room;
  if (!product.inStock) return measure('ناموجود', 11, 600) + 34;
  const { price, regularPrice } = product;
  if (price === undefined) return measure(product.formattedPrice, 12, 400);
  const width = measure(product.formattedPrice, priceSize(room), 800);
  const wasHigher = product.type !== 'variable' && regularPrice !== undefined && price < regularPrice;
  return wasHigher ? Math.max(width, measure(product.money(regularPrice), 10, 400)) : width;
}
