/*
 * Draws a card with two sending buttons, a progress bar and a status line, fed by one
 * CatalogExchangeState. Presses go to the state, and its busy flag and message come back through
 * useListenable. The question about fetching is a dialog on the page stack, given to the state as
 * a function so that the state itself knows nothing of dialogs.
 */
import { useState } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { useViewContext } from '../../../design/use-view-context.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Card } from '../../../toolkit/controls/card.tsx';
import { LinearProgress } from '../../../toolkit/controls/linear-progress.tsx';
import { AlertDialog, showDialog } from '../../../toolkit/overlays/dialog.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { usePageStack } from '../../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { writeCatalog } from '../catalog-files.ts';
import { mayExchangeCatalog } from '../may-exchange-catalog.ts';
import styles from './catalog-exchange.module.css';
import { CatalogExchangeState } from './catalog-exchange-state.ts';

/** Hands the offline catalog, or the application itself, to another device. */
export function ZvCatalogExchange() {
  const hub = useAppState();
  const context = useViewContext();
  const stack = usePageStack();
  // useState keeps the first instance, so a redraw does not lose a sending under way. The hub,
  // context and stack of the first render stay in use with it.
  const [state] = useState(
    () =>
      new CatalogExchangeState({ hub, context, askToFetch: () => askToFetch(stack), write: writeCatalog }),
  );
  const { busy, message } = useListenable(state, ({ busy, message }) => ({ busy, message }));
  // The result is not used: listening redraws the tile when clientSupport changes, so that the
  // permission can be judged anew.
  useListenable(hub.clientSupport);
  const isAllowed = useHub(mayExchangeCatalog);
  // Stands below the hooks, since React needs the same ones in the same order at each render.
  if (!isAllowed) return null;
  // The status paragraph stays in the card even without a message, so that a screen reader knows
  // it before a text arrives.
  return (
    <Card className={styles.card}>
      <h3 className={styles.title}>ارسال به دستگاه دیگر</h3>
      <p className={styles.text}>
        فهرست فقط شامل نام، کد و شناسهٔ کالاهاست. برای ارسال با بلوتوث، اگر در فهرست اشتراک‌گذاری گوشی موجود است
        آن را انتخاب کنید.
      </p>
      <div className={styles.actions}>
        <Button variant="tonal" icon="package_2" busy={busy} onClick={() => void state.sendCatalog()}>
          ارسال فهرست آفلاین
        </Button>
        <Button variant="outlined" icon="android" busy={busy} onClick={() => void state.sendApplication()}>
          ارسال برنامه
        </Button>
      </div>
      {busy && <LinearProgress />}
      <p className={styles.message} role="status">
        {message}
      </p>
    </Card>
  );
}

/**
 * Gives true only for the confirming button. After any other ending _shareCatalog stops without a
 * message.
 */
async function askToFetch(stack: PageStackController): Promise<boolean> {
  const answer = await showDialog<boolean>(stack, {
    view: (route) => (
      <AlertDialog
        title="دریافت فهرست آفلاین"
        actions={
          <>
            <Button variant="text" onClick={() => route.close(false)}>
              انصراف
            </Button>
            <Button onClick={() => route.close(true)}>دریافت</Button>
          </>
        }
      >
        فهرست کامل روی این دستگاه نیست. اکنون آن را از فروشگاه دریافت می‌کنید؟
      </AlertDialog>
    ),
  });
  return answer === true;
}
