/*
 * Draws the cart tab as a header above a notice that the section is not active yet. The notice has
 * one button, labelled as the way to the products, which calls `onContinueShopping`; where that
 * leads is up to whoever renders the screen.
 */
import type { AppState } from '../app-state/app-state.ts';
import type { ValueNotifier } from '../base/change-notifier.ts';
import type { Product } from '../domain/product.ts';
import { StoreCollectionEmpty, StoreCollectionHeader } from './store-collection.tsx';

export interface CartScreenProps {
  readonly state: AppState;
  readonly onOpenProduct: (product: Product) => void;
  readonly onContinueShopping: () => void;
  readonly onCheckout: () => void;
  /** "cart-status" is the cart's own wish; it clears it. */
  readonly catalogDialog: ValueNotifier<string | undefined>;
}

/** The cart tab. */
export function CartScreen({ onContinueShopping }: CartScreenProps) {
  return (
    <>
      <StoreCollectionHeader title="سبد خرید" />
      <StoreCollectionEmpty
        icon="shopping_bag"
        title="این بخش هنوز فعال نیست"
        message=""
        actionLabel="دیدن محصولات"
        onAction={onContinueShopping}
      />
    </>
  );
}
