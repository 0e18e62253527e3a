import { ValueNotifier } from '../base/change-notifier.ts';
import { type Clock, systemClock } from '../base/clock.ts';
import { deferred } from '../base/deferred.ts';
import { SerialChain } from '../base/serial-chain.ts';
import { PhotoCaptureRequest } from '../data/photo-capture-request.ts';
import type { ProductDetails } from '../data/product-details.ts';
import { shopOrigin } from '../data/shop-address.ts';
import type { StoreRepository } from '../data/store-repository.ts';
import { CatalogQuery } from '../domain/catalog-query.ts';
import type { Product } from '../domain/product.ts';
import type { AuthController } from '../features/sign-in/auth-controller.ts';
import { ClientSupportController } from '../features/updates/client-support/client-support-controller.ts';
import { DistributionPolicy } from '../features/updates/distribution-policy.ts';
import type { Platform, Preferences } from '../platform/platform.ts';
import { Bootstrap } from './application/bootstrap.ts';
import { InteractionFeedback } from './application/interaction-feedback.ts';
import { ShopperPreferences } from './application/shopper-preferences.ts';
import { BrowseChoices } from './catalog/browse-choices.ts';
import { type ListingState, openedListing } from './catalog/listing-state.ts';
import { ProductMemory } from './catalog/product-memory.ts';
import { ProductsInSight } from './catalog/products-in-sight.ts';
import { Comparison } from './collections/comparison.ts';

export interface StoredStateOptions {
  readonly platform: Pick<Platform, 'preferences' | 'channels' | 'device'>;
  /** The whole catalog is browsed by its photos first. */
  readonly photoExploration?: boolean;
  /** In the place of the hub's own. */
  readonly auth?: Pick<AuthController, 'privateContextAllowed'>;
  readonly clock?: Clock;
}

/** What the rest of the hub brings for this part of it. */
interface Completion {
  /** Hears which product pages are old. */
  readonly details: Pick<ProductDetails, 'invalidateProducts'>;
  readonly repository: Pick<StoreRepository, 'clientSupport' | 'http'>;
}

/**
 * Offline part of the hub: what the phone has stored, read at once, is enough to show the home page before the rest
 * exists. The whole hub goes on with these same objects, so that nothing on the screen has to change.
 */
export class StoredState {
  /** The hub's own settings are written one after another. */
  readonly writes = new SerialChain();
  readonly privateContextAllowed: boolean;
  readonly settings: ShopperPreferences;
  readonly interaction: InteractionFeedback;
  readonly clientSupport: ClientSupportController;
  readonly bootstrap: Bootstrap;
  readonly memory: ProductMemory;
  readonly inSight = new ProductsInSight();
  readonly choices: BrowseChoices;
  readonly comparison: Comparison;
  /** The product list until there is one. */
  readonly openingList: ListingState;
  /** Rises when the live connection is there after an outage. */
  readonly reconnects = new ValueNotifier(0);
  private readonly _preferences: Preferences;
  private readonly _completion = deferred<Completion>();
  private _details: Completion['details'] | undefined;
  private _photoRequests: PhotoCaptureRequest | undefined;

  constructor(options: StoredStateOptions, notify: () => void) {
    const { platform, photoExploration = false, auth, clock = systemClock } = options;
    const { preferences, channels } = platform;
    this._preferences = preferences;
    this.privateContextAllowed = auth?.privateContextAllowed ?? true;
    this.settings = new ShopperPreferences({ preferences, notify });
    this.interaction = new InteractionFeedback({ platform, settings: this.settings });
    this.clientSupport = new ClientSupportController({
      enabled: DistributionPolicy.current.verified,
      preferences,
      channels,
      request: async (distribution, versionCode) =>
        (await this._completion.promise).repository.clientSupport(distribution, versionCode),
      clock,
    });
    this.bootstrap = new Bootstrap(preferences, this);
    this.memory = new ProductMemory({ invalidateProducts: (ids) => this._details?.invalidateProducts(ids) });
    const feedback = () => this.interaction.play();
    this.choices = new BrowseChoices({ preferences, feedback, notify }, photoExploration);
    this.comparison = new Comparison({ preferences, writes: this.writes, memory: this.memory, notify });
    this.openingList = { ...openedListing(this.choices.applyTo(CatalogQuery.all), []), loading: true };
  }

  /** The products on the home page that the shop still has. */
  get featuredProducts(): readonly Product[] {
    const { bootstrap, memory } = this;
    return bootstrap.featured
      .filter(({ id }) => !memory.removed.has(id))
      .map((product) => memory.project(product))
      .filter((product) => product.isPublicCatalogItem);
  }

  /** What was asked for is known; asking for more waits for the rest of the hub. */
  get photoRequests(): PhotoCaptureRequest {
    this._photoRequests ??= new PhotoCaptureRequest(
      { send: async (...request) => (await this._completion.promise).repository.http.send(...request) },
      this._preferences,
      shopOrigin,
    );
    return this._photoRequests;
  }

  /** The rest of the hub is being built. */
  complete(rest: Completion): void {
    this._details = rest.details;
    this._completion.resolve(rest);
  }
}
