/*
 * Opens a dialog that reads the cart's synchronisation state from the hub and shows it in words,
 * with the one action that fits. While there are conflicts, they are listed with two buttons that
 * settle them through `screen.resolve`. Without conflicts, a button for `screen.syncCart` appears
 * as long as changes are pending or a message stands. The views keep no state of their own, so
 * what they show changes with the hub and the screen.
 */
import { useHub } from '../../../app-state/hub-scope.tsx';
import { intValue, type JsonObject, textForm } from '../../../base/json.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { showDialog } from '../../../toolkit/overlays/dialog.tsx';
import { ModalTitle } from '../../../toolkit/overlays/modal-frame.tsx';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import type { CartScreenState } from './cart-screen-state.ts';
import styles from './cart-status.module.css';

/** The dialog about the synchronisation, in which the shopper settles conflicts. */
export function showCartStatus(stack: PageStackController, screen: CartScreenState): void {
  void showDialog(stack, {
    name: '#cart-status',
    view: (route) => <CartStatus screen={screen} onClose={() => void route.close()} />,
  });
}

function CartStatus({ screen, onClose }: { screen: CartScreenState; onClose: () => void }) {
  const { isPending, message, conflicts } = useHub((hub) => ({
    isPending: hub.cartSyncPending,
    message: hub.cartSyncMessage,
    conflicts: hub.cartConflicts,
  }));
  // Conflicts are not counted here: with one conflict, nothing pending and no message this is
  // still true. That is why the sentence about an up-to-date cart also checks that `conflicts` is
  // empty.
  const isUpToDate = !isPending && message === undefined;
  return (
    <div className={styles.status}>
      <div className={styles.head}>
        <ModalTitle>وضعیت سبد خرید</ModalTitle>
        <IconButton icon="close" label="بستن" onClick={onClose} />
      </div>
      <div className={styles.words} aria-live="polite">
        {isPending && <p>تغییرات سبد در انتظار همگام‌سازی است.</p>}
        {message !== undefined && <p>{message}</p>}
        {conflicts.length === 0 && isUpToDate && <p>سبد خرید به‌روز است.</p>}
      </div>
      {conflicts.length > 0 ? (
        <Conflicts screen={screen} conflicts={conflicts} />
      ) : (
        !isUpToDate && (
          <Button variant="text" icon="sync" className={styles.sync} onClick={() => void screen.syncCart()}>
            همگام‌سازی سبد
          </Button>
        )
      )}
    </div>
  );
}

/**
 * The choice holds for the whole list, as `resolve` is given no id: true stands for the quantities
 * of this device, false for those of the account.
 */
function Conflicts({ screen, conflicts }: { screen: CartScreenState; conflicts: readonly JsonObject[] }) {
  // Runs parallel to `conflicts`, so `products[at]` belongs to the conflict at the same index;
  // filtering or sorting one alone would put names on the wrong rows. A product the hub doesn't
  // know leaves undefined in its place, and the row falls back to a general name.
  const products = useHub((hub) => conflicts.map(({ id }) => hub.knownProducts.get(intValue(id))));
  const isResolving = useListenable(screen, ({ resolving }) => resolving);
  return (
    <>
      <p>تعداد کالاهای زیر نیاز به بازبینی دارد.</p>
      <ul className={styles.conflicts}>
        {conflicts.map(({ id, requested_quantity: requested, current_quantity: current }, at) => (
          <li key={textForm(id)}>
            <span className={styles.name}>{products[at]?.name || 'کالای سبد خرید'}</span>
            <span className={styles.quantities}>
              این دستگاه: {textForm(requested)} · حساب: {textForm(current)}
            </span>
          </li>
        ))}
      </ul>
      <div className={styles.choice}>
        <Button variant="tonal" decisive busy={isResolving} onClick={() => void screen.resolve(true)}>
          تعدادهای این دستگاه
        </Button>
        <Button variant="outlined" decisive busy={isResolving} onClick={() => void screen.resolve(false)}>
          تعدادهای حساب
        </Button>
      </div>
    </>
  );
}
