import { type JsonObject, textForm } from '../../../base/json.ts';
import { ZvMoneyText } from '../../../design/text/money-text.tsx';
import { orderMoney } from '../order-money.ts';
import { orderStatus } from '../order-status.ts';
import styles from './order-facts.module.css';

export function orderTitle({ number, id }: JsonObject): string {
  return `سفارش ${textForm(number) || textForm(id)}`;
}

export function OrderStatusChip({ order }: { order: JsonObject }) {
  const status = textForm(order.status);
  return (
    <span className={styles.status} data-status={status}>
      {orderStatus(status)}
    </span>
  );
}

/** An amount of the order, in its currency. */
export function OrderAmount({
  amount,
  order,
  className,
}: {
  amount: unknown;
  order: JsonObject;
  className?: string;
}) {
  const currency = textForm(order.currency);
  return <ZvMoneyText text={orderMoney(amount, currency)} currency={currency} className={className} />;
}

/** The number under which the shop has billed the order, once it has. */
export function OrderInvoiceNumber({ order }: { order: JsonObject }) {
  const { invoice_number: number } = order;
  if (typeof number !== 'string' || number.trim() === '') return null;
  return (
    <span className={styles.invoice}>
      شماره فاکتور <bdi dir="ltr">{number}</bdi>
    </span>
  );
}
