/*
 * Changes the favourites of the signed-in shopper and takes each change through the same steps:
 * the synchronisation hears of it, the products are persisted without waiting for that, and the
 * hub's listeners are notified. Both ways in first ask whether the account, the shop's capability
 * and the state of a merge allow it, and change nothing otherwise. No favourites are kept here,
 * only the surroundings that hold them.
 */
import type { FavoritesSync } from '../../data/collections/favorites-sync.ts';
import type { PlayFeedback } from '../../design/haptic.ts';
import type { Product } from '../../domain/product.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';
import type { FavoriteProducts } from './favorite-products.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'hasAccount' | 'accountId' | 'mergeNeedsRecovery'>;
  readonly bootstrap: Pick<Bootstrap, 'capability'>;
  readonly memory: ProductMemory;
  readonly favorites: Pick<FavoritesSync, 'accountChanged' | 'changed'>;
  readonly favoriteProducts: Pick<FavoriteProducts, 'persist'>;
  readonly feedback: PlayFeedback;
  readonly notify: () => void;
}

/** The rules of the favourites: who may change them, and which products. `FavoritesSync` synchronises them. */
export class ShopperFavorites {
  private readonly _hub: Surroundings;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** False when the shopper can't have favourites now. */
  set(product: Product, favorite: boolean): boolean {
    const { memory, favorites, favoriteProducts, feedback, notify } = this._hub;
    if (!this._isOpen || memory.removed.has(product.id)) return false;
    favorites.accountChanged(); // the change must reach the account that is signed in now
    // The id that is synchronised comes from the projected product, which the memory gets first.
    const newest = memory.project(product);
    memory.recall([newest]);
    favorites.changed(newest.id, favorite);
    void favoriteProducts.persist();
    feedback(favorite ? 'favorite' : 'remove');
    notify();
    return true;
  }

  /**
   * Also takes ids that `set` refuses because `memory.removed` has them. Persisting and notifying
   * happen once after the loop, however many ids there are, even none.
   */
  remove(ids: Iterable<number>): void {
    if (!this._isOpen) return;
    const { favorites, favoriteProducts, notify } = this._hub;
    for (const id of ids) favorites.changed(id, false);
    void favoriteProducts.persist();
    notify();
  }

  /**
   * An account id of 0 counts as no account, even where `hasAccount` is true.
   */
  private get _isOpen(): boolean {
    const { auth, bootstrap } = this._hub;
    return (
      auth.hasAccount &&
      auth.accountId >= 1 &&
      bootstrap.capability('cloud_favorites') &&
      !auth.mergeNeedsRecovery
    );
  }
}
