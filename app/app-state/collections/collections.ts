import type { CloudCart } from '../../data/cloud-cart.ts';
import type { FavoritesSync } from '../../data/collections/favorites-sync.ts';
import type { RecentlyViewedSync } from '../../data/collections/recently-viewed-sync.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'sessionIdentity'>;
  readonly cart: CloudCart;
  readonly favorites: FavoritesSync;
  readonly history: RecentlyViewedSync;
}

/** Marks a failure that ends by itself. */
export const waitsForShop = 'waits_for_shop';

/** Synchronisation of all that follows the shopper from device to device: cart, favourites and viewed products. */
export class Collections {
  private readonly _hub: Surroundings;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Any of them may have changed elsewhere. Without the cart for whoever has the whole catalog looked at as well. */
  invalidate({ cart: withCart = true } = {}): void {
    const { cart, favorites, history } = this._hub;
    if (withCart) cart.invalidate();
    favorites.invalidate();
    void history.sync();
  }

  /** In the background nothing new is begun. */
  set foreground(foreground: boolean) {
    this._hub.favorites.foreground = foreground;
    this._hub.history.foreground = foreground;
    if (!foreground) this._hub.cart.flush();
  }

  /** Everything must be at the shop before accounts are merged; fails with what the shopper has to do first. */
  async prepareMerge(): Promise<void> {
    const { auth, cart, favorites, history } = this._hub;
    const { sessionIdentity } = auth;
    if (sessionIdentity === undefined) throw new AuthFailure(401, 'دوباره وارد حساب شوید.');
    const hasFavorites = await favorites.flushForMerge();
    const hasHistory = await history.flushForMerge();
    await cart.sync();
    if (auth.sessionIdentity !== sessionIdentity) throw new AuthFailure(409, 'نشست حساب تغییر کرده است.');
    const hasCart = cart.initialized && cart.stored && !cart.pending && cart.conflicts.length === 0;
    if (hasFavorites && hasHistory && hasCart) return;
    throw new AuthFailure(
      409,
      'ابتدا تغییرات سبد خرید، علاقه‌مندی‌ها و بازدیدها را با فروشگاه هماهنگ کنید، سپس دوباره ادغام را بررسی کنید.',
      // Where the cart is not in dispute, they only wait for the shop.
      cart.conflicts.length > 0 ? {} : { code: waitsForShop },
    );
  }
}
