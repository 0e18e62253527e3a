import { type JsonObject, objectList, parseJson } from '../../base/json.ts';
import { nextTask } from '../../base/next-task.ts';
import type { SerialChain } from '../../base/serial-chain.ts';
import { SingleFlight } from '../../base/single-flight.ts';
import type { CloudCart } from '../../data/cloud-cart.ts';
import type { FavoritesSync } from '../../data/collections/favorites-sync.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import { Product } from '../../domain/product.ts';
import type { Preferences } from '../../platform/platform.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';
import type { ProductLoader } from '../product-pages/product-loader.ts';
import { removeFormerCart } from './former-collections.ts';

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'storedProducts'>;
  /** The hub's own settings are written one after another. */
  readonly writes: SerialChain;
  readonly favorites: Pick<FavoritesSync, 'awaited' | 'favoriteIds'>;
  readonly cart: Pick<CloudCart, 'initialized' | 'stored'>;
  readonly loader: Pick<ProductLoader, 'load'>;
  readonly notify: () => void;
}

const key = 'savedProducts';
const loadedAtOnce = 4;
/** So many are there before the shopper moves the list of her favourites; about as many come each time it nears its end. */
const firstOnes = 12;

/** Copies of the favourites, so that they can be shown without the network. */
export class SavedProducts {
  private readonly _hub: Surroundings;
  private readonly _preferences: Preferences;
  private readonly _memory: ProductMemory;
  private readonly _copies = new Map<number, Product>();
  private _hasNews = false;
  private readonly _loads = new SingleFlight<void>();
  /** The account's favourites are known, their products are being read. */
  private _isReading = false;
  /** Nothing came of the last try to know more favourites; the account's next word begins anew. */
  private _isExhausted = false;

  constructor(hub: Surroundings, preferences: Preferences, memory: ProductMemory) {
    this._hub = hub;
    this._preferences = preferences;
    this._memory = memory;
    for (const json of objectList(parseJson(preferences.getString(key) ?? ''))) {
      const product = new Product(json);
      this._copies.set(product.id, product);
    }
    memory.recall(this._copies.values());
    memory.onUpdate((updated) => {
      for (const [id, product] of updated) if (this._copies.has(id)) this._copy(id, product);
    });
  }

  /** The favourites that are known and can be shown, in the order in which they were saved. */
  get favorites(): readonly Product[] {
    return [...this._hub.favorites.favoriteIds]
      .map((id) => this._memory.get(id))
      .filter((product) => product !== undefined)
      .filter((product) => product.isPublicCatalogItem);
  }

  /** The account's favourites are on their way: that none is there yet says nothing. */
  get arriving(): boolean {
    return this._hub.favorites.awaited || this._isReading;
  }

  remove(id: number): void {
    if (this._copies.delete(id)) this._hasNews = true;
  }

  /** The account has confirmed its favourites: these are kept, and nothing else. */
  async keepOnly(favoriteIds: ReadonlySet<number>): Promise<void> {
    for (const id of this._copies.keys()) if (!favoriteIds.has(id)) this.remove(id);
    this._isExhausted = false;
    const missing = this._missing([...favoriteIds].slice(0, firstOnes));
    if (missing.length > 0) {
      this._isReading = true;
      await this._load(missing);
      this._isReading = false;
      this._hub.notify();
    }
    await this.persist();
  }

  /** The shopper nears the end of those that are known: what the offline catalog has of the others, or a few more. */
  loadMore(): Promise<void> {
    return this._loads.run(() => this._loadMore());
  }

  /** Stores the copies when something in them is new. Ends when everything that was asked for until now is stored. */
  persist(): Promise<void> {
    for (const product of this.favorites) this._copy(product.id, product);
    return this._hub.writes.run(async () => {
      const { cart } = this._hub;
      // Its lines now have a safe place in the cart itself.
      if (cart.initialized && cart.stored) await removeFormerCart(this._preferences);
      if (!this._hasNews) return;
      await nextTask(); // the touch that led here is answered on the screen first
      this._hasNews = false;
      const copies: JsonObject[] = [...this._copies.values()].map(({ json }) => json);
      if (!(await this._preferences.setString(key, JSON.stringify(copies)))) this._hasNews = true;
    });
  }

  private async _loadMore(): Promise<void> {
    const { favorites, repository, notify } = this._hub;
    const missing = this._missing([...favorites.favoriteIds]);
    if (missing.length === 0 || this._isExhausted) return;
    this._memory.recall(await repository.storedProducts(missing));
    notify();
    await this._load(this._missing(missing).slice(0, firstOnes));
    this._isExhausted = this._missing(missing).length === missing.length;
    await this.persist();
  }

  private _missing(ids: readonly number[]): readonly number[] {
    return ids.filter((id) => !this._memory.get(id) && !this._memory.removed.has(id));
  }

  /** A favourite that can't be loaded is missing until the next time. */
  private async _load(missing: readonly number[]): Promise<void> {
    const { loader } = this._hub;
    for (let from = 0; from < missing.length; from += loadedAtOnce) {
      await Promise.allSettled(missing.slice(from, from + loadedAtOnce).map((id) => loader.load(id)));
    }
  }

  private _copy(id: number, product: Product): void {
    if (this._copies.get(id) === product) return;
    this._copies.set(id, product);
    this._hasNews = true;
  }
}
