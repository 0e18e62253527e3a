import type { CSSProperties } from 'react';
import { classNames } from '../../toolkit/class-names.ts';
import { zvMixedTextSpan } from '../text/mixed-text.tsx';
import { productNameDirection } from '../text/product-name-direction.ts';
import styles from './product-name.module.css';

/** A product's name, or any text like it, in the direction of its first letter. The font comes from `className`. */
export function ZvProductName({
  text,
  maxLines,
  className,
}: {
  text: string;
  /** What is longer ends in an ellipsis. */
  maxLines?: number;
  className?: string | undefined;
}) {
  return (
    <span
      className={classNames(styles.name, maxLines !== undefined && styles.clamped, className)}
      style={maxLines === undefined ? undefined : ({ '--lines': maxLines } as CSSProperties)}
      dir={productNameDirection(text)}
    >
      {zvMixedTextSpan(text)}
    </span>
  );
}
