/*
 * Shows one order and lets the shopper pay it, pass its items on by QR code and open the products
 * behind them. The order handed in fills the page at once, and a reading of the same id replaces
 * it when the shop has told more. Payment is tracked by the identity of the order object: the
 * button stays busy as long as the order on screen is the one marked as paid.
 */
import { useState } from 'react';
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvReadableColumn, ZvSectionTitle } from '../../../design/layout.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import { ZvToast } from '../../../design/toasts/toast.ts';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { ListTile } from '../../../toolkit/controls/list-tile.tsx';
import { LazyList, LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { CustomerFeatureGuard } from '../../account/view/customer-feature-guard.tsx';
import { payOrder } from '../../checkout/view/pay-order.ts';
import { sendOrderLineExchange } from '../../line-exchange/view/product-line-exchange.tsx';
import type { Order } from '../order.ts';
import type { OrderItem } from '../order-item.ts';
import { OrderReading } from '../order-reading.ts';
import { BankTransferDetails } from './bank-transfer-details.tsx';
import styles from './order-details-screen.module.css';
import { OrderAmount, OrderInvoiceNumber, OrderStatusChip } from './order-facts.tsx';

interface OrderDetailsScreenProps {
  /** As the shop told it; it is asked again when something has happened to the account's orders. */
  readonly order: Order;
  /** The session of the list from which it was opened. */
  readonly sessionId: string | undefined;
}

/** Order details: status, amount, payment and line items. */
export function OrderDetailsScreen(props: OrderDetailsScreenProps) {
  return (
    <CustomerFeatureGuard>
      <Details {...props} />
    </CustomerFeatureGuard>
  );
}

function Details({ order: known, sessionId }: OrderDetailsScreenProps) {
  const { auth } = useAppState();
  // The callback starts no load, because `known` already fills the page. The reading binds itself
  // to the session present at its creation; `sessionId` serves the items exchange alone.
  const reading = usePageData(
    () => new OrderReading(auth, known.id),
    () => undefined,
    ['orders'],
  );
  const { order = known, error, isCutOff } = useListenable(reading);
  /** As it was when the shopper went to pay: until the shop tells what came of it, nobody asks her for the money again. */
  const [paid, setPaid] = useState<Order>();
  // A failed reading frees the pay button again, or it would stay busy for good. A cut-off one
  // does not: it tells nothing of the payment, and the shopper might pay twice.
  const isTold = error !== undefined && !isCutOff;
  // The order of steps matters. The mark is set before the wait, so the button is busy from the
  // start, and it is moved before the new load, so that only what is read afterwards frees the
  // button. For example, she pays on order A and B is read meanwhile: the mark moves to B, and the
  // button waits for C. This works even if C says the same as B, since each reading builds a new
  // `Order`.
  const follow = async (payment: Promise<void>) => {
    setPaid(order);
    await payment;
    // `order` would be out of date here, as this closure keeps the one from the click; the reading
    // has the latest.
    setPaid(reading.order ?? known); // what was read while she paid told nothing of it
    auth.accountInvalidated('order.updated');
    void reading.load();
  };
  const { items, paymentMethod } = order;
  return (
    <div className={styles.page}>
      <AppBar title={order.title} />
      <LazyScroller className={styles.list ?? ''}>
        <ZvReadableColumn>
          <div className={styles.content}>
            <Card className={styles.facts}>
              <OrderStatusChip order={order} />
              <OrderInvoiceNumber order={order} />
              <OrderAmount amount={order.total} order={order} className={styles.total ?? ''} />
              {paymentMethod !== '' && <span className={styles.method}>{zvSentence(paymentMethod)}</span>}
            </Card>
            <BankTransferDetails transfer={order.bankTransfer} />
            <Payment
              order={order}
              isOpen={paid === order && !isTold}
              onPay={(payment) => void follow(payment)}
            />
            <ZvSectionTitle title="کالاهای سفارش" />
            <ItemsExchange items={items} sessionId={sessionId} />
            <LazyList
              items={items}
              keyOf={placeOf}
              tile={(item) => <ItemCard item={item} order={order} />}
              gap={12}
              estimate={86}
              label="کالاهای سفارش"
            />
          </div>
        </ZvReadableColumn>
      </LazyScroller>
    </div>
  );
}

/** An order keeps its items in their places. */
const placeOf = (_: OrderItem, place: number) => place;

/** Payment button, for an order that is still to be paid on the shop's web page. */
function Payment({
  order,
  isOpen,
  onPay,
}: {
  order: Order;
  isOpen: boolean;
  /** Hears of a payment that ends when the shopper has left its page. */
  onPay: (payment: Promise<void>) => void;
}) {
  const context = usePageContext();
  // Without a payment page on https, port 443 and one of the order's allowed hosts there is no
  // button at all.
  if (!order.payment.supported) return null;
  // The payment starts with the click, and its promise goes up to the parent, which keeps the mark
  // that makes the button busy.
  return (
    <Button icon="credit_card" decisive busy={isOpen} onClick={() => onPay(payOrder(context, order))}>
      {isOpen ? 'در حال بررسی پرداخت…' : 'پرداخت سفارش'}
    </Button>
  );
}

function ItemsExchange({ items, sessionId }: { items: readonly OrderItem[]; sessionId: string | undefined }) {
  const hub = useAppState();
  const context = usePageContext();
  const present = useListenable(hub.auth, ({ sessionIdentity }) => sessionIdentity);
  // The missing session is ruled out first, as two undefined identities would count as equal.
  // After a change of account the button goes away, so the items are not sent under another
  // session.
  if (sessionId === undefined || present !== sessionId || items.length === 0) return null;
  return (
    <Button
      variant="outlined"
      icon="qr_code_2"
      onClick={() => void sendOrderLineExchange(context, hub, items, sessionId)}
    >
      انتقال فهرست اقلام با QR
    </Button>
  );
}

function ItemCard({ item, order }: { item: OrderItem; order: Order }) {
  const hub = useAppState();
  const pages = usePages();
  const context = useViewContext();
  const open = async () => {
    // An item with 0 for both its variation and its product leads to 0, which is no product;
    // pressing it does nothing.
    if (item.boughtId < 1) return;
    try {
      const product = await hub.loadProduct(item.boughtId);
      // Asked only after the wait, since the shopper may have left this view while the product was
      // loading.
      if (context.isCurrent) pages.open({ kind: 'product', products: [product] });
    } catch {
      // The caller drops the promise, so a failed load has to end here, in words for the shopper.
      ZvToast.show(context, 'این محصول در حال حاضر قابل نمایش نیست.', { kind: 'warning' });
    }
  };
  return (
    <Card>
      <ListTile
        title={zvSentence(item.name)}
        subtitle={
          <>
            {item.quantity} عدد · <OrderAmount amount={item.total} order={order} />
          </>
        }
        trailing={<Icon name="chevron_right" />}
        onPress={() => void open()}
      />
    </Card>
  );
}
