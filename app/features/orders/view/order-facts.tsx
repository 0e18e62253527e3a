/*
 * Small pieces that show an order's status, amount and invoice number, shared by the list and the
 * details so that both word them alike.
 */
import { ZvStatusLabel } from '../../../design/status-label.tsx';
import { ZvMoneyText } from '../../../design/text/money-text.tsx';
import type { Order } from '../order.ts';
import { orderMoney } from '../order-money.ts';
import { orderStates, orderStatus } from '../order-states.ts';
import styles from './order-facts.module.css';

export function OrderStatusChip({ order: { status } }: { order: Order }) {
  // A slug without a name, such as `shipped`, is shown as it is and without a tint.
  return <ZvStatusLabel tint={orderStates.get(status)?.tint}>{orderStatus(status)}</ZvStatusLabel>;
}

/** An amount of the order, in its currency. */
export function OrderAmount({
  amount,
  order: { currency },
  className,
}: {
  amount: string;
  order: Order;
  className?: string;
}) {
  return <ZvMoneyText text={orderMoney(amount, currency)} currency={currency} className={className} />;
}

export function OrderInvoiceNumber({ order: { invoiceNumber } }: { order: Order }) {
  if (invoiceNumber === undefined) return null;
  // The isolated left-to-right run keeps the parts of a number like ZV-1404-8230 in order within
  // the Persian line.
  return (
    <span className={styles.invoice}>
      شماره فاکتور <bdi dir="ltr">{invoiceNumber}</bdi>
    </span>
  );
}
