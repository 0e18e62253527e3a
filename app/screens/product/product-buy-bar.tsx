import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import { ZvBuyButton } from '../../design/product/buy-button.tsx';
import { ZvCartActionTransition } from '../../design/product/cart-action-transition.tsx';
import { ZvPrice } from '../../design/product/price.tsx';
import { ZvQuantity } from '../../design/product/quantity.tsx';
import type { Product } from '../../domain/product.ts';
import { addProductsToCart } from '../../features/product-actions/view/add-products-to-cart.ts';
import { useProductContext } from '../../features/product-actions/view/use-product-context.tsx';
import styles from './product-buy-bar.module.css';

/** At the foot of a product's page: what it costs, and the way into the cart. */
export function ProductBuyBar({
  product,
  onModels,
}: {
  product: Product;
  /** Leads to the models, where there are some. */
  onModels: (() => void) | undefined;
}) {
  const hub = useAppState();
  const context = useProductContext();
  const { id } = product;
  const { canAdd, quantity, saveState } = useHub((state) => ({
    canAdd: state.canAddToCart,
    quantity: state.cartLines.get(id)?.quantity ?? 0,
    saveState: state.cartSaveState(id),
  }));
  return (
    <div className={styles.bar}>
      <ZvPrice product={product} large />
      {canAdd && product.purchasable ? (
        <div className={styles.action}>
          <ZvCartActionTransition productId={id} inCart={quantity > 0} saveState={saveState}>
            {quantity > 0 ? (
              <ZvQuantity
                expand
                quantity={quantity}
                max={product.stockQuantity}
                onChanged={(next) => void hub.setQuantity(product, next)}
              />
            ) : (
              <ZvBuyButton
                label="افزودن به سبد"
                icon="add_shopping_cart"
                onPressed={() => void addProductsToCart(context, hub, [product])}
              />
            )}
          </ZvCartActionTransition>
        </div>
      ) : (
        onModels && (
          <div className={styles.action}>
            <ZvBuyButton label="انتخاب مدل" icon="tune" onPressed={onModels} />
          </div>
        )
      )}
    </div>
  );
}
