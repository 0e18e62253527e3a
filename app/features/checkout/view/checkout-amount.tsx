import type { JsonObject } from '../../../base/json.ts';
import { ZvMoneyText } from '../../../design/text/money-text.tsx';
import { classNames } from '../../../toolkit/class-names.ts';
import { useScaledText } from '../../../toolkit/device.tsx';
import { checkoutCurrency, checkoutMoney } from '../checkout-money.ts';
import styles from './checkout-amount.module.css';

/** An amount in the currency of the order. */
export function CheckoutMoney({ snapshot, value }: { snapshot: JsonObject; value: unknown }) {
  return <ZvMoneyText text={checkoutMoney(snapshot, value)} currency={checkoutCurrency(snapshot)} />;
}

/** Row of the order's sums: label and amount; the final one is the larger. */
export function CheckoutAmount({
  label,
  isTotal = false,
  ...amount
}: {
  label: string;
  isTotal?: boolean;
  snapshot: JsonObject;
  value: unknown;
}) {
  const isStacked = useScaledText(16) > 24;
  return (
    <div className={classNames(styles.row, isStacked && styles.stacked)}>
      <dt>{label}</dt>
      <dd className={classNames(isTotal && styles.total)}>
        <CheckoutMoney {...amount} />
      </dd>
    </div>
  );
}
