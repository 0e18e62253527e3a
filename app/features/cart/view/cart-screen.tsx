import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import type { ValueNotifier } from '../../../base/change-notifier.ts';
import type { CartLine } from '../../../data/cart-line.ts';
import { StoreCollectionEmpty, StoreCollectionHeader } from '../../../design/collection.tsx';
import { ZvProductCardImage } from '../../../design/photos/product-card-image.tsx';
import { ZvPrice } from '../../../design/product/price.tsx';
import { ZvProductName } from '../../../design/product/product-name.tsx';
import { ZvQuantity } from '../../../design/product/quantity.tsx';
import { ZvStockBadge } from '../../../design/product/stock-badge.tsx';
import { ZvMoneyText } from '../../../design/text/money-text.tsx';
import type { Product } from '../../../domain/product.ts';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Ink } from '../../../toolkit/controls/ink.tsx';
import { objectArea, objectButton } from '../../../toolkit/gestures/object-press.ts';
import styles from './cart-screen.module.css';

export interface CartScreenProps {
  readonly onOpenProduct: (product: Product) => void;
  readonly onContinueShopping: () => void;
  readonly onCheckout: () => void;
  /** "cart-status" is the cart's own wish; it clears it. */
  readonly catalogDialog: ValueNotifier<string | undefined>;
}

/** The cart tab. */
export function CartScreen({ onOpenProduct, onContinueShopping }: CartScreenProps) {
  const { lines, total, currency } = useHub((hub) => ({
    lines: hub.cartLines,
    total: hub.cartTotal,
    currency: hub.cartTotalCurrency,
  }));
  if (lines.size === 0) {
    return (
      <div className={styles.page}>
        <StoreCollectionHeader title="سبد خرید" />
        <StoreCollectionEmpty
          icon="shopping_bag"
          title="سبد خرید شما خالی است"
          message="محصولات را پیدا کنید و به سبد اضافه کنید."
          actionLabel="دیدن محصولات"
          onAction={onContinueShopping}
        />
      </div>
    );
  }
  return (
    <div className={styles.page}>
      <StoreCollectionHeader title="سبد خرید" />
      <ul className={styles.lines}>
        {[...lines.values()].map((line) => (
          <li key={line.product.id}>
            <Line line={line} onOpen={onOpenProduct} />
          </li>
        ))}
      </ul>
      <div className={styles.total}>
        جمع سبد
        <ZvMoneyText className={styles.sum} text={total} currency={currency} />
      </div>
    </div>
  );
}

function Line({
  line: { product, quantity },
  onOpen,
}: {
  line: CartLine;
  onOpen: (product: Product) => void;
}) {
  const hub = useAppState();
  return (
    <Card className={styles.line}>
      <div className={styles.product} {...objectArea(() => onOpen(product))}>
        <ZvProductCardImage
          product={product}
          photoStage={hub.photoStage}
          maxWidth={76}
          maxHeight={76}
          radius={12}
          cover={!product.cardImage}
        />
        <Ink {...objectButton} className={styles.name}>
          <ZvProductName text={product.name} />
        </Ink>
      </div>
      <div className={styles.purchase}>
        {product.inStock ? <ZvPrice product={product} /> : <ZvStockBadge product={product} compact={false} />}
        <ZvQuantity
          quantity={quantity}
          max={product.stockQuantity}
          onChanged={(next) => void hub.setQuantity(product, next)}
        />
      </div>
    </Card>
  );
}
