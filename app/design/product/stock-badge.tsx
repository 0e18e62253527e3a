/*
 * Chooses between two badges by `product.inStock` alone; `compact` shortens only the wording for
 * what is in stock.
 */
import type { Product } from '../../domain/product.ts';
import { Icon } from '../../toolkit/controls/icon.tsx';
import styles from './stock-badge.module.css';

/**
 * Both icons are made once, as nothing in them depends on the product.
 */
const outIcon = <Icon name="do_not_disturb_on" size={12} />;
const inIcon = <Icon name="check_circle-fill" size={10} />;

/** Badge: in stock or out of stock. The latter is said louder. */
export function ZvStockBadge({ product, compact }: { product: Product; compact: boolean }) {
  // The same key in both states, so a badge can be found without knowing the stock.
  const key = `product-stock-${product.id}`;
  if (!product.inStock) {
    return (
      <span className={styles.out} data-key={key}>
        {outIcon}
        ناموجود
      </span>
    );
  }
  return (
    <span className={styles.in} data-key={key}>
      {inIcon}
      {compact ? 'موجود' : 'موجود در فروشگاه'}
    </span>
  );
}
