import type { CloudCart } from '../../data/cloud-cart.ts';
import type { FavoritesSync } from '../../data/collections/favorites-sync.ts';
import type { CatalogRevalidation } from '../catalog/catalog-revalidation.ts';
import type { FavoriteProducts } from '../collections/favorite-products.ts';
import { StoreTab } from '../store-tab.ts';

interface Surroundings {
  readonly cart: Pick<CloudCart, 'sync'>;
  readonly favorites: Pick<FavoritesSync, 'sync'>;
  readonly favoriteProducts: Pick<FavoriteProducts, 'look'>;
  readonly revalidation: Pick<CatalogRevalidation, 'look'>;
  readonly notify: () => void;
}

/** The selected tab of the store, and the history for the way back. */
export class StoreTabs {
  private readonly _hub: Surroundings;
  private _current: StoreTab = StoreTab.home;
  private _history: readonly StoreTab[] = [];

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  get current(): StoreTab {
    return this._current;
  }

  select(tab: StoreTab): void {
    if (tab === StoreTab.home) this._history = [];
    else if (tab !== this._current) {
      this._history = [...this._history.filter((other) => other !== tab), this._current];
    }
    this._show(tab);
  }

  back(): void {
    if (this._current === StoreTab.home) return;
    const previous = this._history.at(-1) ?? StoreTab.home;
    this._history = this._history.slice(0, -1);
    this._show(previous);
  }

  private _show(tab: StoreTab): void {
    this._current = tab;
    if (tab === StoreTab.cart) void this._hub.cart.sync();
    if (tab === StoreTab.favorites) {
      void this._hub.favorites.sync();
      void this._hub.favoriteProducts.look();
    }
    this._hub.revalidation.look();
    this._hub.notify();
  }
}
