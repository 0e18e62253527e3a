import { ZvMoneyText } from '../../../design/text/money-text.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { useScaledText } from '../../../toolkit/device.tsx';
import type { Money } from '../checkout-offer.ts';
import styles from './checkout-amount.module.css';

/** Row of the order's sums: label and amount; the final one is the larger. */
export function CheckoutAmount({
  label,
  amount,
  isTotal = false,
}: {
  label: string;
  amount: Money | undefined;
  isTotal?: boolean;
}) {
  const isStacked = useScaledText(16) > 24;
  return (
    <div className={classNames(styles.row, isStacked && styles.stacked)}>
      <dt>{label}</dt>
      <dd className={classNames(isTotal && styles.total)}>{amount ? <ZvMoneyText {...amount} /> : '—'}</dd>
    </div>
  );
}
