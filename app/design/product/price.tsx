import { type CSSProperties, memo } from 'react';
import type { Product } from '../../domain/product.ts';
import { ZvMoneyText } from '../text/money-text.tsx';
import styles from './price.module.css';

/** Price of a product, with the one before a reduction above it. Nothing for a product that is out of stock. */
export const ZvPrice = memo(function ZvPrice({
  product,
  fontSize,
  large = false,
}: {
  product: Product;
  /** In points, one of the theme's sizes; otherwise 14, or 20 when `large`. */
  fontSize?: number;
  large?: boolean;
}) {
  if (!product.inStock) return null;
  const { price, regularPrice, currency } = product;
  if (price === undefined) return <span className={styles.details}>مشاهده جزئیات</span>;
  const wasHigher = product.type !== 'variable' && regularPrice !== undefined && price < regularPrice;
  return (
    <span className={styles.prices}>
      {wasHigher && (
        <s className={styles.before}>
          <ZvMoneyText text={product.money(regularPrice)} currency={currency} />
        </s>
      )}
      <span
        className={styles.price}
        style={{ '--size': `var(--text-${fontSize ?? (large ? 20 : 14)})` } as CSSProperties}
      >
        <ZvMoneyText text={product.formattedPrice} currency={currency} maxLines={2} />
      </span>
    </span>
  );
});
