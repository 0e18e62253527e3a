import { intValue, isInteger, type JsonObject } from '../../base/json.ts';
import type { Product } from '../../domain/product.ts';

/**
 * How many pieces there are of a line that the shop has refused for want of them; nothing when the line was changed
 * elsewhere. Where the shop gives no number, the newest `known` one counts, else what the account has already.
 */
export function piecesLeft(conflict: JsonObject, known: Product | undefined): number | undefined {
  const { code, stock_quantity: told, requested_quantity: requested, current_quantity: current } = conflict;
  const isFewer = (stock: unknown): stock is number => isInteger(stock) && stock < intValue(requested);
  if (isInteger(told)) return isFewer(told) ? Math.max(0, told) : undefined;
  if (code !== 'out_of_stock') return undefined;
  const stock = known?.stockQuantity;
  return Math.max(0, isFewer(stock) ? stock : intValue(current));
}
