import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { ZvObjectMenuButton } from '../../../design/objects/object-menu-button.tsx';
import type { Product } from '../../../domain/product.ts';
import { productActions } from '../../product-actions/view/product-actions.tsx';
import { useProductContext } from '../../product-actions/view/use-product-context.tsx';

/** What can be done with the product of a page. The ways to other devices are still missing: @notAvailable */
export function ProductExchangeMenu({ product }: { product: Product }) {
  const hub = useAppState();
  const context = useProductContext();
  const { id } = product;
  useHub((state) => [state.favoriteIds.has(id), state.isComparing(id)]);
  return (
    <ZvObjectMenuButton
      tooltip="گزینه‌های محصول"
      actions={productActions(context, hub, product)}
      onOpened={() => hub.feedback()}
    />
  );
}
