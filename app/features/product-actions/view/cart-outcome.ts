/*
 * Turns the state of the cart after an attempt to add into what a toast needs: a text, a kind and
 * one button for the next step. Doubt is weighed first, refused products second, and plain success
 * comes last, so nothing counts as added while the hub still has something open. The buttons hold
 * `root` and `state` and read them when they are pressed or asked, because the shopper may have
 * moved on since the toast was made.
 */
import type { AppState } from '../../../app-state/app-state.ts';
import { showTab } from '../../../app-state/show-tab.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { buildSettings } from '../../../base/build-settings.ts';
import { persianDigits } from '../../../base/digits.ts';
import { Uri } from '../../../base/uri.ts';
import type { ZvToastAction, ZvToastKind } from '../../../design/toasts/notices.ts';
import type { Product } from '../../../domain/product.ts';
import { StoreLink } from '../../../domain/store-link.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { checkoutPath } from '../../links/page-paths.ts';
import type { ProductContext } from './product-context.ts';

const pendingMessage = 'تغییر سبد در انتظار همگام‌سازی است.';

/**
 * `action` is required: each outcome offers a next step, even a success.
 */
interface Outcome {
  readonly text: string;
  readonly kind: ZvToastKind;
  readonly action: ZvToastAction;
}

/** What has become of products that were to go into the cart, and what can be done next. */
export function cartOutcome(
  root: ProductContext,
  state: AppState,
  targets: ReadonlyMap<number, number>,
  refused: readonly Product[],
): Outcome {
  const { cartSyncMessage: message, cartSyncPending: isPending, cartConflicts: conflicts } = state;
  // `targets` maps a product id to the whole quantity it should have reached, not to what was
  // added. A line that is gone counts as 0; with a target of 3 and 2 in the cart the answer is
  // false.
  const isThere = [...targets].every(([id, target]) => (state.cartLines.get(id)?.quantity ?? 0) >= target);
  if (isPending || message !== undefined || conflicts.length > 0 || !isThere) {
    // The hub's own message goes before both fixed texts. Waiting alone is 'info'; a conflict
    // makes it 'warning' even while the sync is pending.
    return {
      text: message ?? (isPending ? pendingMessage : 'تعداد تأییدشده را در سبد خرید بررسی کنید.'),
      kind: isPending && conflicts.length === 0 ? 'info' : 'warning',
      action: viewCart(root, state),
    };
  }
  if (refused.length > 0) {
    const added = `${persianDigits(String(targets.size))} کالا به سبد اضافه شد.`;
    return { text: `${added} ${whyNot(refused)}`, kind: 'warning', action: viewCart(root, state) };
  }
  return {
    text: targets.size === 1 ? 'کالا به سبد خرید اضافه شد.' : 'کالاها به سبد خرید اضافه شدند.',
    kind: 'success',
    action: state.capability('native_checkout') ? goToCheckout(root, state) : viewCart(root, state),
  };
}

/** What is left to do with products that could not be added. */
export function whyNot(refused: readonly Product[]): string {
  // Of three refused products with one of type 'variable', one needs a model and two lack stock.
  // An empty list gives an empty string.
  const families = refused.filter(({ type }) => type === 'variable').length;
  const others = refused.length - families;
  const count = (products: number) => persianDigits(String(products));
  return [
    ...(families > 0 ? [`برای ${count(families)} کالا باید مدل انتخاب شود.`] : []),
    ...(others > 0 ? [`موجودی ${count(others)} کالا کافی نیست.`] : []),
  ].join(' ');
}

function viewCart(root: ProductContext, state: AppState): ZvToastAction {
  return {
    label: 'مشاهده سبد',
    onPressed: () => openCart(root, state),
    isThere: () => isInCart(root, state),
  };
}

/**
 * A page opened above the first one of the cart tab makes this false again.
 */
function isInCart({ stack }: ProductContext, state: AppState): boolean {
  return state.tab === StoreTab.cart && stack.top.isFirst;
}

function openCart({ mounted, stack }: ProductContext, state: AppState): void {
  if (mounted) showTab(state, stack, StoreTab.cart);
}

function goToCheckout(root: ProductContext, state: AppState): ZvToastAction {
  return {
    label: 'ادامه ثبت سفارش',
    onPressed: () => {
      const { mounted, stack, pages } = root;
      // Without the check of the top page, a second press would lay another checkout over the
      // first.
      if (!mounted || stack.top.name === checkoutPath) return;
      const link = new StoreLink({
        kind: 'checkout',
        uri: Uri.https(buildSettings.storeHost, checkoutPath),
      });
      pages.open({
        kind: 'storeLink',
        link,
        // `openCart` looks at `mounted` only after the frame, so a root that has gone by then is
        // left alone.
        onOpenCart: () => void afterFrame(() => openCart(root, state)),
      });
    },
    isThere: () => isInCart(root, state),
  };
}
