import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import type { JsonObject } from '../../../base/json.ts';
import { ZvEmpty } from '../../../design/empty.tsx';
import type { WebView } from '../../../platform/platform.ts';
import { AppBar } from '../../../toolkit/controls/app-bar.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import styles from './payment-screen.module.css';
import { PaymentScreenState } from './payment-screen-state.ts';

/** The web page on which an order is paid. It closes by itself when the payment has ended there. */
export function PaymentScreen({ payment }: { payment: Readonly<JsonObject> }) {
  const { auth, platform } = useAppState();
  const { route } = useRoute();
  const close = () => void route?.close();
  const [state] = useState(
    () => new PaymentScreenState({ payment, auth, webViews: platform.webViews, close }),
  );
  useEffect(() => {
    void state.open();
    return () => state.dispose();
  }, [state]);
  const { errorText, progress, view } = useListenable(state);
  return (
    <div className={styles.page}>
      <AppBar
        title="پرداخت امن"
        actions={<IconButton icon="close" label="بازگشت به سفارش" onClick={close} />}
      />
      {progress < 100 && errorText === undefined && (
        <LinearProgress value={progress / 100} label="در حال باز کردن درگاه" />
      )}
      {errorText !== undefined && <ZvEmpty icon="credit_card" title={errorText} />}
      {view && <PageOfBank view={view} />}
    </div>
  );
}

function PageOfBank({ view }: { view: WebView }) {
  const place = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => (place.current ? view.show(place.current) : undefined), [view]);
  // biome-ignore lint/a11y/useAriaPropsSupportedByRole: the page inside takes the name
  return <div ref={place} className={styles.bank} aria-label="درگاه پرداخت" />;
}
