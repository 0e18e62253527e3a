import type { AppState } from '../../../app-state/app-state.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { Product } from '../../../domain/product.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { onceSettled } from './once-settled.ts';
import type { ProductContext } from './product-context.ts';

/** Puts one more of each product in the cart. Says that they are there only when all of them are, at the shop too. */
export async function addProductsToCart(
  { root }: ProductContext,
  state: AppState,
  products: Iterable<Product>,
): Promise<void> {
  if (!state.canAddToCart) return;
  const quantityOf = (id: number) => state.cartLines.get(id)?.quantity ?? 0;
  const wishes = [...products].map((product) => ({ product, quantity: quantityOf(product.id) + 1 }));
  const taken = state.setQuantities(wishes);
  const targets = new Map(
    wishes.filter(({ product }) => taken.has(product.id)).map((wish) => [wish.product.id, wish.quantity]),
  );
  const refused = wishes.map(({ product }) => product).filter(({ id }) => !taken.has(id));
  // The touch is answered where it was made; the message comes with the next frame.
  await new Promise<void>((resolve) => afterFrame(resolve));
  // The first tile does not wait for the words about what comes of it.
  const words = import('./cart-outcome.ts');
  const isList = targets.size + refused.length > 1;
  if (targets.size === 0) {
    const unchanged = 'تعداد کالا تغییر نکرد. موجودی و وضعیت حساب را بررسی کنید.';
    ZvToast.show(root, isList ? (await words).whyNot(refused) : unchanged, {
      kind: 'warning',
      key: 'cart-add-unavailable',
    });
    return;
  }

  const toast = ZvToast.show(root, 'در حال به‌روزرسانی سبد خرید…', { kind: 'loading', key: 'cart-add' });
  await state.auth.restoreIfNeeded();
  const session = state.auth.sessionIdentity;
  await state.syncCart().catch(() => undefined); // the cart itself says what is left to do
  const { cartOutcome } = await words;
  const tell = () => {
    if (!root.mounted || state.auth.sessionIdentity !== session) {
      toast?.dismiss();
      return;
    }
    const { text, kind, action } = cartOutcome(root, state, targets, refused);
    toast?.update(text, kind, { action });
  };
  tell();
  const isWaiting = () => state.cartSyncPending || state.cartSyncMessage !== undefined;
  onceSettled(state, toast, () => isWaiting() && state.cartConflicts.length === 0, tell);
}
