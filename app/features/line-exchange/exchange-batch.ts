export const exchangeKinds = ['products', 'order'] as const;
export type ExchangeKind = (typeof exchangeKinds)[number];

/** What passes between phones of one row of a list. */
export interface ExchangeLine {
  /** From 1 to `greatestProductId`; of a product with models, the model's. */
  readonly productId: number;
  /** The item code, which may be empty. */
  readonly sku: string;
  /** From 1 to 9999. */
  readonly quantity: number;
}

export interface ExchangeBatch {
  readonly kind: ExchangeKind;
  /** From 1 to `mostLines`, each of another product. */
  readonly lines: readonly ExchangeLine[];
}

export const mostLines = 20;
export const greatestProductId = 2_147_483_647;
/** In letters. */
export const longestPayload = 930;

export function isExchangeSku(sku: string): boolean {
  return /^[A-Za-z0-9._-]{0,32}$/.test(sku);
}

/** The text that is sealed: the kind, then a row for each line. */
export function payloadOf({ kind, lines }: ExchangeBatch): string {
  return [kind, ...lines.map(({ productId, sku, quantity }) => `${productId}:${sku}:${quantity}`)].join('\n');
}
