/*
 * Shows a product's condition as one labelled image: a screen reader hears the Persian label once,
 * from `aria-label`, while the English one is for the eye alone and drops out when `compact` is
 * set. `memo` skips drawing while both props stay the same.
 */
import { memo } from 'react';
import type { ProductCondition } from '../../domain/product-condition.ts';
import { classNames } from '../../toolkit/class-names.ts';
import styles from './condition-badge.module.css';

/** Badge of a product's condition: original, copy, refurbished. */
export const ZvConditionBadge = memo(function ZvConditionBadge({
  condition,
  compact,
}: {
  condition: ProductCondition;
  compact: boolean;
}) {
  return (
    <span
      role="img"
      aria-label={`وضعیت کالا، ${condition.label}`}
      className={classNames(styles.badge, compact && styles.compact)}
      data-condition={condition.name}
    >
      <span>{condition.label}</span>
      {!compact && (
        <>
          <span aria-hidden>·</span>
          <bdi dir="ltr" aria-hidden>
            {condition.englishLabel}
          </bdi>
        </>
      )}
    </span>
  );
});
