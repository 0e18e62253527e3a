import type { AppState } from '../../../app-state/app-state.ts';
import type { JsonObject } from '../../../base/json.ts';
import { showNotAvailable } from '../../../design/toasts/show-not-available.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import type { Product } from '../../../domain/product.ts';

/** Passes products to another phone. */
export function sendProductLineExchange(
  context: ViewContext,
  _state: AppState,
  _products: readonly Product[],
): void {
  showNotAvailable(context, 'انتقال کالا با کد QR');
}

/** Passes what is in the cart to another phone. */
export function sendCartLineExchange(context: ViewContext, _state: AppState): void {
  showNotAvailable(context, 'انتقال سبد با کد QR');
}

/** Passes the items of an order to another phone, as long as the session that shows them lasts. */
export function sendOrderLineExchange(
  context: ViewContext,
  _state: AppState,
  _items: readonly JsonObject[],
  _sessionId: string,
): void {
  showNotAvailable(context, 'انتقال فهرست اقلام با کد QR');
}
