import { type ReactNode, useLayoutEffect, useRef } from 'react';
import type { Product } from '../../domain/product.ts';
import { classNames } from '../../toolkit/class-names.ts';
import { ZvConditionBadge } from './condition-badge.tsx';
import styles from './product-metadata.module.css';
import { shrinkToFit } from './shrink-to-fit.ts';
import { ZvSku } from './sku.tsx';
import { ZvStockBadge } from './stock-badge.tsx';

/** A product's standing and its item codes, below each other. */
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
  const stock = <ZvStockBadge product={product} compact={compact} />;
  const condition = compact ? product.condition : undefined;
  return (
    <div className={classNames(styles['column'], alignEnd && styles['end'])}>
      {compact ? (
        <ShrunkRow>
          {stock}
          {condition && <ZvConditionBadge condition={condition} compact />}
        </ShrunkRow>
      ) : (
        stock
      )}
      {codeControl ??
        codes.map((code, index) => (
          <ZvSku
            key={code}
            data-key={`product-sku-${product.id}${index === 0 ? '' : `-${index}`}`}
            code={code}
            onCopy={code === product.sku ? onCopy : undefined}
          />
        ))}
    </div>
  );
}

function ShrunkRow({ children }: { children: ReactNode }) {
  const row = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (row.current ? shrinkToFit(row.current) : undefined), []);
  return (
    <div className={styles['room']}>
      <div ref={row} className={styles['badges']}>
        {children}
      </div>
    </div>
  );
}
