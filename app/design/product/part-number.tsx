import type { Product } from '../../domain/product.ts';
import { classNames } from '../../toolkit/class-names.ts';
import styles from './part-number.module.css';

/** The maker's part number of a product, or the model code that its name ends in. */
export function ZvPartNumber({
  product,
  shrinkWrap = false,
  fontSize,
}: {
  product: Product;
  /** Only as wide as the text. */
  shrinkWrap?: boolean;
  /** In points, where its own has no room. */
  fontSize?: number | undefined;
}) {
  const label = product.modelLabel;
  if (label === '') return null;
  return (
    <bdi
      dir="ltr"
      role="img"
      aria-label={`${product.partNumber === '' ? 'مدل' : 'پارت نامبر'} ${label}`}
      className={classNames(styles.number, shrinkWrap && styles.shrunk)}
      style={{ fontSize }}
      data-key={`product-model-${product.id}`}
    >
      {label}
    </bdi>
  );
}
