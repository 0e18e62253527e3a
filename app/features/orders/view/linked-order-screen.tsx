/*
 * Opens an order of which only the id is known. An `OrderReading` fetches it for the session that
 * was told of it, and the details screen takes over once the order is there and that session is
 * still the present one. Until then a spinner or a failure is shown; its button goes back when the
 * order is refused and asks again otherwise.
 */
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import { OrderReading } from '../order-reading.ts';
import styles from './linked-order-screen.module.css';
import { OrderDetailsScreen } from './order-details-screen.tsx';

interface LinkedOrderScreenProps {
  readonly orderId: string;
  /** The session that was told of the order; the present one when not given. */
  readonly linkedSession?: string | undefined;
}

/** The order that a notice points to: it is fetched first, and shown only to the one who was told of it. */
export function LinkedOrderScreen(props: LinkedOrderScreenProps) {
  return (
    <SessionGuard>
      <LinkedOrder {...props} />
    </SessionGuard>
  );
}

function LinkedOrder({ orderId, linkedSession }: LinkedOrderScreenProps) {
  const { auth } = useAppState();
  const stack = usePageStack();
  const linked = usePageData(
    () => new OrderReading(auth, orderId, linkedSession),
    (linked) => void linked.load(),
    [],
  );
  const { order, session, loading, error, isRefused } = useListenable(linked);
  // This depends on the sign-in and not on the reading alone, so it is watched on `auth`: after a
  // change of account the order has to leave the screen, though the reading has not changed.
  const isCurrent = useListenable(auth, () => linked.isCurrent);
  // The session comes from the reading, which has filled in the present one where `linkedSession`
  // was not given.
  if (order && isCurrent) return <OrderDetailsScreen order={order} sessionId={session} />;
  return (
    <div className={styles.page}>
      <AppBar title="جزئیات سفارش" />
      <div className={styles.centre} aria-live="polite">
        {error !== undefined && !loading ? (
          <ZvEmpty
            icon="receipt_long"
            title={error}
            actionLabel={isRefused ? 'بازگشت' : 'تلاش دوباره'}
            onAction={() => void (isRefused ? stack.maybePop() : linked.load())}
          />
        ) : (
          <ZvSpinner size={40} label="در حال دریافت سفارش" />
        )}
      </div>
    </div>
  );
}
