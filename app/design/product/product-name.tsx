import type { CSSProperties } from 'react';
import { classNames } from '../../toolkit/class-names.ts';
import { putOff } from '../../toolkit/spare-work.ts';
import { zvMixedTextSpan } from '../text/mixed-text.tsx';
import { productNameDirection } from '../text/product-name-direction.ts';
import styles from './product-name.module.css';

/** Names with more lines than this are hardly ever too long. */
const fewLines = 2;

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
  const words = zvMixedTextSpan(text);
  const mayBeCut = maxLines !== undefined && maxLines <= fewLines && words.length > 1;
  return (
    <span
      key={mayBeCut ? text : undefined}
      ref={mayBeCut ? keepCodesWhole : undefined}
      className={classNames(styles.name, maxLines === undefined ? styles.whole : styles.clamped, className)}
      style={maxLines === undefined ? undefined : ({ '--lines': maxLines } as CSSProperties)}
      dir={productNameDirection(text)}
    >
      {words}
    </span>
  );
}

/** The first screen does not wait for what that takes. */
function keepCodesWhole(name: HTMLElement): () => void {
  const begun = new Promise<void>((resolve) => putOff(resolve) || resolve())
    .then(() => import('./keep-codes-whole.ts'))
    .then((module) => module.keepCodesWhole(name));
  return () => void begun.then((stop) => stop());
}
