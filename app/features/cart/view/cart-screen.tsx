/*
 * Draws the cart's tab from two sources: the hub, which owns the lines, and a CartScreenState made
 * once for the page, which holds ticks, exits, the swiped row and the running checkout. Clicks and
 * swipes call methods of that state; it changes the hub or calls back through the props, and the
 * components redraw from what they listen to. The state hears requests for dialogs as long as the
 * page is mounted, but follows the cart only while the page is seen.
 */
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import type { PageContext } from '../../../app-state/page-context.ts';
import { usePageContext } from '../../../app-state/use-page-context.tsx';
import type { ValueNotifier } from '../../../base/change-notifier.ts';
import { StoreCollectionEmpty, StoreCollectionHeader } from '../../../design/collection.tsx';
import { ZvSpinner } from '../../../design/loading.tsx';
import type { Product } from '../../../domain/product.ts';
import { Button } from '../../../toolkit/controls/button.tsx';
import { IconButton } from '../../../toolkit/controls/icon-button.tsx';
import { LazyList, LazyScroller } from '../../../toolkit/lists/lazy-scroller.tsx';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { useUnhurried } from '../../../toolkit/use-unhurried.tsx';
import { sendCartLineExchange } from '../../line-exchange/view/product-line-exchange.tsx';
import { CartLineCard } from './cart-line-card.tsx';
import { CartLineSwipe } from './cart-line-swipe.tsx';
import type { CartRow } from './cart-rows.ts';
import styles from './cart-screen.module.css';
import { CartScreenState } from './cart-screen-state.ts';
import { showCartStatus } from './cart-status.tsx';
import { CartSummary } from './cart-summary.tsx';
import { leadBack } from './lead-back.ts';

export interface CartScreenProps {
  readonly onOpenProduct: (product: Product) => void;
  readonly onBrowse: () => void;
  readonly onCheckout: () => void;
  /** A dialog to open. "cart-status" is the cart's own, and is cleared. */
  readonly dialogRequest: ValueNotifier<string | undefined>;
}

/** Cart tab: the lines of the cart, and the button for the checkout. */
export function CartScreen(props: CartScreenProps) {
  const context = usePageContext();
  const screen = useCartScreenState(context, props);
  // These rows include the ones that are leaving, while isEmpty looks at the lines of the hub.
  // After the last removal the summary therefore goes at once, but the list stays until the exit
  // is over, and only then does the empty page come.
  const rows = useListenable(screen.rows, ({ shown }) => shown);
  const isEmpty = useHub((hub) => hub.cartLines.size === 0);
  const isOnItsWay = useHub((hub) => hub.cartRestoring);
  return (
    <div className={styles.page}>
      <StoreCollectionHeader title="سبد خرید" actions={<Actions screen={screen} context={context} />} />
      {isEmpty && <OrderOnItsWay screen={screen} context={context} />}
      <div className={styles.body}>
        {rows.length > 0 ? (
          <Lines screen={screen} rows={rows} />
        ) : isOnItsWay ? (
          <div className={styles.wait}>
            <ZvSpinner size={36} label="در حال بررسی…" />
          </div>
        ) : (
          <StoreCollectionEmpty
            icon="shopping_bag"
            title="سبد خرید شما خالی است"
            message="محصولات را پیدا کنید و به سبد اضافه کنید."
            actionLabel="دیدن محصولات"
            onAction={props.onBrowse}
          />
        )}
        {!isEmpty && <CartSummary screen={screen} />}
      </div>
    </div>
  );
}

function useCartScreenState(context: PageContext, props: CartScreenProps): CartScreenState {
  const hub = useAppState();
  const { dialogRequest } = props;
  // The callbacks may be new at each render. Reading them through this ref keeps them out of the
  // memo's dependencies; otherwise a new callback would build a new state and lose ticks, exits
  // and the place in the list.
  const latest = useRef(props);
  useLayoutEffect(() => {
    latest.current = props;
  });
  const screen = useMemo(
    () =>
      new CartScreenState({
        hub,
        context,
        dialogRequest,
        onOpenProduct: (product) => latest.current.onOpenProduct(product),
        onCheckout: () => latest.current.onCheckout(),
        openStatus: (state) => showCartStatus(context.stack, state),
        onReturned: leadBack,
      }),
    [hub, context, dialogRequest],
  );
  // Kept apart from show(), so that a dialog can be asked for while another tab covers the cart.
  useEffect(() => screen.attach(), [screen]);
  const isSeen = usePlace(({ offstage }) => !offstage);
  // Coming back into view catches up with the cart at once, and as a layout effect it does so
  // before the browser paints. Going out of view ends any exits still running.
  useLayoutEffect(() => (isSeen ? screen.show() : undefined), [screen, isSeen]);
  return screen;
}

