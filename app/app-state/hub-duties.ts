import { type Clock, systemClock } from '../base/clock.ts';
import { hasMisread } from '../base/html-text.ts';
import type { SerialChain } from '../base/serial-chain.ts';
import { CatalogReadRetry } from '../data/catalog-read-retry.ts';
import { CloudCart } from '../data/cloud-cart.ts';
import { FavoritesSync } from '../data/collections/favorites-sync.ts';
import { RecentlyViewedSync } from '../data/collections/recently-viewed-sync.ts';
import { SecureRecentlyViewedVault } from '../data/collections/secure-recently-viewed-vault.ts';
import { PdpViewerPresence } from '../data/live/pdp-viewer-presence.ts';
import { ProductDetails } from '../data/product-details.ts';
import { shopOrigin } from '../data/shop-address.ts';
import type { StoreRepository } from '../data/store-repository.ts';
import type { PlayFeedback } from '../design/haptic.ts';
import { ContentDemandApi } from '../features/content-demand/content-demand-api.ts';
import { ContentDemandController } from '../features/content-demand/content-demand-controller.ts';
import { PreferencesContentIntentStore } from '../features/content-demand/preferences-content-intent-store.ts';
import { NetworkConfiguration } from '../features/network/network-configuration.ts';
import { AuthController } from '../features/sign-in/auth-controller.ts';
import { PlatformNativeOtpWitness } from '../features/sign-in/native-otp-witness.ts';
import { TransferManager } from '../features/transfers/transfer-manager.ts';
import type { ClientSupportController } from '../features/updates/client-support/client-support-controller.ts';
import { DirectUpdateConfiguration } from '../features/updates/direct-update-configuration.ts';
import { DistributionPolicy } from '../features/updates/distribution-policy.ts';
import type { Platform, Preferences } from '../platform/platform.ts';
import type { Bootstrap } from './application/bootstrap.ts';
import { BootstrapLoad } from './application/bootstrap-load.ts';
import { DeviceReport } from './application/device-report.ts';
import { IdentityChanges } from './application/identity-changes.ts';
import type { InteractionFeedback } from './application/interaction-feedback.ts';
import { Lifecycle } from './application/lifecycle.ts';
import type { ShopperPreferences } from './application/shopper-preferences.ts';
import { StartUp } from './application/start-up.ts';
import { StoreTabs } from './application/store-tabs.ts';
import type { BrowseChoices } from './catalog/browse-choices.ts';
import { CatalogChanges } from './catalog/catalog-changes.ts';
import { CatalogListing } from './catalog/catalog-listing.ts';
import { CatalogMarks } from './catalog/catalog-marks.ts';
import { CatalogRevalidation } from './catalog/catalog-revalidation.ts';
import { CatalogSafety } from './catalog/catalog-safety.ts';
import { ConnectionRetry } from './catalog/connection-retry.ts';
import { ListingSnapshot } from './catalog/listing-snapshot.ts';
import type { ProductMemory } from './catalog/product-memory.ts';
import { ReplicaSchedule } from './catalog/replica-schedule.ts';
import { Collections } from './collections/collections.ts';
import type { Comparison } from './collections/comparison.ts';
import { FavoriteProducts } from './collections/favorite-products.ts';
import { readFormerCart, readFormerFavorites } from './collections/former-collections.ts';
import { ShopperCart } from './collections/shopper-cart.ts';
import { ShopperFavorites } from './collections/shopper-favorites.ts';
import { AccountNews } from './events/account-news.ts';
import { EventIntake } from './events/event-intake.ts';
import { LiveConnections } from './events/live-connections.ts';
import { OrderHints } from './events/order-hints.ts';
import { PushServices } from './events/push-services.ts';
import { Recovery } from './events/recovery.ts';
import { StoryFeed } from './events/story-feed.ts';
import { PhotoPreparations } from './product-pages/photo-preparations.ts';
import { ProductLoader } from './product-pages/product-loader.ts';
import { ProductModels } from './product-pages/product-models.ts';
import { ViewedProducts } from './product-pages/viewed-products.ts';
import { WatchedPage } from './product-pages/watched-page.ts';
import { StoreTab } from './store-tab.ts';
import type { StoredState, StoredStateOptions } from './stored-state.ts';

export interface HubOptions extends StoredStateOptions {
  readonly platform: Platform;
  readonly auth?: AuthController;
}

/**
 * What stands behind `AppState`: the duties of the hub, tied together. Each takes them all and names in its own file
 * what it uses of them later. What it needs while it is being built is handed to it by name and read from `this` on
 * the spot, so that the compiler refuses one that is built before what it needs.
 */
