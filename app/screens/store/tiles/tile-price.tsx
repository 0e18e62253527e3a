import { type CSSProperties, memo } from 'react';
import { ZvTomanUnit } from '../../../design/text/money-text.tsx';
import type { Product } from '../../../domain/product.ts';
import { widthOfLabel } from '../../../toolkit/controls/width-of-label.ts';
import styles from './tile-price.module.css';

/** What a product costs, in one line of any width. Nothing for one that is sold out. */
export const TilePrice = memo(function TilePrice({ product }: { product: Product }) {
  const { inStock, price, currency, currencyLabel, type } = product;
  if (!inStock) return null;
  if (price === undefined) {
    return (
      <span className={styles.unpriced}>
        {type === 'variable' ? 'قیمت با انتخاب مدل' : 'قیمت اعلام نشده'}
      </span>
    );
  }
  const money = product.money(price);
  const number = money.slice(0, money.length - currencyLabel.length).trim();
  const amount = (
    <span className={styles.amount} dir="ltr">
      {number}
    </span>
  );
  const starting = product.hasStartingPrice && 'از ';
  return (
    <span
      className={styles.price}
      style={{ '--width': widthOfLabel(`${starting || ''}${number}`) } as CSSProperties}
    >
      <span className={styles.line}>
        {starting}
        {amount}
        {currency === 'IRT' && <ZvTomanUnit className={styles.unit ?? ''} />}
      </span>
      {currency !== 'IRT' && <span className={styles.currency}>{currencyLabel}</span>}
    </span>
  );
});
