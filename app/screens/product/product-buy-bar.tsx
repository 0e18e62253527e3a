/*
 * Shows the price or stock state of a product beside one action: the cart, or the way to its
 * models. ProductBuyBar decides which action applies and has purchaseLayout work out, from
 * measured texts, whether the button fits beside the price. CartAction then follows the cart line
 * of the product and changes between a buy button and a quantity control.
 */
import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import { usePageContext } from '../../app-state/use-page-context.tsx';
import { ZvBuyButton } from '../../design/product/buy-button.tsx';
import { ZvCartActionTransition } from '../../design/product/cart-action-transition.tsx';
import { ZvPrice } from '../../design/product/price.tsx';
import { ZvQuantity } from '../../design/product/quantity.tsx';
import { ZvStockBadge } from '../../design/product/stock-badge.tsx';
import type { Product } from '../../domain/product.ts';
import { addProductsToCart } from '../../features/product-actions/view/add-products-to-cart.ts';
import { useDeviceSettings } from '../../toolkit/device.tsx';
import { measureText } from './measure-text.ts';
import styles from './product-buy-bar.module.css';
import type { ProductLayout } from './product-layout.ts';
import { priceSize, purchaseLayout } from './purchase-layout.ts';

const buyLabel = 'افزودن به سبد';
const modelsLabel = 'انتخاب مدل';

interface ProductBuyBarProps {
  readonly product: Product;
  /** It has models, of which one must be chosen first. */
  readonly hasModels: boolean;
  readonly layout: ProductLayout;
  /** In points. */
  readonly width: number;
  /** Leads to the models. */
  readonly onModels: () => void;
  /** The bar is as high without an action as with one: what turns the products stands above it. */
  readonly keepsRoom: boolean;
}

/** Bar with the price of a product, and the button for the cart or for its models. */
export function ProductBuyBar({
  product,
  hasModels,
  layout,
  width,
  onModels,
  keepsRoom,
}: ProductBuyBarProps) {
  const scaleText = useDeviceSettings((settings) => settings.scaleText);
  // Both the shop as a whole and this product must allow buying. When they do, the cart action is
  // shown even if hasModels is set.
  const canAdd = useHub((hub) => hub.canAddToCart) && product.purchasable;
  const hasAction = canAdd || hasModels;
  // The label is measured along with the price, so it has to be the one that the action will bear.
  const { stacked, buttonWidth } = purchaseLayout(product, canAdd ? buyLabel : modelsLabel, {
    ...layout,
    width,
    scaleText,
    // Sizes come in points and are enlarged by the device's text setting before measuring;
    // otherwise the layout would be worked out for smaller letters than those on the screen.
    measure: (text, points, weight) => measureText(text, scaleText(points), weight),
  });
  // Stacking counts just where a button stands or its room is kept. The attributes become
  // undefined instead of false, because React would write a false data attribute out as the text
  // "false", and a selector for its presence would still match.
  return (
    <div
      className={styles.bar}
      data-stacked={((hasAction || keepsRoom) && stacked) || undefined}
      data-tablet={layout.tablet || undefined}
    >
      <div className={styles.price}>
        {product.inStock ? (
          <ZvPrice product={product} large fontSize={priceSize(layout)} />
        ) : (
          <ZvStockBadge product={product} compact={false} />
        )}
      </div>
      {hasAction && (
        <div className={styles.action} style={stacked ? undefined : { inlineSize: buttonWidth }}>
          {canAdd ? (
            <CartAction product={product} />
          ) : (
            <ZvBuyButton label={modelsLabel} icon="tune" onPressed={onModels} />
          )}
        </div>
      )}
      {!hasAction && keepsRoom && (
        <div className={styles.room}>
          <ZvBuyButton label={buyLabel} icon="add_shopping_cart" onPressed={nothing} />
        </div>
      )}
    </div>
  );
}

/**
 * For the button that merely keeps the bar's height: pressing it has no effect.
 */
const nothing = () => undefined;

/** Puts the product into the cart, or says how many of it are there. */
function CartAction({ product }: { product: Product }) {
  const hub = useAppState();
  const context = usePageContext();
  const { id } = product;
  // Being in the cart means having a line there. A missing line gives undefined, which is kept
  // apart from a quantity of 0 in the checks below.
  const { quantity, saveState } = useHub((hub) => ({
    quantity: hub.cartLines.get(id)?.quantity,
    saveState: hub.cartSaveState(id),
  }));
  // The transition wraps both controls and is told of the cart and of the saving state, so it
  // stays mounted while the control inside it is exchanged.
  return (
    <ZvCartActionTransition productId={id} inCart={quantity !== undefined} saveState={saveState}>
      {quantity === undefined ? (
        <ZvBuyButton
          label={buyLabel}
          icon="add_shopping_cart"
          onPressed={() => void addProductsToCart(context, hub, [product])}
        />
      ) : (
        <ZvQuantity
          expand
          quantity={quantity}
          max={product.stockQuantity}
          onChanged={(next) => void hub.setQuantity(product, next)}
        />
      )}
    </ZvCartActionTransition>
  );
}