export class HubDuties {
  readonly repository: StoreRepository;
  readonly platform: Platform;
  readonly preferences: Preferences;
  readonly clock: Clock;
  readonly auth: AuthController;
  readonly notify: () => void;
  readonly feedback: PlayFeedback = (cue) => this.interaction.play(cue);
  /** The hub's own settings are written one after another. */
  readonly writes: SerialChain;
  readonly network: NetworkConfiguration;
  readonly transfers: TransferManager;
  readonly clientSupport: ClientSupportController;
  /** What the phone knows by itself. Some of the duties below come from here, and were at work before. */
  readonly stored: StoredState;

  // `catalog/`: the product list, and how everything on screen stays up to date. `changes` notes what is old,
  // `revalidation` reads it again, the list as a whole through `snapshot`.
  readonly details: ProductDetails;
  readonly marks: CatalogMarks;
  readonly memory: ProductMemory;
  /** Has reads that failed in passing tried again a little later. */
  readonly readRetry: CatalogReadRetry;
  readonly choices: BrowseChoices;
  readonly listing: CatalogListing;
  readonly snapshot = new ListingSnapshot(this);
  readonly revalidation = new CatalogRevalidation(this);
  readonly replica = new ReplicaSchedule(this);
  readonly changes = new CatalogChanges(this);
  readonly safety = new CatalogSafety(this);
  readonly connectionRetry = new ConnectionRetry(this);

  // `product-pages/`: single products
  readonly loader = new ProductLoader(this);
  readonly models = new ProductModels(this);
  readonly photos = new PhotoPreparations(this);
  readonly watchedPage = new WatchedPage(this);
  readonly presence: PdpViewerPresence;
  readonly viewed = new ViewedProducts(this);

  // `collections/`: what follows the shopper. First what there is, each kept in line with the account, then what
  // the shopper can do with it.
  readonly cart: CloudCart;
  readonly favorites: FavoritesSync;
  readonly history: RecentlyViewedSync;
  readonly collections = new Collections(this);
  readonly favoriteProducts: FavoriteProducts;
  readonly shopperCart = new ShopperCart(this);
  readonly shopperFavorites = new ShopperFavorites(this);
  readonly comparison: Comparison;

  // `events/`: what happens in the shop and to the account
  readonly news: AccountNews;
  readonly orderHints: OrderHints;
  readonly intake: EventIntake;
  readonly live: LiveConnections;
  readonly recovery: Recovery;
  readonly stories = new StoryFeed(this);
  readonly pushes = new PushServices(this);

  // `application/`: settings, tabs, and the application's own life from its start on
  readonly bootstrap: Bootstrap;
  readonly settings: ShopperPreferences;
  readonly interaction: InteractionFeedback;
  readonly tabs = new StoreTabs(this);
  readonly report = new DeviceReport(this);
  readonly bootstrapLoad = new BootstrapLoad(this);
  readonly identity = new IdentityChanges(this);
  readonly lifecycle = new Lifecycle(this);
  readonly startUp = new StartUp(this);

  private _contentDemand: ContentDemandController | undefined;

  constructor(repository: StoreRepository, options: HubOptions, stored: StoredState, notify: () => void) {
    const { platform, clock = systemClock } = options;
    const { preferences } = repository;
    // Noted by former versions, which sent messages and addresses by themselves.
    if (preferences.has('writes.unsettled.v1')) void preferences.remove('writes.unsettled.v1');
    this.repository = repository;
    this.platform = platform;
    this.preferences = preferences;
    this.clock = clock;
    this.notify = notify;
    this.network = new NetworkConfiguration(platform);
    this.transfers = new TransferManager(platform, clock);
    this.auth = options.auth ?? createAuth(platform, repository);
    repository.searchIdentityHeaders = () => this.auth.catalogSearchIdentityHeaders();

    this.details = new ProductDetails(preferences, repository.storage, clock);
    this.details.onScreen = () => this.watchedPage.keys;
    this.marks = new CatalogMarks(this.auth, stored.memory);
    this.stored = stored;
    stored.complete({ repository, details: this.details });
    if (hasMisread) stored.bootstrap.readAgain();
    this.writes = stored.writes;
    this.settings = stored.settings;
    this.interaction = stored.interaction;
    this.clientSupport = stored.clientSupport;
    this.bootstrap = stored.bootstrap;
    this.memory = stored.memory;
    this.comparison = stored.comparison;
    this.choices = stored.choices;
    this.favoriteProducts = new FavoriteProducts(this, platform, this.memory);
    this.listing = new CatalogListing(this, repository, this.memory, this.choices);
    this.readRetry = new CatalogReadRetry(
      {
        currentContext: () => this.marks.now().context,
        allowed: () => this.foreground,
        run: (work) => this.revalidation.resume(work),
      },
      clock,
    );

    this.news = new AccountNews(this, clock);
    this.orderHints = new OrderHints(this, this.auth.shopClock);
    this.intake = new EventIntake(this, clock);
    this.live = new LiveConnections(this, {
      platform,
      preferences,
      clock,
      repository,
      auth: this.auth,
      reconnects: stored.reconnects,
    });
    this.recovery = new Recovery(this, { reconnects: stored.reconnects, reached: repository.http.reached });
    const { live, identity, bootstrapLoad, revalidation, watchedPage } = this;
    for (const data of [live, identity, bootstrapLoad, revalidation, watchedPage]) this.recovery.keep(data);
    this.live.followShopper();
    this.presence = new PdpViewerPresence({
      write: (productId, tabId, active) => repository.writeViewerPresence(productId, tabId, active),
      onTarget: (productId) => this.live.setPresenceProduct(productId),
      clock,
    });
    this.presence.addListener(notify);

    this.favorites = new FavoritesSync({
      auth: this.auth,
      preferences,
      notify,
      clock,
      enabled: () => this.bootstrap.capability('cloud_favorites'),
      formerFavorites: readFormerFavorites(preferences),
      confirmed: () => this.favoriteProducts.confirmed(),
    });
    const formerLines = readFormerCart(preferences);
    this.memory.recall(formerLines.map(({ product }) => product));
    this.cart = new CloudCart({
      auth: this.auth,
      notify,
      clock,
      secureStore: platform.secureStore,
      syncAllowed: () => this.bootstrap.capability('cloud_cart'),
      productIndex: this.memory,
      formerLines,
    });
    this.history = new RecentlyViewedSync({
      auth: this.auth,
      notify,
      clock: this.auth.shopClock,
      enabled: () => this.bootstrap.capability('recently_viewed'),
      knownProducts: this.memory,
      vault: new SecureRecentlyViewedVault(platform.secureStore),
    });
    this._followShopper();
    this.memory.onUpdate((updated) => this.cart.projectCatalogProducts(updated.values()));
    stored.inSight.addListener(() => this.revalidation.look());
    this.memory.onDoubt((productIds) => this.revalidation.confirm(productIds));
  }

