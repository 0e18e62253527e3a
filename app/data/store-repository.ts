import type { Listenable } from '../base/change-notifier.ts';
import { type Clock, systemClock } from '../base/clock.ts';
import { Generation } from '../base/generation.ts';
import type { JsonObject } from '../base/json.ts';
import { RightOfWay } from '../base/right-of-way.ts';
import type { CatalogPage } from '../domain/catalog-page.ts';
import { CatalogQuery } from '../domain/catalog-query.ts';
import type { Category } from '../domain/category.ts';
import type { PortableCatalog } from '../domain/portable-catalog.ts';
import type { Product } from '../domain/product.ts';
import type { PhotoActivities } from '../domain/product-photo-activities.ts';
import type { StoreLink } from '../domain/store-link.ts';
import type { StoreRates } from '../domain/store-rates.ts';
import type { Platform, Preferences } from '../platform/platform.ts';
import { BoundedHttp, type Headers } from './bounded-http.ts';
import { type CatalogStorage, createCatalogStorage } from './catalog-storage.ts';
import { PhotoCaptureRequest } from './photo-capture-request.ts';
import { CatalogQueryTransport } from './query-transport/catalog-query-transport.ts';
import { BootstrapReader, type ClientSupportResponse } from './readers/bootstrap-reader.ts';
import { LinkResolver } from './readers/link-resolver.ts';
import { ListingCopies } from './readers/listing-copies.ts';
import { type ListingOptions, ListingReader } from './readers/listing-reader.ts';
import { type ModelOptions, ProductReader } from './readers/product-reader.ts';
import { ShopReader, type ViewerPresenceReceipt } from './readers/shop-reader.ts';
import { StoreReader } from './readers/store-reader.ts';
import { type Authorization, CatalogReplica, type VerifiedCatalogStatus } from './replica/catalog-replica.ts';
import type { ReplicaReaders } from './replica/reading/page-source.ts';
import type { CatalogReplicaOutcome, CatalogValidationIssue } from './replica/replica-outcome.ts';
import { shopOrigin } from './shop-address.ts';
import { isTransientCatalogFailure } from './shop-failures.ts';
import { StoreApiRoutes } from './store-api-routes.ts';

interface ReplicaSync {
  /** Decides whether the run may go on, in place of the application being in front. */
  readonly authorized?: Authorization;
  /** The shopper asked for it: lifts a block and reads everything afresh. */
  readonly repair?: boolean;
  /** Nobody asked for it: what was read a short while ago is good enough, even if the shop has changed since. */
  readonly sparing?: boolean;
}

/** The one way into the catalog. It owns what its readers share, and each of them does one kind of reading. */
export class StoreRepository {
  readonly preferences: Preferences;
  readonly http: BoundedHttp;
  readonly apiRoutes = new StoreApiRoutes();
  readonly storage: CatalogStorage;
  readonly catalogQueryTransport: CatalogQueryTransport;
  readonly photoCaptureRequests: PhotoCaptureRequest;
  /** Ends with every change of the catalog: what was asked for before is answered, but not kept. */
  private readonly _catalogGeneration = new Generation();
  /** What is read for the shopper goes before what is read for the offline catalog. */
  private readonly _rightOfWay = new RightOfWay();
  private readonly _reader: StoreReader;
  private readonly _bootstrap: BootstrapReader;
  private readonly _listings: ListingReader;
  private readonly _copies: ListingCopies;
  private readonly _products: ProductReader;
  private readonly _links: LinkResolver;
  private readonly _shop: ShopReader;
  private readonly _replica: CatalogReplica;

  constructor(platform: Platform, clock: Clock = systemClock) {
    const { preferences } = platform;
    const { apiRoutes, _catalogGeneration: catalogGeneration } = this;
    const http = new BoundedHttp(platform.http, clock, preferences);
    const storage = createCatalogStorage(preferences, platform.databases, clock);
    const transport = new CatalogQueryTransport(
      (url, headers, signal) => http.send('GET', url, headers, { signal, maxBytes: 16_384 }),
      shopOrigin,
      platform.sockets,
      http.shopClock,
    );
    const reader = new StoreReader(http, transport, catalogGeneration);
    this._reader = reader;
    this.preferences = preferences;
    this.http = http;
    this.storage = storage;
    this.catalogQueryTransport = transport;
    this.photoCaptureRequests = new PhotoCaptureRequest(http, preferences, shopOrigin);
    this._bootstrap = new BootstrapReader({
      reader,
      http,
      apiRoutes,
      transport,
      preferences,
      catalogGeneration,
    });
    this._copies = new ListingCopies(preferences, storage, (query, page) => this._replica.page(query, page));
    this._listings = new ListingReader(reader, apiRoutes, this._copies, catalogGeneration);
    this._products = new ProductReader(reader, apiRoutes, (productId) => this._replica.models(productId));
    this._links = new LinkResolver(reader, apiRoutes, preferences);
    this._shop = new ShopReader(reader, http, apiRoutes);
    const readers: ReplicaReaders = {
      readPage: async (page, expectedRevision) => {
        await this._rightOfWay.free();
        return this._listings.products(CatalogQuery.all, page, {
          background: true,
          cacheResult: false,
          taxonomySnapshot: true,
          expectedRevision,
        });
      },
      readModels: async (product, expectedRevision, continueRead) => {
        await this._rightOfWay.free();
        return this._products.productModels(product, true, { continueRead, expectedRevision });
      },
      isTransient: isTransientCatalogFailure,
    };
    this._replica = new CatalogReplica(storage, readers, true, clock);
  }

