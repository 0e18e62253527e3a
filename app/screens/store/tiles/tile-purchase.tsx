import { type CSSProperties, memo, type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { AppState } from '../../../app-state/app-state.ts';
import { parseInteger, textForm } from '../../../base/json.ts';
import { ZvCartActionTransition } from '../../../design/product/cart-action-transition.tsx';
import { ZvQuantity } from '../../../design/product/quantity.tsx';
import type { Product } from '../../../domain/product.ts';
import { addProductsToCart } from '../../../features/product-actions/view/add-products-to-cart.ts';
import { useProductContext } from '../../../features/product-actions/view/use-product-context.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { widthOfLabel } from '../../../toolkit/controls/width-of-label.ts';
import { useScaledText } from '../../../toolkit/device.tsx';
import { afterFrame } from '../../../toolkit/frames.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { watchSize } from '../../../toolkit/watch-size.ts';
import { tileAction } from './tile-action.ts';
import styles from './tile-purchase.module.css';

export interface TilePurchaseProps {
  readonly product: Product;
  readonly state: AppState;
  readonly onOpen: () => void;
  readonly onModels: () => void;
}

/** Where a tile offers to buy: a button, or how many are in the cart where there is room to change that. */
export const TilePurchase = memo(function TilePurchase({
  product,
  state,
  onOpen,
  onModels,
}: TilePurchaseProps) {
  const context = useProductContext();
  const { id, purchasable } = product;
  const { canAdd, quantity, saveState } = useListenable(state, (hub) => ({
    canAdd: hub.canAddToCart,
    quantity: hub.cartLines.get(id)?.quantity ?? 0,
    saveState: hub.cartSaveState(id),
  }));
  const { does, label, shortLabel, description, icon, primary, emphasized } = tileAction(product, {
    canAdd,
    quantity,
  });
  const inCart = canAdd && purchasable && quantity > 0;
  const act = {
    // The finger sees its press answered first: on a slow phone all that a new cart changes takes a while.
    add: () => void afterFrame(() => void addProductsToCart(context, state, [product])),
    models: onModels,
    open: onOpen,
  }[does];
  const button = (
    <Button
      variant={primary ? 'primary' : 'tonal'}
      aria-label={description}
      className={classNames(
        styles.action,
        primary && styles.primary,
        emphasized && styles.emphasized,
        shortLabel && styles.choice,
      )}
      style={
        { '--label': widthOfLabel(label), '--short': widthOfLabel(shortLabel ?? label) } as CSSProperties
      }
      onClick={act}
    >
      {icon && <Icon name={icon} />}
      <span className={styles.label}>{label}</span>
      {shortLabel && <span className={styles.short}>{shortLabel}</span>}
      {!icon && <Icon name="chevron_right" />}
    </Button>
  );
  return (
    <div className={styles.room}>
      <ZvCartActionTransition productId={id} inCart={inCart} saveState={saveState}>
        {inCart ? (
          <Bought button={button}>
            <ZvQuantity
              expand
              quantity={quantity}
              max={parseInteger(textForm(product.json.stock_quantity))}
              onChanged={(next) => void state.setQuantity(product, next)}
            />
          </Bought>
        ) : (
          button
        )}
      </ZvCartActionTransition>
    </div>
  );
});

/** The quantity can be changed where there is room for its buttons; elsewhere it is only told. */
function Bought({ button, children }: { button: ReactNode; children: ReactNode }) {
  const room = useRef<HTMLDivElement>(null);
  const width = useScaledText(14) > 21 ? 164 : 144;
  const [isWide, setWide] = useState(false);
  useLayoutEffect(() => {
    if (!room.current) return;
    // In the frame that is about to be drawn, so that no button flashes up.
    return watchSize(room.current, (size) => flushSync(() => setWide(size.width >= width)));
  }, [width]);
  return <div ref={room}>{isWide ? children : button}</div>;
}
