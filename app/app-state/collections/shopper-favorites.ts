import type { AuthController } from '../../auth/auth-controller.ts';
import type { FavoritesSync } from '../../data/collections/favorites-sync.ts';
import type { PlayFeedback } from '../../design/haptic.ts';
import type { Product } from '../../domain/product.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';
import type { SavedProducts } from './saved-products.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'hasAccount' | 'accountId' | 'mergeNeedsRecovery'>;
  readonly bootstrap: Pick<Bootstrap, 'capability'>;
  readonly memory: ProductMemory;
  /** The account's favourites as everybody sees them; the engine keeps them up to date. */
  readonly favoriteIds: Set<number>;
  readonly favorites: Pick<FavoritesSync, 'accountChanged' | 'changed'>;
  readonly saved: Pick<SavedProducts, 'persist'>;
  readonly feedback: PlayFeedback;
  readonly notify: () => void;
}

const loadedAtOnce = 4;

/** Favourites belong to an account: who may change them, and that all of them can be shown. */
export class ShopperFavorites {
  private readonly _hub: Surroundings;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** False when the shopper can't have favourites now. */
  set(product: Product, favorite: boolean): boolean {
    const { memory, favoriteIds, favorites, saved, feedback, notify } = this._hub;
    if (!this._isOpen || memory.removed.has(product.id)) return false;
    favorites.accountChanged(); // the change must reach the account that is signed in now
    const newest = memory.project(product);
    memory.remember([newest]);
    if (favorite) favoriteIds.add(newest.id);
    else favoriteIds.delete(newest.id);
    favorites.changed(newest.id, favorite);
    void saved.persist();
    feedback(favorite ? 'favorite' : 'remove');
    notify();
    return true;
  }

  remove(ids: Iterable<number>): void {
    if (!this._isOpen) return;
    const { favoriteIds, favorites, saved, notify } = this._hub;
    for (const id of ids) {
      favoriteIds.delete(id);
      favorites.changed(id, false);
    }
    void saved.persist();
    notify();
  }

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

/** Sees to it that every favourite can be shown. One that can't be loaded is missing until the next time. */
export async function loadMissingProducts(
  ids: Iterable<number>,
  known: ReadonlyMap<number, Product>,
  load: (id: number) => Promise<Product>,
): Promise<void> {
  const missing = [...ids].filter((id) => !known.has(id));
  for (let from = 0; from < missing.length; from += loadedAtOnce) {
    await Promise.allSettled(missing.slice(from, from + loadedAtOnce).map(load));
  }
}
