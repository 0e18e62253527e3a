import type { CartLine } from '../../data/cart-line.ts';
import type { Product } from '../../domain/product.ts';
import type { OrderItem } from '../orders/order-item.ts';
import { type ExchangeKind, type ExchangeLine, greatestProductId, isExchangeSku } from './exchange-batch.ts';

/** What a phone has to offer to another one. */
export interface ExchangeSource {
  readonly kind: ExchangeKind;
  readonly lines: readonly ExchangeLine[];
  /** How many rows can't be sent. */
  readonly unavailable: number;
}

/** A candidate is nothing where a row can't be sent. Of rows for the same product none can: which one would count? */
export function exchangeSource(
  kind: ExchangeKind,
  candidates: readonly (ExchangeLine | undefined)[],
): ExchangeSource {
  const sendable = candidates.filter((line) => line !== undefined);
  const isAlone = (line: ExchangeLine) =>
    sendable.every((other) => other === line || other.productId !== line.productId);
  const lines = sendable.filter(isAlone);
  return { kind, lines, unavailable: candidates.length - lines.length };
}

/** Nothing for a product whose model must be chosen first. */
export function productLine(product: Product, quantity: number): ExchangeLine | undefined {
  return product.type === 'variable' ? undefined : exchangeLine(product.id, product.sku, quantity);
}

interface KnownProducts {
  readonly knownProducts: ReadonlyMap<number, Product>;
  readonly cartLines: ReadonlyMap<number, CartLine>;
}

/** The line of an order's item; what is known of the product fills in its code. */
export function orderLine(
  { knownProducts, cartLines }: KnownProducts,
  item: OrderItem,
): ExchangeLine | undefined {
  const model = integer(item.modelId);
  if (model === undefined) return undefined;
  const id = model === 0 ? integer(item.productId) : model;
  if (id === undefined) return undefined;
  const product = knownProducts.get(id) ?? cartLines.get(id)?.product;
  if (product && (product.id !== id || product.type === 'variable')) return undefined;
  return exchangeLine(id, item.sku === '' ? (product?.sku ?? '') : item.sku, integer(item.quantity));
}

function exchangeLine(
  productId: number,
  sku: string | undefined,
  quantity: number | undefined,
): ExchangeLine | undefined {
  const isProduct = productId >= 1 && productId <= greatestProductId;
  const isAmount = quantity !== undefined && quantity >= 1 && quantity <= 9999;
  if (!isProduct || !isAmount || sku === undefined || !isExchangeSku(sku)) return undefined;
  return { productId, sku, quantity };
}

function integer(text: string): number | undefined {
  return /^[0-9]{1,10}$/.test(text) ? Number(text) : undefined;
}
