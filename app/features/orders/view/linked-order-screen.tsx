import { useAppState } from '../../../app-state/hub-scope.tsx';
import { usePageData } from '../../../app-state/use-page-data.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { SessionGuard } from '../../sign-in/view/session-guard.tsx';
import { LinkedOrderState } from '../linked-order-state.ts';
import styles from './linked-order-screen.module.css';
import { OrderDetailsScreen } from './order-details-screen.tsx';

interface LinkedOrderScreenProps {
  readonly orderId: string;
  /** The session that was told of the order; the present one when not given. */
  readonly linkedSession?: string | undefined;
}

/** The order that a notice points to: it is fetched first, and shown only to the one who was told of it. */
export function LinkedOrderScreen(props: LinkedOrderScreenProps) {
  const { auth } = useAppState();
  return (
    <SessionGuard auth={auth}>
      <LinkedOrder {...props} />
    </SessionGuard>
  );
}

function LinkedOrder({ orderId, linkedSession }: LinkedOrderScreenProps) {
  const { auth } = useAppState();
  const stack = usePageStack();
  const linked = usePageData(
    () => new LinkedOrderState(auth, orderId, linkedSession),
    (linked) => void linked.load(),
  );
  const state = useListenable(linked, ({ state }) => state);
  const isCurrent = useListenable(auth, () => linked.isCurrent);
  if (state.phase === 'found' && isCurrent) {
    return <OrderDetailsScreen order={state.order} sessionId={linked.session} />;
  }
  return (
    <div className={styles.page}>
      <AppBar title="جزئیات سفارش" />
      <div className={styles.centre} aria-live="polite">
        {state.phase === 'failed' ? (
          <ZvEmpty
            icon="receipt_long"
            title={state.message}
            actionLabel={state.retry ? 'تلاش دوباره' : 'بازگشت'}
            onAction={() => void (state.retry ? linked.load() : stack.maybePop())}
          />
        ) : (
          <ZvSpinner size={40} label="در حال دریافت سفارش" />
        )}
      </div>
    </div>
  );
}
