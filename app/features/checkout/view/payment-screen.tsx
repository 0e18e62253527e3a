/*
 * Shows the payment page around a `PaymentScreenState`, which opens the web view and tells of
 * progress, errors and the view itself. The component starts the state after mounting and disposes
 * it on unmounting, and lends it a `close` that closes this route. Either the error or the view
 * fills the page, since the state drops its view when it fails.
 */
import { useEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { ZvEmpty } from '../../../design/empty.tsx';
import { PageProgress } from '../../../design/page-progress.tsx';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { WebViewPlace } from '../../../toolkit/web-view-place.tsx';
import type { Order } from '../../orders/order.ts';
import { useOrderPage } from '../../orders/view/use-order-page.tsx';
import styles from './payment-screen.module.css';
import { PaymentScreenState } from './payment-screen-state.ts';

/** The web page on which an order is paid. It closes by itself when the payment has ended there. */
export function PaymentScreen({ order }: { readonly order: Order }) {
  const { auth, platform } = useAppState();
  const { route } = useRoute();
  const close = () => void route?.close();
  // The initialiser runs once, so rendering again keeps the same state and the same web view.
  const [state] = useState(
    () => new PaymentScreenState({ payment: order.payment, auth, webViews: platform.webViews, close }),
  );
  useEffect(() => {
    void state.start();
    // Disposing closes the web view and stops listening to the sign-in.
    return () => state.dispose();
  }, [state]);
  useOrderPage(order);
  const { errorText, progress, view } = useListenable(state);
  const isCovered = usePlace(({ offstage }) => offstage);
  // Both conditions are needed: a failed page on top stays so that its message can be read, and a
  // covered page without an error may still be in use.
  const isLeftBehind = errorText !== undefined && isCovered;
  useEffect(() => {
    // Whoever asks to pay once more is not led back to a page that can take no money.
    if (isLeftBehind) void route?.close();
  }, [isLeftBehind, route]);
  return (
    <div className={styles.page}>
      <AppBar
        title="پرداخت امن"
        actions={<IconButton icon="close" label="بازگشت به سفارش" onClick={close} />}
      />
      <PageProgress
        busy={progress < 100 && errorText === undefined}
        value={progress / 100}
        label="در حال باز کردن درگاه"
      />
      {errorText !== undefined && (
        <div role="alert">
          <ZvEmpty icon="credit_card" title={errorText} />
        </div>
      )}
      {view && <WebViewPlace view={view} label="درگاه پرداخت" className={styles.bank} />}
    </div>
  );
}
