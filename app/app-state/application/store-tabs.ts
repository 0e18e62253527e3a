import type { CloudCart } from '../../data/cloud-cart.ts';
import type { FavoritesSync } from '../../data/collections/favorites-sync.ts';

/** The store's tabs by their places: home, explore, favourites, cart, account. */
export type StoreTab = 0 | 1 | 2 | 3 | 4;

interface Surroundings {
  readonly cart: Pick<CloudCart, 'sync'>;
  readonly favorites: Pick<FavoritesSync, 'sync'>;
  readonly notify: () => void;
}

/** Which tab is shown, and the way back through those before it. */
export class StoreTabs {
  private readonly _hub: Surroundings;
  private _current: StoreTab = 0;
  private _history: readonly StoreTab[] = [];

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  get current(): StoreTab {
    return this._current;
  }

  select(tab: StoreTab): void {
    if (tab === 0) this._history = [];
    else if (tab !== this._current) {
      this._history = [...this._history.filter((other) => other !== tab), this._current];
    }
    this._show(tab);
  }

  back(): void {
    if (this._current === 0) return;
    const previous = this._history.at(-1) ?? 0;
    this._history = this._history.slice(0, -1);
    this._show(previous);
  }

  private _show(tab: StoreTab): void {
    this._current = tab;
    if (tab === 3) void this._hub.cart.sync();
    if (tab === 2) void this._hub.favorites.sync();
    this._hub.notify();
  }
}