  /** Gives the headers by which the shop knows a signed-in shopper. */
  set searchIdentityHeaders(headers: (() => Headers) | undefined) {
    this._listings.searchIdentityHeaders = headers;
  }

  /** The offline catalog is not read until the returned function is called: the line belongs to the shopper. */
  holdBackgroundTraffic(): () => void {
    return this._rightOfWay.claim();
  }

  bootstrap(): Promise<JsonObject> {
    return this._bootstrap.bootstrap();
  }

  cachedBootstrap(): JsonObject {
    return this._bootstrap.cachedBootstrap();
  }

  clientSupport(distribution: string, versionCode: number | string): Promise<ClientSupportResponse> {
    return this._bootstrap.clientSupport(distribution, versionCode);
  }

  products(query: CatalogQuery, page: number, options?: ListingOptions): Promise<CatalogPage> {
    return this._rightOfWay.during(this._listings.products(query, page, options));
  }

  cachedProducts(query: CatalogQuery): readonly Product[] {
    return this._copies.cachedProducts(query);
  }

  cachedBrowserPage(query: CatalogQuery, page: number): Promise<CatalogPage | undefined> {
    return this._copies.cachedBrowserPage(query, page);
  }

  product(id: number): Promise<Product> {
    return this._rightOfWay.during(this._products.product(id));
  }

  /** Those of the products that the offline catalog has, without asking the shop. */
  storedProducts(ids: readonly number[]): Promise<readonly Product[]> {
    return this._replica.products(ids);
  }

  productModels(product: Product, useRoute: boolean, options?: ModelOptions): Promise<JsonObject> {
    return this._rightOfWay.during(this._products.productModels(product, useRoute, options));
  }

  resolveLink(link: StoreLink): Promise<JsonObject> {
    return this._rightOfWay.during(this._links.resolveLink(link));
  }

  categories(): Promise<readonly Category[]> {
    return this._shop.categories();
  }

  productPinout(productId: number): Promise<JsonObject> {
    return this._rightOfWay.during(this._shop.productPinout(productId));
  }

  productPhotoActivities(productId: number): Promise<PhotoActivities | undefined> {
    return this._shop.productPhotoActivities(productId);
  }

  publishedStoryFeed(): Promise<JsonObject> {
    return this._shop.publishedStoryFeed();
  }

  storeRates(): Promise<StoreRates | undefined> {
    return this._shop.storeRates();
  }

  writeViewerPresence(productId: number, tabId: string, active: boolean): Promise<ViewerPresenceReceipt> {
    return this._shop.writeViewerPresence(productId, tabId, active);
  }

  galleryReport(report?: JsonObject): Promise<JsonObject> {
    return this._shop.galleryReport(report);
  }

  /** The catalog has changed: what was asked for before is not kept, and the offline catalog is out of date. */
  invalidateCatalog({ replica = true } = {}): void {
    this._catalogGeneration.end();
    if (replica) this.invalidateReplica();
  }

  // The offline catalog

  /** Gives notice whenever the offline catalog has something new to show. */
  get catalogReplicaChanges(): Listenable {
    return this._replica;
  }

  /** Whether the offline catalog may be renewed by itself: the application is in front. */
  get catalogReplicaEligible(): boolean {
    return this._replica.eligible;
  }

  set catalogReplicaEligible(eligible: boolean) {
    this._replica.eligible = eligible;
  }

  get catalogReplicaSyncing(): boolean {
    return this._replica.synchronizing;
  }

  get catalogReplicaBlocked(): boolean {
    return this._replica.blocked;
  }

  get catalogReplicaOutcome(): CatalogReplicaOutcome {
    return this._replica.paused ? 'paused' : this._replica.outcome;
  }

  get catalogValidationIssue(): CatalogValidationIssue | undefined {
    return this._replica.validation;
  }

  /** Milliseconds until the next try by itself. */
  get catalogReplicaRetryAfter(): number | undefined {
    return this._replica.retryAfter;
  }

  /** Milliseconds until the shopper may begin a repair. */
  get catalogReplicaManualRetryAfter(): number | undefined {
    return this._replica.manualRetryAfter;
  }

  get catalogReplicaCanRepair(): boolean {
    return this._replica.repairable;
  }

  get replicaDisposed(): boolean {
    return this._replica.disposed;
  }

  /** Renews the offline catalog, or joins the run under way; true when it is up to date. */
  async syncCatalogReplica({ authorized, repair, sparing }: ReplicaSync = {}): Promise<boolean> {
    if (repair) {
      if (!this._replica.beginManualRepair()) return false;
      this._reader.forget('taxonomy_snapshot'); // which nobody else asks for
    }
    return this._replica.synchronize(authorized, repair, sparing);
  }

  /** Takes in the revision of a fresh answer; true when the offline catalog should be renewed. */
  observeFreshCatalogRevision(revision: string | undefined): Promise<boolean> {
    return this._replica.observeFreshRevision(revision);
  }

  invalidateReplica(): void {
    this._replica.invalidate();
  }

  /** The offline catalog may be out of date: one page of the shop tells whether it is. */
  doubtReplica(): void {
    this._replica.doubt();
  }

  /** What the offline catalog holds, once all of it has been checked; nothing when there is none. */
  verifiedCatalogStatus(): Promise<VerifiedCatalogStatus | undefined> {
    return this._replica.verifiedStatus();
  }

  /** The offline catalog in the form in which phones hand it on. */
  portableCatalog(): Promise<PortableCatalog | undefined> {
    return this._replica.portableIndex();
  }

  disposeReplica(): void {
    this._replica.dispose();
  }

  dispose(): void {
    this.catalogQueryTransport.dispose();
    this.disposeReplica();
    void this.storage.close();
    this.http.close();
  }
}
