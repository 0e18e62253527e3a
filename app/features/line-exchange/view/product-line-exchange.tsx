import type { AppState } from '../../../app-state/app-state.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { ViewContext } from '../../../design/view-context.ts';
import type { Product } from '../../../domain/product.ts';

/** Passes products to another phone. This version can't yet, and says so. */
export function sendProductLineExchange(
  context: ViewContext,
  _state: AppState,
  _products: readonly Product[],
): void {
  ZvToast.show(context, 'انتقال کالا با کد QR هنوز فعال نیست.', { key: 'line-exchange' });
}
