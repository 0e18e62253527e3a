import type { RecentlyViewedSync } from '../../data/collections/recently-viewed-sync.ts';
import type { Product } from '../../domain/product.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { ProductMemory } from '../catalog/product-memory.ts';

interface Surroundings {
  readonly auth: Pick<AuthController, 'restoring' | 'restoreIfNeeded' | 'shopClock'>;
  readonly foreground: boolean;
  readonly memory: ProductMemory;
  readonly history: Pick<RecentlyViewedSync, 'viewed' | 'products'>;
}

/** The products that the shopper has looked at. */
export class ViewedProducts {
  private readonly _hub: Surroundings;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** The newest first, without those that the shop no longer has. */
  get products(): readonly Product[] {
    const { history, memory } = this._hub;
    return history.products.filter(({ id }) => !memory.removed.has(id));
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
}
