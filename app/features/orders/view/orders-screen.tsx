/*
 * Lists the shopper's orders page by page. `OrdersState` loads and keeps them; the components here
 * turn its flags into a spinner, an empty page, a failure with a retry, or the list with its end.
 * Pressing a row opens the order together with the session of the list, which the details compare
 * with the present one.
 */
import { useAppState, usePages } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvListPage } from '../../../design/list-page.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { NewsList } from '../../../toolkit/lists/news-list.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { CustomerFeatureGuard } from '../../account/view/customer-feature-guard.tsx';
import type { Order } from '../order.ts';
import { OrderAmount, OrderInvoiceNumber, OrderStatusChip } from './order-facts.tsx';
import styles from './orders-screen.module.css';
import { OrdersState } from './orders-state.ts';

/** List of the shopper's orders. */
export function OrdersScreen() {
  return (
    <CustomerFeatureGuard>
      <Orders />
    </CustomerFeatureGuard>
  );
}

function Orders() {
  const { auth } = useAppState();
  const state = usePageData(
    () => new OrdersState(auth),
    (state) => void state.load(),
    ['orders'],
  );
  return (
    <ZvListPage title="سفارش‌های من" onRefresh={() => state.load()}>
      <OrderList state={state} />
    </ZvListPage>
  );
}

function OrderList({ state }: { state: OrdersState }) {
  const { orders, loading, error, listSession } = useListenable(state);
  const pages = usePages();
  // This hides even orders that are already there, which suits a list that begins anew. Renewals
  // and further pages leave `loading` false, so the shopper keeps her place during those.
  if (loading) {
    return (
      <div className={styles.loading}>
        <ZvSpinner size={40} label="در حال دریافت سفارش‌ها" />
      </div>
    );
  }
  // No orders and an error means that nothing could be read, which must not be told as having
  // ordered nothing.
  if (orders.length === 0) {
    return error === undefined ? (
      <ZvEmpty icon="receipt_long" title="هنوز سفارشی ثبت نکرده‌اید" />
    ) : (
      <ZvEmpty icon="cloud_off" title={error} actionLabel="تلاش دوباره" onAction={() => void state.load()} />
    );
  }
  return (
    <div className={styles.orders}>
      <NewsList
        isAwaited={loading}
        items={orders}
        keyOf={keyOf}
        tile={(order) => (
          <OrderCard
            order={order}
            onPress={() => void pages.open({ kind: 'order', order, sessionId: listSession })}
          />
        )}
        gap={12}
        estimate={136}
        label="سفارش‌ها"
      />
      <ListEnd state={state} />
    </div>
  );
}

/**
 * The whole row is one button, so its name for a screen reader is made of all the texts inside.
 * Only spans are used, because a button may not contain blocks.
 */
function OrderCard({ order, onPress }: { order: Order; onPress: () => void }) {
  return (
    <button type="button" className={styles.order} onClick={onPress}>
      <span className={styles.head}>
        <span className={styles.title}>{order.title}</span>
        <OrderStatusChip order={order} />
      </span>
      <OrderInvoiceNumber order={order} />
      <span className={styles.foot}>
        <OrderAmount amount={order.total} order={order} />
        <span className={styles.kinds}>{order.items.length} نوع کالا</span>
      </span>
    </button>
  );
}

function ListEnd({ state }: { state: OrdersState }) {
  // Read without a subscription: `OrderList` listens to the state and renders this part along with
  // itself. Used elsewhere, it would need a `useListenable` of its own.
  const { cached, error, hasMore, loadingMore } = state;
  return (
    <div className={styles.end}>
      {cached && <p>اطلاعات ذخیره‌شده نمایش داده می‌شود.</p>}
      {error !== undefined && <p role="alert">{error}</p>}
      {hasMore && (
        <Button variant="outlined" busy={loadingMore} onClick={() => void state.load({ more: true })}>
          {loadingMore ? 'در حال دریافت…' : 'سفارش‌های بیشتر'}
        </Button>
      )}
    </div>
  );
}

/**
 * The id is empty when the shop sends none, and several such orders would share one key. Their
 * place tells them apart, as in `unnamed 0`, though that key changes when an order comes in above.
 */
function keyOf({ id }: Order, index: number): string {
  return id || `unnamed ${index}`;
}
