/*
 * Draws the total of the cart, one line about its state, and the button that leads on to the
 * checkout. Cart data and the checkout capability come from the hub, while `screen` tells whether
 * a checkout is under way and carries out what the buttons ask for. Whether every line can be
 * bought is worked out once in `CartSummary` and handed to `Status`, so the button and the line of
 * text agree.
 */
import { useMemo } from 'react';
import { useAppState, useHub } from '../../../app-state/hub-scope.tsx';
import { Switcher } from '../../../design/switcher.tsx';
import { ZvMoneyText } from '../../../design/text/money-text.tsx';
import { Button } from '../../../toolkit/controls/button.tsx';
import { Icon } from '../../../toolkit/controls/icon.tsx';
import { useScaledText } from '../../../toolkit/device.tsx';
import { useListenable } from '../../../toolkit/use-listenable.tsx';
import { ZvLoginAction } from '../../sign-in/view/login-action.tsx';
import type { CartScreenState } from './cart-screen-state.ts';
import styles from './cart-summary.module.css';

/** Panel below the cart: total, state of the synchronisation, and the button for the checkout. */
export function CartSummary({ screen }: { screen: CartScreenState }) {
  const hub = useAppState();
  // `lines` is also the key of the memo below: total and currency are read anew only when the hub
  // gives another map, so a map changed in place would leave an old sum on show.
  const { lines, isKnown, offersCheckout } = useHub((hub) => ({
    lines: hub.cartLines,
    isKnown: hub.bootstrapKnown,
    offersCheckout: hub.capability('native_checkout'),
  }));
  // The hub has news all the time, but mostly not of the lines, which may be many.
  const { total, currency, isForSale } = useMemo(
    () => ({
      total: hub.cartTotal,
      currency: hub.cartTotalCurrency,
      isForSale: [...lines.values()].every(({ product }) => product.purchasable),
    }),
    [hub, lines],
  );
  // The value belongs to `screen` but is read inside `useHub`, so that it is looked at again when
  // the hub has news.
  const maySignIn = useHub(() => screen.maySignIn);
  const isBusy = useListenable(screen, ({ checkingOut }) => checkingOut);
  // Until `isKnown`, a missing capability doesn't count against the shopper, so the button works.
  // Once known, without `native_checkout` and with `maySignIn` false, this is false: `onPressed`
  // becomes undefined and the note above the button gives the reason. One line that can't be
  // bought blocks the button in every case; an empty cart passes that check, since `every` is true
  // for no lines.
  const mayGoOn = isForSale && (offersCheckout || maySignIn || !isKnown);
  return (
    <div className={styles.summary}>
      <div className={styles.total}>
        <span>جمع کالاها</span>
        <Switcher id={total} className={styles.sum}>
          <span>
            <ZvMoneyText text={total} currency={currency} />
          </span>
        </Switcher>
      </div>
      <Status screen={screen} isForSale={isForSale} />
      {isKnown && !offersCheckout && (
        <p className={styles.note}>
          {maySignIn
            ? 'برای ادامه خرید وارد حساب فروشگاه شوید.'
            : 'ثبت سفارش در حال حاضر در دسترس نیست. سبد شما حفظ می‌شود.'}
        </p>
      )}
      <ZvLoginAction
        icon="arrow_forward"
        iconAlignment="end"
        label={isBusy ? 'در حال بررسی…' : 'ادامه خرید'}
        busy={isBusy}
        onPressed={mayGoOn ? () => void screen.checkout() : undefined}
      />
    </div>
  );
}

/** One line that never changes its height, so that the sum above it stays where it is. */
function Status({ screen, isForSale }: { screen: CartScreenState; isForSale: boolean }) {
  const { hasConflicts, message, isPending } = useHub((hub) => ({
    hasConflicts: hub.cartConflicts.length > 0,
    message: hub.cartSyncMessage,
    isPending: hub.cartSyncPending,
  }));
  // Conflicts go before a message, and a message before pending changes, both here and in the
  // choice of words below.
  const hasTrouble = hasConflicts || message !== undefined;
  // Room for three lines of text plus 8, but at least 48: a scaled size of 12 gives 44 and so 48,
  // while 16 gives 56.
  const height = Math.max(48, useScaledText(12) * 3 + 8);
  return (
    <div className={styles.status} style={{ blockSize: height }}>
      {hasTrouble || isPending ? (
        <Button
          variant="text"
          icon={<Icon name={hasTrouble ? 'sync_problem' : 'cloud_upload'} size={20} />}
          className={styles.attention}
          onClick={() => screen.showStatus()}
        >
          <span className={styles.words}>
            {hasConflicts
              ? 'تعداد بعضی کالاها نیاز به بازبینی دارد.'
              : (message ?? 'در حال ذخیره تغییرات سبد…')}
          </span>
        </Button>
      ) : (
        <span className={styles.words}>
          {isForSale
            ? 'هزینه ارسال و مبلغ نهایی در ادامه بررسی می‌شود.'
            : 'برای ادامه خرید، کالاهای ناموجود را از سبد حذف کنید.'}
        </span>
      )}
    </div>
  );
}