function Actions({ screen, context }: { screen: CartScreenState; context: PageContext }) {
  const hub = useAppState();
  const { count, mayTransfer, needsAttention, hasTrouble } = useHub((hub) => {
    // A message or a conflict is trouble; changes that merely wait to be sent need attention but
    // get the milder icon.
    const trouble = hub.cartSyncMessage !== undefined || hub.cartConflicts.length > 0;
    return {
      count: hub.cartCount,
      mayTransfer: hub.privateContextAllowed,
      needsAttention: trouble || hub.cartSyncPending,
      hasTrouble: trouble,
    };
  });
  const { isSelecting, isCheckingOut } = useListenable(screen, ({ selected, checkingOut }) => ({
    isSelecting: selected.size > 0,
    isCheckingOut: checkingOut,
  }));
  const isBusy = useUnhurried(isCheckingOut, isCheckingOut);
  // An empty cart can still have something to tell, such as a removal not yet sent. No summary is
  // drawn then, so this button is what leads to the status.
  if (count === 0) {
    return (
      needsAttention && (
        <IconButton
          icon={hasTrouble ? 'sync_problem' : 'cloud_upload'}
          label="وضعیت سبد خرید"
          onClick={() => screen.showStatus()}
        />
      )
    );
  }
  return (
    <>
      {mayTransfer && !isBusy && !isSelecting && (
        <IconButton
          icon="qr_code_2"
          label="انتقال فهرست سبد با QR"
          onClick={() => void sendCartLineExchange(context, hub)}
        />
      )}
      <span className={styles.count}>{count} کالا</span>
      {isSelecting && (
        <>
          <IconButton icon="delete" label="حذف انتخاب‌ها" onClick={() => screen.removeSelected()} />
          <IconButton icon="close" label="پایان انتخاب" onClick={() => screen.clearSelection()} />
        </>
      )}
    </>
  );
}

/** Leads back to the last order: from an empty cart nothing else does. */
function OrderOnItsWay({ screen, context }: { screen: CartScreenState; context: PageContext }) {
  // Filled in by lookForOrder(), which runs whenever the page comes into view or the account
  // changes, so the button may appear a little after the page.
  const hasOrder = useListenable(screen, (state) => state.hasOrder);
  return (
    hasOrder && (
      <Button
        variant="tonal"
        icon="receipt_long"
        className={styles.order}
        onClick={() => void context.pages.open({ kind: 'checkout' })}
      >
        پیگیری سفارش
      </Button>
    )
  );
}

/**
 * The product's id stays the same when the quantity changes or the row begins to leave, so the row
 * keeps its identity through both.
 */
const keyOf = ({ line }: CartRow) => line.product.id;

function Lines({ screen, rows }: { screen: CartScreenState; rows: readonly CartRow[] }) {
  // One answer for the whole list: of three lines with two confirmed to lack a photo, all three
  // cards get "true". Only when every line lacks one do they get "false".
  const photos = rows.some(({ line }) => !line.product.confirmedMissingPhoto);
  // Repeats in advance what the state would refuse during a checkout or a resolve, and also holds
  // back single removals while lines are ticked, when a tap means ticking.
  const mayRemove = useListenable(
    screen,
    ({ checkingOut, resolving, selected }) => !checkingOut && !resolving && selected.size === 0,
  );
  // Stays the same function until one of its dependencies changes, so other renders of Lines hand
  // the list an unchanged tile. The row's owner and quantity, passed as resetKey, are also what
  // removeRow() compares before it removes.
  const tile = useCallback(
    (row: CartRow) => {
      const { product, quantity } = row.line;
      return (
        <CartLineSwipe
          productId={product.id}
          openRow={screen.openRow}
          onRemove={mayRemove ? () => screen.removeRow(row) : undefined}
          resetKey={[row.owner, quantity]}
          exit={row.exit}
          gap={12}
        >
          <CartLineCard row={row} screen={screen} photos={photos} />
        </CartLineSwipe>
      );
    },
    [screen, photos, mayRemove],
  );
  // The position belongs to the screen state, which closes the swiped row when it changes and
  // hands it to leadBack after an undo.
  return (
    <LazyScroller position={screen.list} className={styles.list ?? ''}>
      <LazyList items={rows} keyOf={keyOf} tile={tile} estimate={190} recycled label="سبد خرید" />
    </LazyScroller>
  );
}
