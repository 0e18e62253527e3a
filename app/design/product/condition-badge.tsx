import { memo } from 'react';
import type { ProductCondition } from '../../domain/product-condition.ts';
import { classNames } from '../../toolkit/class-names.ts';
import styles from './condition-badge.module.css';

/** What state an item is sold in: a maker's own, a copy, a repaired one. */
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
