import { inGroups } from '../../base/in-groups.ts';
import { objectList, parseJson } from '../../base/json.ts';
import { nextTask } from '../../base/next-task.ts';
import type { SerialChain } from '../../base/serial-chain.ts';
import { SingleFlight } from '../../base/single-flight.ts';
import type { FavoritesSync } from '../../data/collections/favorites-sync.ts';
import { ProductCopies } from '../../data/collections/product-copies.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import { Product } from '../../domain/product.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { Platform } from '../../platform/platform.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';
import type { ProductLoader } from '../product-pages/product-loader.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'accountId' | 'hasAccount'>;
  readonly repository: Pick<StoreRepository, 'storedProducts'>;
  /** The hub's own settings are written one after another. */
  readonly writes: SerialChain;
  readonly favorites: Pick<FavoritesSync, 'awaited' | 'favoriteIds'>;
  readonly loader: Pick<ProductLoader, 'load'>;
  readonly areFavoritesInSight: boolean;
  readonly notify: () => void;
}

/** Where phones kept whole copies of all favourites in one text. */
const formerKey = 'savedProducts';
/** So many are there before the shopper moves the list of her favourites; about as many come each time it nears its end. */
const firstOnes = 12;

/** Offline copies of the account's favourites. Those that are missing are read a few at a time, as they are seen. */
export class FavoriteProducts {
  private readonly _hub: Surroundings;
  private readonly _platform: Pick<Platform, 'preferences' | 'secureStore'>;
  private readonly _memory: ProductMemory;
  private _owner: number | undefined;
  /** Those of the owner, once they have been read. */
  private _copies: Promise<ProductCopies | undefined> = Promise.resolve(undefined);
  private readonly _loads = new SingleFlight<boolean>();
  /** The account's favourites are known, their products are being read, from the phone or from the shop. */
  private _readings = 0;
  /** Nothing came of the last try to know more favourites; the account's next word begins anew. */
  private _isExhausted = false;

  constructor(
    hub: Surroundings,
    platform: Pick<Platform, 'preferences' | 'secureStore'>,
    memory: ProductMemory,
  ) {
    this._hub = hub;
    this._platform = platform;
    this._memory = memory;
  }

  /** The favourites that are known and can be shown, in the order in which they were saved. */
  get favorites(): readonly Product[] {
    return this._known.filter((product) => product.isPublicCatalogItem);
  }

  /** The account's favourites are on their way: that none is there yet says nothing. */
  get arriving(): boolean {
    return this._hub.favorites.awaited || this._readings > 0;
  }

  /** Turns to the favourites of whoever is signed in now, and takes up what the phone has of them. */
  accountChanged(): void {
    const { auth } = this._hub;
    const owner = auth.hasAccount ? auth.accountId : undefined;
    if (owner === this._owner) return;
    this._owner = owner;
    this._copies = owner === undefined ? Promise.resolve(undefined) : this._during(this._recall(owner));
  }

  /** The account has confirmed its favourites: those that are known are kept, and nothing else. */
  async confirmed(): Promise<void> {
    this._isExhausted = false;
    await this.look();
    await this.persist();
  }

  /** Has the first ones read if the shopper is looking at her favourites, and they are not known. */
  async look(): Promise<void> {
    const { areFavoritesInSight, favorites } = this._hub;
    const areMissing = () => this._missing([...favorites.favoriteIds].slice(0, firstOnes)).length > 0;
    if (!areFavoritesInSight || !areMissing()) return;
    await this._during(this._copies.then(() => (areMissing() ? this.loadMore() : undefined)));
  }

  /** The shopper nears the end of those that are known: what the offline catalog has of the others, or a few more. */
  async loadMore(): Promise<void> {
    // Whoever nears the next end while these are being stored is not kept waiting for that.
    if (await this._loads.run(() => this._loadMore())) await this.persist();
  }

  /** Stores the copies in which something is new. Ends when everything that was asked for until now is stored. */
  persist(): Promise<void> {
    this.accountChanged();
    return this._hub.writes.run(async () => {
      const { preferences } = this._platform;
      const owner = this._owner;
      const copies = await this._copies;
      await nextTask(); // the touch that led here is answered on the screen first
      if (!copies || owner !== this._owner) return;
      const { awaited } = this._hub.favorites;
      const hasAll = await copies.keep(new Map(this._known.map(({ id, json }) => [id, json])));
      if (hasAll && !awaited && preferences.has(formerKey)) await preferences.remove(formerKey);
    });
  }

  private get _known(): readonly Product[] {
    const products = [...this._hub.favorites.favoriteIds].map((id) => this._memory.get(id));
    return products.filter((product) => product !== undefined);
  }

  /** Gives nothing when the phone can't read them now: then this run leaves them as they are. */
  private async _recall(owner: number): Promise<ProductCopies | undefined> {
    const { preferences, secureStore } = this._platform;
    const copies = new ProductCopies(secureStore, `zelvora.favorite-products:${owner}`);
    try {
      const kept = await copies.read(this._hub.favorites.favoriteIds);
      const former = objectList(parseJson((await preferences.loadString(formerKey)) ?? ''));
      this._memory.recall([...former, ...kept.values()].map(Product.fromJson));
      return copies;
    } catch {
      return undefined;
    }
  }

  private async _during<T>(reading: Promise<T>): Promise<T> {
    this._readings++;
    const result = await reading;
    this._readings--;
    this._hub.notify();
    return result;
  }

  /** Gives whether it has tried. */
  private async _loadMore(): Promise<boolean> {
    const { favorites, repository, notify } = this._hub;
    const missing = this._missing([...favorites.favoriteIds]);
    if (missing.length === 0 || this._isExhausted) return false;
    this._memory.recall(await repository.storedProducts(missing));
    notify();
    await this._load(this._missing(missing).slice(0, firstOnes));
    this._isExhausted = this._missing(missing).length === missing.length;
    return true;
  }

  private _missing(ids: readonly number[]): readonly number[] {
    return ids.filter((id) => !this._memory.get(id) && !this._memory.removed.has(id));
  }

  /** A favourite that can't be loaded is missing until the next time. */
  private async _load(missing: readonly number[]): Promise<void> {
    const { loader } = this._hub;
    await inGroups(missing, (id) => loader.load(id).catch(() => undefined));
  }
}
