import type { AppState } from '../../../app-state/app-state.ts';
import type { PageContext } from '../../../app-state/page-context.ts';
import type { CartWish } from '../../../data/cart-line.ts';
import { ZvToast } from '../../../design/toasts/toast.ts';
import type { Product } from '../../../domain/product.ts';
import { afterFrame } from '../../../toolkit/frames.ts';

/** Puts one more of each product in the cart, two of one that is given twice, and says how that went. */
export async function addProductsToCart(
  { root }: PageContext,
  hub: AppState,
  products: Iterable<Product>,
): Promise<void> {
  if (!hub.canAddToCart) return;
  const wishes = new Map<number, CartWish>();
  for (const product of products) {
    const { id } = product;
    const { quantity = 0 } = wishes.get(id) ?? hub.cartLines.get(id) ?? {};
    wishes.set(id, { product, quantity: quantity + 1 });
  }
  const isChanged = hub.setQuantities(wishes.values()).size > 0;
  // The touch is answered where it was made; the message comes with the next frame.
  await new Promise<void>((resolve) => afterFrame(resolve));
  if (!isChanged) {
    ZvToast.show(root, 'تعداد کالا تغییر نکرد. موجودی و وضعیت حساب را بررسی کنید.', {
      kind: 'warning',
      key: 'cart-add-unavailable',
    });
    return;
  }

  const toast = ZvToast.show(root, 'در حال به‌روزرسانی سبد خرید…', { kind: 'loading', key: 'cart-add' });
  // The first tile does not wait for the words about what comes of it.
  const words = import('./tell-cart-outcome.ts');
  await hub.auth.restoreIfNeeded();
  const session = hub.auth.sessionIdentity;
  await hub.syncCart().catch(() => undefined); // the cart itself says what is left to do
  const { tellCartOutcome } = await words;
  if (!root.mounted || hub.auth.sessionIdentity !== session) {
    toast?.dismiss();
    return;
  }
  tellCartOutcome(toast, root, hub, [...wishes.values()]);
}
