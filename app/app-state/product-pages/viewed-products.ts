import { SingleFlight } from '../../base/single-flight.ts';
import type { RecentlyViewedSync } from '../../data/collections/recently-viewed-sync.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { Product } from '../../domain/product.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';
import type { Recovery } from '../events/recovery.ts';
import type { ProductLoader } from './product-loader.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'restoring' | 'restoreIfNeeded' | 'shopClock'>;
  readonly repository: Pick<StoreRepository, 'storedProducts'>;
  readonly foreground: boolean;
  readonly memory: ProductMemory;
  readonly loader: Pick<ProductLoader, 'load'>;
  readonly recovery: Pick<Recovery, 'insist'>;
  readonly history: Pick<RecentlyViewedSync, 'viewed' | 'products' | 'ids' | 'unknown' | 'summarize'>;
  readonly notify: () => void;
}

/** History of viewed products. */
export class ViewedProducts {
  private readonly _hub: Surroundings;
  private readonly _recalls = new SingleFlight<void>();
  /** The shop does not give them. */
  private readonly _refused = new Set<number>();

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** The newest first, without those that the shop no longer has, nor those of which nothing is known yet. */
  get products(): readonly Product[] {
    const { history, memory } = this._hub;
    return history.products.filter(({ id }) => !memory.removed.has(id));
  }

  /** The same by their numbers, also those of which nothing is known yet: `load` has them come. */
  get ids(): readonly number[] {
    const ids = new Set([...this.products.map(({ id }) => id), ...this._missing]);
    return this._hub.history.ids.filter((id) => ids.has(id));
  }

  /** The shopper sees the place of a product that was looked at on another phone. Never fails. */
  async load(id: number): Promise<void> {
    const { memory, history, notify } = this._hub;
    await this._recalls.run(() => this._recall());
    if (!memory.get(id)) await this._fetch(id);
    history.summarize();
    notify();
  }

  /** The shopper looks at a product. Until it is known who that is, the view waits with its own time. */
  record(product: Product): void {
    const { auth, foreground, history } = this._hub;
    if (!foreground) return;
    if (!auth.restoring) {
      history.viewed(product);
      return;
    }
    const at = auth.shopClock.now();
    void auth.restoreIfNeeded().then(() => history.viewed(product, { at }));
  }

  private get _missing(): readonly number[] {
    const { history, memory } = this._hub;
    return history.unknown.filter((id) => !memory.removed.has(id) && !this._refused.has(id));
  }

  /** The offline catalog may have all of them. */
  private async _recall(): Promise<void> {
    const { repository, memory } = this._hub;
    memory.recall(await repository.storedProducts(this._missing));
  }

  private async _fetch(id: number): Promise<void> {
    const { loader, recovery } = this._hub;
    const isMissing = () => this._missing.includes(id);
    try {
      await recovery.insist(() => loader.load(id), isMissing);
    } catch {
      // It is left out of the list.
    }
    if (isMissing()) this._refused.add(id);
  }
}
