/*
 * Turns the hub's cart state, after products were to be added, into the text of a toast and one
 * next step. cartOutcome compares the wishes with the cart and picks the text, the kind and the
 * step, which leads either to the cart or on to checkout. Each step can tell whether the shopper
 * has already got there, and tellCartOutcome offers the button only if she has not.
 */
import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import { showTab } from '../../../app-state/show-tab.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { buildSettings } from '../../../base/build-settings.ts';
import { Uri } from '../../../base/uri.ts';
import type { CartWish } from '../../../data/cart-line.ts';
import type { ZvToastAction, ZvToastKind } from '../../../design/toasts/notices.ts';
import { offerWhile } from '../../../design/toasts/offer-while.ts';
import type { ZvToastHandle } from '../../../design/toasts/toast.ts';
import { StoreLink } from '../../../domain/store-link.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { checkoutPath, loginPath } from '../../links/page-paths.ts';

const pendingMessage = 'تغییر سبد در انتظار همگام‌سازی است.';

interface Outcome {
  readonly text: string;
  readonly kind: ZvToastKind;
  readonly next: NextStep;
}

interface NextStep extends ZvToastAction {
  /** The shopper is there already, or on her way. */
  readonly isTaken: () => boolean;
}

/** Says what has become of products that were to go into the cart, and offers what can be done next. */
export function tellCartOutcome(
  toast: ZvToastHandle | undefined,
  root: PageContext,
  hub: AppState,
  wishes: readonly CartWish[],
): void {
  const { text, kind, next } = cartOutcome(root, hub, wishes);
  if (next.isTaken()) {
    // The toast still gets its text, but no button that would lead to where she is.
    toast?.update(text, kind);
    return;
  }
  toast?.update(text, kind, { action: next });
  // isTaken reads the stack or the hub's tab, so both are handed over along with the condition.
  offerWhile(root, toast, () => !next.isTaken(), root.stack, hub);
}

function cartOutcome(root: PageContext, hub: AppState, wishes: readonly CartWish[]): Outcome {
  const { cartSyncMessage: message, cartSyncPending: isPending, cartConflicts: conflicts } = hub;
  // More than was wished is enough: a wish for 2 is met by 3 in the cart but not by 1. A product
  // without a cart line counts as 0.
  const isThere = ({ product, quantity }: CartWish) =>
    (hub.cartLines.get(product.id)?.quantity ?? 0) >= quantity;
  // Success needs all four: nothing pending, no message, no conflict and each wish met. The hub's
  // own message goes before the fixed texts. A pending change is mere info, but with a conflict
  // beside it the kind becomes a warning.
  if (isPending || message !== undefined || conflicts.length > 0 || !wishes.every(isThere)) {
    return {
      text: message ?? (isPending ? pendingMessage : 'تعداد تأییدشده را در سبد خرید بررسی کنید.'),
      kind: isPending && conflicts.length === 0 ? 'info' : 'warning',
      next: viewCart(root, hub),
    };
  }
  return {
    text: wishes.length === 1 ? 'کالا به سبد خرید اضافه شد.' : 'کالاها به سبد خرید اضافه شدند.',
    kind: 'success',
    next: hub.capability('native_checkout') ? goToCheckout(root, hub) : viewCart(root, hub),
  };
}

function viewCart(root: PageContext, hub: AppState): NextStep {
  return {
    label: 'مشاهده سبد',
    onPressed: () => openCart(root, hub),
    // The cart tab alone is not enough, as a page lying above it would hide the cart.
    isTaken: () => hub.tab === StoreTab.cart && !root.stack.canPop,
  };
}

function openCart({ mounted, stack }: PageContext, hub: AppState): void {
  // mounted may be a getter and is read at this call, so it tells how things are when the button
  // is pressed, not when the toast appeared.
  if (mounted) showTab(hub, stack, StoreTab.cart);
}

function goToCheckout(root: PageContext, hub: AppState): NextStep {
  const { stack, pages } = root;
  return {
    label: 'ادامه ثبت سفارش',
    onPressed: () => {
      // The toast can still be there when the root is no longer mounted; then the press does
      // nothing.
      if (!root.mounted) return;
      const link = new StoreLink({
        kind: 'checkout',
        uri: Uri.https(buildSettings.storeHost, checkoutPath),
      });
      pages.open({
        kind: 'storeLink',
        link,
        // openCart runs only after a frame and asks again then whether the root is mounted.
        onOpenCart: () => void afterFrame(() => openCart(root, hub)),
      });
    },
    // A route anywhere in the stack counts, not just the top one. The login page counts as being
    // on the way to checkout.
    isTaken: () => stack.routes.some(({ name }) => name === checkoutPath || name === loginPath),
  };
}
