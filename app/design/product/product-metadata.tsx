import type { ReactNode } from 'react';
import type { Product } from '../../domain/product.ts';
import { classNames } from '../../toolkit/class-names.ts';
import { ShrunkLine } from '../text/shrunk.tsx';
import { ZvConditionBadge } from './condition-badge.tsx';
import styles from './product-metadata.module.css';
import { ZvSku } from './sku.tsx';
import { ZvStockBadge } from './stock-badge.tsx';

/** Badges for a product's stock and condition, with its item codes below. */
export function ZvProductMetadata({
  product,
  compact,
  onCopy,
  codes = product.sku === '' ? [] : [product.sku],
  codeControl,
  alignEnd = false,
}: {
  product: Product;
  compact: boolean;
  /** In place of copying the product's own code; the others copy themselves. */
  onCopy?: () => void;
  codes?: readonly string[];
  /** Shown in place of the codes. */
  codeControl?: ReactNode;
  alignEnd?: boolean;
}) {
  const stock = ZvStockBadge({ product, compact });
  const condition = compact ? product.condition : undefined;
  return (
    <div className={classNames(styles.column, alignEnd && styles.end)}>
      {condition ? (
        <ShrunkLine className={styles.badges}>
          {stock}
          <ZvConditionBadge condition={condition} compact />
        </ShrunkLine>
      ) : (
        stock
      )}
      {codeControl ??
        codes.map((code, index) => {
          const key = `product-sku-${product.id}${index === 0 ? '' : `-${index}`}`;
          return (
            <ZvSku key={key} data-key={key} code={code} onCopy={code === product.sku ? onCopy : undefined} />
          );
        })}
    </div>
  );
}
