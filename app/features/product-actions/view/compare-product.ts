import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { offerWhile } from '../../../design/toasts/offer-while.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { Product } from '../../../domain/product.ts';

export function openProductComparison({ pages }: PageContext): void {
  pages.open({ kind: 'comparison' });
}

/** Adds a product to those that are compared, and offers to see them. */
export function compareProduct(context: PageContext, hub: AppState, product: Product): void {
  const isAdded = hub.addToComparison(product);
  const message = isAdded
    ? 'محصول به مقایسه اضافه شد.'
    : 'برای افزودن محصول تازه، یکی از کالاهای مقایسه را حذف کنید.';
  const open = () => {
    if (context.mounted) openProductComparison(context);
  };
  const toast = ZvToast.show(context, message, {
    kind: isAdded ? 'success' : 'warning',
    key: 'comparison', // several products added at once are told of in one place
    action: { label: 'مشاهده مقایسه', onPressed: open },
  });
  offerWhile(context, toast, () => context.isCurrent, context.stack);
}
