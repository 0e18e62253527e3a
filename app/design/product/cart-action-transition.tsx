import { type ReactNode, useRef } from 'react';
import type { CollectionSaveState } from '../../data/collections/collection-save-state.ts';
import { Switcher } from '../switcher.tsx';
import styles from './cart-action-transition.module.css';
import { ZvCartSaveIndicator } from './cart-save-indicator.tsx';

/** Cross-fades between the buy button and the quantity of a product. */
export function ZvCartActionTransition({
  productId,
  inCart,
  saveState,
  children,
}: {
  /** A tile that is handed to another product changes at once. */
  productId: number;
  inCart: boolean;
  saveState: CollectionSaveState;
  /** The button or the quantity. */
  children: ReactNode;
}) {
  // Whoever puts a product in the cart gets a message about it.
  const wasInCart = useRef(inCart);
  if (saveState === 'idle') wasInCart.current = inCart;
  return ZvCartSaveIndicator({
    saveState,
    isTold: !wasInCart.current,
    children: (
      <Switcher id={inCart ? productId : 'buy'} of={productId} keepsFocus className={styles.stage}>
        {children}
      </Switcher>
    ),
  });
}
