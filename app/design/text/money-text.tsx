import type { CSSProperties } from 'react';
import { classNames } from '../../toolkit/class-names.ts';
import styles from './money-text.module.css';
import { zvTomanAmount } from './toman-amount.ts';
import { tomanSign } from './toman-sign.ts';

/** A price, its Toman unit drawn as the currency's sign. Any other text stays as it is. */
export function ZvMoneyText({
  text,
  currency,
  maxLines,
  className,
}: {
  text: string;
  /** Such as "IRT"; may be empty. */
  currency: string;
  maxLines?: number;
  className?: string;
}) {
  const amount = zvTomanAmount(text, currency);
  return (
    <span
      className={classNames(maxLines !== undefined && styles.clamped, className)}
      style={maxLines === undefined ? undefined : ({ '--lines': maxLines } as CSSProperties)}
      dir={amount === undefined ? undefined : 'rtl'}
    >
      {amount === undefined ? (
        text
      ) : (
        <>
          {amount} <ZvTomanUnit />
        </>
      )}
    </span>
  );
}

/** The Toman sign, as high as the text around it and in its colour. */
export function ZvTomanUnit({ className }: { className?: string }) {
  return (
    <span className={classNames(styles.unit, className)}>
      <svg className={styles.sign} viewBox={`0 0 ${tomanSign.width} ${tomanSign.height}`} aria-hidden="true">
        <path d={tomanSign.path} />
      </svg>
      <span className={styles.word}>تومان</span>
    </span>
  );
}
