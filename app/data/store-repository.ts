import { type Clock, systemClock } from '../base/clock.ts';
import { Generation } from '../base/generation.ts';
import type { JsonObject } from '../base/json.ts';
import type { CatalogPage } from '../domain/catalog-page.ts';
import type { CatalogQuery } from '../domain/catalog-query.ts';
import type { Category } from '../domain/category.ts';
import type { Product } from '../domain/product.ts';
import type { PhotoActivities } from '../domain/product-photo-activities.ts';
import type { StoreLink } from '../domain/store-link.ts';
import type { StoreRates } from '../domain/store-rates.ts';
import type { Platform, Preferences } from '../platform/platform.ts';
import { BootstrapReader, type ClientSupportResponse } from './bootstrap-reader.ts';
import { BoundedHttp } from './bounded-http.ts';
import type { Headers } from './catalog-connection.ts';
import { CatalogQueryTransport } from './catalog-query-transport.ts';
import { type CatalogStorage, createCatalogStorage } from './catalog-storage.ts';
import { LinkResolver } from './link-resolver.ts';
import { type ListingOptions, ListingReader } from './listing-reader.ts';
import { PhotoCaptureRequest } from './photo-capture-request.ts';
import { type ModelOptions, ProductReader } from './product-reader.ts';
import { shopOrigin } from './shop-address.ts';
import { ShopReader, type ViewerPresenceReceipt } from './shop-reader.ts';
import { StoreApiRoutes } from './store-api-routes.ts';
import { StoreReader } from './store-reader.ts';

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
  private readonly _bootstrap: BootstrapReader;
  private readonly _listings: ListingReader;
  private readonly _products: ProductReader;
  private readonly _links: LinkResolver;
  private readonly _shop: ShopReader;

  constructor(platform: Platform, clock: Clock = systemClock) {
    const { preferences } = platform;
    const { apiRoutes, _catalogGeneration: catalogGeneration } = this;
    const http = new BoundedHttp(platform.http, clock);
    const storage = createCatalogStorage(preferences, platform.databases, clock);
    const transport = new CatalogQueryTransport(
      (url, headers, signal) =>
        http.send('GET', url, headers, { signal, maxBytes: 16_384, totalTimeout: 5000 }),
      shopOrigin,
      platform.sockets,
      clock,
    );
    const reader = new StoreReader(http, transport, catalogGeneration);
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
    this._listings = new ListingReader({
      reader,
      apiRoutes,
      preferences,
      storage,
      catalogGeneration,
      localPage: async () => undefined,
    });
    this._products = new ProductReader(reader, apiRoutes, async () => undefined);
    this._links = new LinkResolver(reader, apiRoutes, preferences);
    this._shop = new ShopReader(reader, http, apiRoutes);
  }

  /** Gives the headers by which the shop knows a signed-in shopper. */
  set searchIdentityHeaders(headers: (() => Headers) | undefined) {
    this._listings.searchIdentityHeaders = headers;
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
    return this._listings.products(query, page, options);
  }

  cachedProducts(query: CatalogQuery): readonly Product[] {
    return this._listings.cachedProducts(query);
  }

  cachedBrowserPage(query: CatalogQuery, page: number): Promise<CatalogPage | undefined> {
    return this._listings.cachedBrowserPage(query, page);
  }

  product(id: number): Promise<Product> {
    return this._products.product(id);
  }

  productModels(product: Product, useRoute: boolean, options?: ModelOptions): Promise<JsonObject> {
    return this._products.productModels(product, useRoute, options);
  }

  resolveLink(link: StoreLink): Promise<JsonObject> {
    return this._links.resolveLink(link);
  }

  categories(): Promise<readonly Category[]> {
    return this._shop.categories();
  }

  productPinout(productId: number): Promise<JsonObject> {
    return this._shop.productPinout(productId);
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

  /** The catalog has changed: nothing that was asked for before may be kept. */
  invalidateCatalog(): void {
    this._catalogGeneration.end();
  }

  dispose(): void {
    this.catalogQueryTransport.dispose();
    void this.storage.close();
    this.http.close();
  }
}
