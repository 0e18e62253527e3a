import type { AppState } from '../../../app-state/app-state.ts';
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
