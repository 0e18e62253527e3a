import { inGroups } from '../../base/in-groups.ts';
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
  readonly history: Pick<RecentlyViewedSync, 'viewed' | 'products' | 'unknown' | 'summarize'>;
  readonly notify: () => void;
}

/** About as many fit beside each other on a phone, and a few beyond its edge. */
const atOnce = 4;

/** The products that the shopper has looked at. */
export class ViewedProducts {
  private readonly _hub: Surroundings;
  private readonly _loads = new SingleFlight<void>();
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

  /** More have been looked at, on another phone: `loadMore` has them come. */
  get hasMore(): boolean {
    return this._missing.length > 0;
  }

  /** The shopper sees the end of those that are known: what the offline catalog has of the others, or a few more. */
  loadMore(): Promise<void> {
    return this._loads.run(() => this._loadMore());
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

  private async _loadMore(): Promise<void> {
    const { repository, memory, history, notify } = this._hub;
    memory.recall(await repository.storedProducts(this._missing));
    for (let next = this._missing; next.length > 0 && !next.some((id) => memory.get(id)); ) {
      next = this._missing.slice(0, atOnce);
      await inGroups(next, (id) => this._load(id));
    }
    history.summarize();
    notify();
  }

  private async _load(id: number): Promise<void> {
    const { loader, recovery } = this._hub;
    try {
      await recovery.insist(
        () => loader.load(id),
        () => this._missing.includes(id),
      );
    } catch {
      // It is left out of the list.
    }
    if (this._missing.includes(id)) this._refused.add(id);
  }
}
