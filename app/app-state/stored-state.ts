import { SerialChain } from '../base/serial-chain.ts';
import type { CartLine } from '../data/cart-line.ts';
import type { ProductDetails } from '../data/product-details.ts';
import type { StoreRepository } from '../data/store-repository.ts';
import type { PlayFeedback } from '../design/haptic.ts';
import type { Product } from '../domain/product.ts';
import type { AuthController } from '../features/sign-in/auth-controller.ts';
import { Bootstrap } from './application/bootstrap.ts';
import { BrowseChoices } from './catalog/browse-choices.ts';
import { ProductMemory } from './catalog/product-memory.ts';
import { Comparison } from './collections/comparison.ts';
import { readFormerCart, readFormerFavorites } from './collections/former-collections.ts';

interface StoredStateOptions {
  readonly repository: Pick<StoreRepository, 'cachedBootstrap' | 'preferences'>;
  readonly auth: Pick<AuthController, 'privateContextAllowed'>;
  /** Hears which product pages are old. */
  readonly details: Pick<ProductDetails, 'invalidateProducts'>;
  /** The whole catalog is browsed by its photos first. */
  readonly photoExploration: boolean;
  readonly feedback: PlayFeedback;
  readonly notify: () => void;
}

/** What this phone knows by itself, read at once: enough to show the home page before anything else of the hub exists. */
export class StoredState {
  /** The hub's own settings are written one after another. */
  readonly writes = new SerialChain();
  readonly bootstrap: Bootstrap;
  readonly memory: ProductMemory;
  readonly choices: BrowseChoices;
  readonly comparison: Comparison;
  /** The cart and the favourites from before they belonged to accounts. */
  readonly formerCart: readonly CartLine[];
  readonly formerFavorites: ReadonlySet<number>;

  constructor({ repository, auth, details, photoExploration, feedback, notify }: StoredStateOptions) {
    const { preferences } = repository;
    this.bootstrap = new Bootstrap({ repository, auth });
    this.memory = new ProductMemory(details);
    this.choices = new BrowseChoices({ preferences, feedback, notify }, photoExploration);
    this.comparison = new Comparison({ preferences, writes: this.writes, memory: this.memory, notify });
    this.formerCart = readFormerCart(preferences);
    this.formerFavorites = readFormerFavorites(preferences);
    this.memory.recall(this.formerCart.map(({ product }) => product));
  }

  /** The products on the home page that the shop still has. */
  get featuredProducts(): readonly Product[] {
    const { bootstrap, memory } = this;
    return bootstrap.featured
      .filter(({ id }) => !memory.removed.has(id))
      .map((product) => memory.project(product))
      .filter((product) => product.isPublicCatalogItem);
  }
}