  get foreground(): boolean {
    return this.lifecycle.isForeground;
  }

  get directUpdateConfiguration(): DirectUpdateConfiguration {
    const { bootstrap } = this;
    return DirectUpdateConfiguration.resolve({
      directUpdates: DistributionPolicy.current.directUpdates,
      bootstrapKnown: bootstrap.known,
      endpoint: bootstrap.endpoint('update_manifest'),
      selfUpdate: bootstrap.capability('self_update'),
    });
  }

  /** Built when a product page first asks for it. */
  get contentDemand(): ContentDemandController {
    if (!this._contentDemand) {
      const { apiRoutes, http } = this.repository;
      this._contentDemand = new ContentDemandController(
        new ContentDemandApi(apiRoutes, shopOrigin.toString(), http, this.clock),
        new PreferencesContentIntentStore(this.preferences),
        { clock: this.auth.shopClock, channels: this.platform.channels },
      );
      this._contentDemand.addListener(this.notify);
    }
    return this._contentDemand;
  }

  get isCartInSight(): boolean {
    return this.tabs.current === StoreTab.cart;
  }

  get areFavoritesInSight(): boolean {
    return this.tabs.current === StoreTab.favorites;
  }

  get isCartKeptByShop(): boolean {
    return this.bootstrap.capability('cloud_cart') && !this.auth.isMiniApp;
  }

  /** The products whose price or stock the shopper can see. The shop tells those of its own carts with the cart. */
  get idsInSight(): ReadonlySet<number> {
    const { inSight } = this.stored;
    const sumsUp = this.isCartInSight && !this.isCartKeptByShop;
    return sumsUp ? new Set([...inSight.ids, ...this.cart.lines.keys()]) : inSight.ids;
  }

  /** What counts as shown without a look at the screen: the open cart, and the offers on the phone's own home screen. */
  get idsBesideSight(): ReadonlySet<number> {
    const lines = this.isCartInSight ? this.cart.lines.keys() : [];
    return new Set([...lines, ...this.bootstrap.featured.map(({ id }) => id)]);
  }

  /** Who hears of another shopper, in this order. One that fails keeps nothing from the rest. */
  private _followShopper(): void {
    const { auth, identity, favorites, favoriteProducts, cart, history } = this;
    // What belongs to the shopper before is gone when the collections turn to the new one.
    auth.addListener(() => identity.sessionChanged());
    auth.addListener(() => favorites.accountChanged());
    auth.addListener(() => favoriteProducts.accountChanged()); // asks which favourites there are
    auth.addListener(() => cart.accountChanged());
    auth.addListener(() => history.accountChanged());
  }
}

function createAuth(platform: Platform, repository: StoreRepository): AuthController {
  return new AuthController(shopOrigin.toString(), repository.http, {
    platform,
    apiRoutes: repository.apiRoutes,
    otpWitness: new PlatformNativeOtpWitness(platform.channels),
  });
}
