import type { Broadcast } from '../base/broadcast.ts';
import { ChangeNotifier, type ValueNotifier } from '../base/change-notifier.ts';
import { deferred } from '../base/deferred.ts';
import { StateError } from '../base/errors.ts';
import type { JsonObject, JsonValue } from '../base/json.ts';
import { sameItems } from '../base/same-items.ts';
import type { Capability } from '../data/capability.ts';
import type { CartLine, CartWish } from '../data/cart-line.ts';
import type { CollectionSaveState } from '../data/collections/collection-save-state.ts';
import type { PhotoCaptureRequest } from '../data/photo-capture-request.ts';
import type { StoreRepository } from '../data/store-repository.ts';
import type { ViewerCounts } from '../data/viewer-counts.ts';
import type { PlayFeedback } from '../design/haptic.ts';
import type { BoardPinout } from '../domain/board-pinout.ts';
import type { CatalogQuery } from '../domain/catalog-query.ts';
import type { Category } from '../domain/category.ts';
import type { Product } from '../domain/product.ts';
import type { ProductImage } from '../domain/product-image.ts';
import type { ProductPhotoStage } from '../domain/product-photo-stage.ts';
import type { ContentDemandController } from '../features/content-demand/content-demand-controller.ts';
import type { NetworkConfiguration } from '../features/network/network-configuration.ts';
import type { CatalogRefreshWorker } from '../features/push/catalog-refresh-worker.ts';
import type { CatalogSubscription } from '../features/push/catalog-subscription.ts';
import type { DirectReleasePush } from '../features/push/direct-release-push.ts';
import type { PushController } from '../features/push/push-controller.ts';
import type { StoryPush } from '../features/push/story-push.ts';
import type { AuthController } from '../features/sign-in/auth-controller.ts';
import type { TransferManager } from '../features/transfers/transfer-manager.ts';
import type { ClientSupportController } from '../features/updates/client-support/client-support-controller.ts';
import type { DirectUpdateConfiguration } from '../features/updates/direct-update-configuration.ts';
import type { Platform } from '../platform/platform.ts';
import type { ShopperPreferences } from './application/shopper-preferences.ts';
import type { ConnectionRetryOutcome } from './catalog/connection-retry.ts';
import type { ListingState } from './catalog/listing-state.ts';
import type { ProductsInSight } from './catalog/products-in-sight.ts';
import { Derived } from './derived.ts';
import type { ForegroundOrderNotice } from './events/order-hints.ts';
import type { OrdersInSight } from './events/orders-in-sight.ts';
import type { OpenedPush } from './events/push-services.ts';
import type { Recovery } from './events/recovery.ts';
import type { HubDuties } from './hub-duties.ts';
import type { LoadOptions } from './product-pages/product-loader.ts';
import type { PageView } from './product-pages/watched-page.ts';
import { StoreTab } from './store-tab.ts';
import { StoredState, type StoredStateOptions } from './stored-state.ts';

const none: readonly Product[] = [];
const noLines: ReadonlyMap<number, CartLine> = new Map();
const noIds: ReadonlySet<number> = new Set();
const noUpdates: DirectUpdateConfiguration = { manifest: undefined };

/**
 * The hub of the application: what screens read, and through which they act. It lives as long as the process.
 * At first it knows what is stored, which is enough for the home page. The whole hub follows: then everything can
 * be read, and what was asked for earlier is done. Lists, maps and sets that it hands out stay the same object
 * while nothing in them changes. A new feature hands out its own object here, as `auth` is, and forwards nothing.
 */
export class AppState extends ChangeNotifier {
  // Views hand these two on as they are.
  /** Answers a touch with a cue, if the shopper wants cues. */
  readonly feedback: PlayFeedback = (cue) => this._stored.interaction.play(cue);
  /** How far the shop has come with a new photo. */
  readonly photoStage = (product: Product, image: ProductImage | undefined): ProductPhotoStage | undefined =>
    this._whole ? this._whole.photos.stageOf(product, image) : product.stageForPhoto(image);

  /** Changes whenever `photoStage` may answer otherwise for a product that stays the same. */
  readonly photoNews = (productId: number): unknown => this._whole?.photos.activitiesOf(productId);

  private readonly _stored: StoredState;
  private _whole: HubDuties | undefined;
  private readonly _completion = deferred<HubDuties>();
  private readonly _visibleProducts: Derived<readonly Product[]>;
  private readonly _featuredProducts: Derived<readonly Product[]>;
  private readonly _savedProducts: Derived<readonly Product[]>;
  private readonly _viewedProducts: Derived<readonly Product[]>;

  constructor(options: StoredStateOptions) {
    super();
    this._stored = new StoredState(options, () => this.notifyListeners());
    const revision = () => this.revision;
    const list = (workOut: () => readonly Product[]) => new Derived(revision, workOut, sameItems);
    this._visibleProducts = list(() => this._whole?.listing.visibleProducts ?? none);
    this._featuredProducts = list(() => this._stored.featuredProducts);
    this._savedProducts = list(() => this._whole?.favoriteProducts.favorites ?? none);
    this._viewedProducts = list(() => this._whole?.viewed.products ?? none);
  }

  /** The whole hub is there. */
  get isWhole(): boolean {
    return this._whole !== undefined;
  }

  /** Ends when the whole hub is there, which mostly it is. */
  get completion(): Promise<unknown> {
    return this._completion.promise;
  }

  /** Brings the whole hub, which takes over what is stored. Happens once. */
  complete(build: (stored: StoredState, notify: () => void) => HubDuties): void {
    const hub = build(this._stored, () => this.notifyListeners());
    this._whole = hub;
    this._completion.resolve(hub);
    this.notifyListeners();
  }

  /** Takes the prefetched bootstrap, for the time until the whole hub reads its own. */
  takePrefetched(bootstrap: JsonObject): void {
    if (this._whole) return;
    this._stored.bootstrap.takePrefetched(bootstrap);
    this.notifyListeners();
  }

  get repository(): StoreRepository {
    return this._hub.repository;
  }

  get auth(): AuthController {
    return this._hub.auth;
  }

  /** What the phone lends, for features whose pages build their own objects when they open. */
  get platform(): Platform {
    return this._hub.platform;
  }

  get network(): NetworkConfiguration {
    return this._hub.network;
  }

  get transfers(): TransferManager {
    return this._hub.transfers;
  }

  get clientSupport(): ClientSupportController {
    return this._stored.clientSupport;
  }

  /** False where only public browsing is allowed: then nothing of an account is offered. */
  get privateContextAllowed(): boolean {
    return this._stored.privateContextAllowed;
  }

  /** Takes the shopper's wishes for photos that are missing. */
  get photoCaptureRequests(): PhotoCaptureRequest {
    return this._stored.photoRequests;
  }

  /** An account merge must be settled before anything of the account may change. */
  get mergeNeedsRecovery(): boolean {
    return this._whole?.auth.mergeNeedsRecovery ?? false;
  }

  /** Starts everything that runs by itself, once. Whoever waits treats a failure as "start-up has ended". */
  initialize(): Promise<void> {
    return this._act((hub) => hub.startUp.run());
  }

  // What the shop offers

  /** The shop's description of itself, as it was last read. */
  get bootstrap(): JsonObject {
    return this._stored.bootstrap.document;
  }

  get bootstrapKnown(): boolean {
    return this._stored.bootstrap.known;
  }

  /** Waits for the bootstrap, or until it is clear that the shop is out of reach. Before that, nothing is refused. */
  ensureBootstrap(): Promise<void> {
    return this._act((hub) => hub.bootstrapLoad.ensureLoaded());
  }

  get categories(): readonly Category[] {
    return this._stored.bootstrap.categories;
  }

  capability(name: Capability): boolean {
    return this._stored.bootstrap.capability(name);
  }

  endpoint(name: string): string | undefined {
    return this._stored.bootstrap.endpoint(name);
  }

  get directUpdateConfiguration(): DirectUpdateConfiguration {
    return this._whole?.directUpdateConfiguration ?? noUpdates;
  }

  get contentDemandAvailable(): boolean {
    return this._stored.bootstrap.flag('product_content_demand') === true;
  }

  get contentDemand(): ContentDemandController {
    return this._hub.contentDemand;
  }

  // The product list

  get query(): CatalogQuery {
    return this._listing.query;
  }

  get products(): readonly Product[] {
    return this._listing.products;
  }

  /** The rows, and while the next page is on its way those that are known of it. */
  get visibleCatalogProducts(): readonly Product[] {
    return this._visibleProducts.value;
  }

  /** The rows belong to the present query, and there are some. */
  get hasCurrentListing(): boolean {
    return this._whole?.listing.isCurrent ?? false;
  }

  get loading(): boolean {
    return this._listing.loading;
  }

  get loadingMore(): boolean {
    return this._listing.loadingMore;
  }

  /** What is shown did not come from the shop just now. */
  get offline(): boolean {
    return this._listing.offline;
  }

  get hasMore(): boolean {
    return this._listing.hasMore;
  }

  /** How many products match, when the shop says so. */
  get total(): number | undefined {
    return this._listing.total;
  }

  get loadedPages(): number {
    return this._listing.loadedPages;
  }

  get catalogMessage(): string | undefined {
    return this._listing.message;
  }

  get filterUnavailable(): boolean {
    return this._listing.filterUnavailable;
  }

  /** The rows were found on this phone, in an order of its own. */
  get localResults(): boolean {
    return this._listing.localResults;
  }

  /** Products may be missing because not every photo could be judged. */
  get partialPhotoCoverage(): boolean {
    return this._listing.partialPhotoCoverage;
  }

  /** The shop can't find products by their photos now: they are picked out here. */
  get photoFallback(): boolean {
    return this._listing.photoFallback;
  }

  /** As a grid, or as rows. */
  get grid(): boolean {
    return this._stored.choices.grid;
  }

  toggleGrid(): void {
    this._stored.choices.toggleGrid();
  }

  /** Reads the first page of a query, or of the present one. Never fails: flags and messages tell. */
  refresh(next?: CatalogQuery): Promise<void> {
    return this._act((hub) => hub.listing.refresh(next));
  }

  loadMore(): Promise<void> {
    return this._act((hub) => hub.listing.loadMore());
  }

  refreshHome(): Promise<void> {
    return this._act(async (hub) => {
      await Promise.all([hub.listing.refresh(), hub.bootstrapLoad.run()]);
    });
  }

  /** Refreshes with a query in which the shopper has chosen filters. */
  applyCatalogFilters(query: CatalogQuery): Promise<void> {
    this._stored.choices.learnFrom(query);
    return this._act((hub) => hub.listing.refresh(query));
  }

  /** The newest copy of every product seen in this run. */
  get knownProducts(): ReadonlyMap<number, Product> {
    return this._stored.memory.known;
  }

  /** Views tell here which products they show, and those are kept up to date: see `useInSight`. */
  get inSight(): ProductsInSight {
    return this._stored.inSight;
  }

  get featuredProducts(): readonly Product[] {
    return this._featuredProducts.value;
  }

  get savedProducts(): readonly Product[] {
    return this._savedProducts.value;
  }

  /** Rises with every change that may concern all products. */
  get catalogChangeCount(): ValueNotifier<number> {
    return this._hub.changes.count;
  }

  get connectionRetrying(): boolean {
    return this._whole?.connectionRetry.isRunning ?? false;
  }

  /** The shopper asks to look for the shop again and to renew what is on screen. */
  retryConnection(): Promise<ConnectionRetryOutcome> {
    return this._act((hub) => hub.connectionRetry.run());
  }

  /** The shopper asks to repair the offline catalog. */
  retryOfflineCatalog(): Promise<void> {
    return this._act((hub) => hub.replica.repair());
  }

  // Product pages

  /** The product with its details. `allowSummary` takes what a list has shown when the shop is out of reach. */
  loadProduct(id: number, options?: LoadOptions): Promise<Product> {
    return this._act((hub) => hub.loader.load(id, options));
  }

  /** The shop no longer has the product. */
  productRemoved(id: number): boolean {
    return this._stored.memory.removed.has(id);
  }

  /** The details that are known without asking the shop. */
  productDetail(id: number): Product | undefined {
    return this._whole?.loader.detail(id);
  }

  /** The product page on screen and what it shows. */
  get watchedPage(): PageView | undefined {
    return this._whole?.watchedPage.view;
  }

  /** A product page is on screen, with a model chosen or not. Any object can stand for the page. */
  watchPdp(page: object, product: Product, selected?: number): void {
    this._hub.watchedPage.watch(page, product, selected);
  }

  unwatchPdp(page: object): void {
    this._hub.watchedPage.unwatch(page);
  }

  retryPdp(): void {
    this._hub.watchedPage.retryModels();
  }

  modelsFor(id: number): readonly Product[] | undefined {
    return this._whole?.models.of(id);
  }

  /** All models of the product are known. */
  modelsReady(id: number): boolean {
    return this._whole?.models.isComplete(id) ?? false;
  }

  modelsFailed(id: number): boolean {
    return this._whole?.models.hasFailed(id) ?? false;
  }

  prepareCardModels(product: Product): Promise<void> {
    return this._act((hub) => hub.models.prepareCard(product));
  }

  /** Nothing when the product has no pinout. Waits for a shop that is out of reach, as long as `isWanted`. */
  loadProductPinout(id: number, isWanted: () => boolean): Promise<BoardPinout | undefined> {
    return this._act((hub) => hub.recovery.insist(() => hub.loader.loadPinout(id), isWanted));
  }

  get pdpViewerPresenceAvailable(): boolean {
    return this._hub.lifecycle.countsViewers;
  }

  presentPdpViewer(page: object, productId: number): void {
    this._hub.lifecycle.syncPresence();
    this._hub.presence.present(page, productId);
  }

  suspendPdpViewer(page: object): void {
    this._hub.presence.suspend(page);
  }

  pdpViewerCounts(productId: number): ViewerCounts | undefined {
    const { target, counts } = this._hub.presence;
    return target === productId ? counts : undefined;
  }

  recordProductView(product: Product): void {
    this._hub.viewed.record(product);
  }

  get recentlyViewedProducts(): readonly Product[] {
    return this._viewedProducts.value;
  }

  /** The same by their numbers, also those of which this phone knows nothing yet. */
  get recentlyViewedIds(): readonly number[] {
    return this._whole?.viewed.ids ?? [];
  }

  /** The shopper sees the place of one that is not known yet. */
  loadViewedProduct(id: number): Promise<void> {
    return this._act((hub) => hub.viewed.load(id));
  }

  // Live events, inbox and push

  /** Rises when the live connection is back after an outage, also one at the start. */
  get reconnectRevision(): ValueNotifier<number> {
    return this._stored.reconnects;
  }

  /** Leaves a weak line to what the shopper waits for, until the returned function is called. */
  holdBackgroundTraffic(): () => void {
    return this._hub.repository.holdBackgroundTraffic();
  }

  /** Has read again what could not be read for want of the shop: see `usePageData`. */
  get recovery(): Recovery {
    return this._hub.recovery;
  }

  /** The shopper has opened a push message: the inbox should open. */
  get inboxOpenRequests(): Broadcast {
    return this._hub.pushes.inboxOpenRequests;
  }

  /** Notices of orders to show while the application is in front. */
  get orderNotices(): Broadcast<ForegroundOrderNotice> {
    return this._hub.orderHints.notices;
  }

  get ordersInSight(): OrdersInSight {
    return this._hub.orderHints.inSight;
  }

  /** Rises with everything that happens to the account; 0 again for another one. */
  get accountEventRevision(): number {
    return this._whole?.news.accountEvents ?? 0;
  }

  /** Rises with every message of the support. */
  get messageRevision(): number {
    return this._whole?.news.messages ?? 0;
  }

  /** Rises when the notifications should be read again. */
  get inboxRevision(): number {
    return this._whole?.news.inbox ?? 0;
  }

  /** Reads a page of the notifications, such as "/account/notifications?limit=30". */
  readInbox(path: string): Promise<JsonObject> {
    return this._act((hub) => hub.news.readInbox(path));
  }

  /** The push message that the shopper opened last; it is given once. */
  takeOpenedPush(): OpenedPush | undefined {
    return this._hub.pushes.takeOpened();
  }

  get push(): PushController | undefined {
    return this._whole?.pushes.controller;
  }

  get storyPush(): StoryPush | undefined {
    return this._whole?.pushes.stories;
  }

  get catalogSubscription(): CatalogSubscription | undefined {
    return this._whole?.pushes.catalog;
  }

  get catalogRefreshWorker(): CatalogRefreshWorker | undefined {
    return this._whole?.pushes.worker;
  }

  get directReleasePush(): DirectReleasePush | undefined {
    return this._whole?.pushes.releases;
  }

  /** The shopper has agreed to order notices. */
  get pushConsented(): boolean {
    return this._hub.pushes.consented;
  }

  /** The shopper has answered the question about order notices, with yes or no. */
  get hasOrderNotificationChoice(): boolean {
    return this._hub.pushes.hasChoice;
  }

  setPushConsent(enabled: boolean): Promise<void> {
    return this._act((hub) => hub.pushes.setConsent(enabled));
  }

  openOrderNotificationSettings(): Promise<boolean> {
    return this._act((hub) => hub.pushes.openSettings());
  }

  /** The stories of this moment; nothing when they can't be shown now. */
  readPublishedStories(): Promise<readonly JsonValue[] | undefined> {
    return this._act((hub) => hub.stories.read());
  }

  // Cart

  get cartLines(): ReadonlyMap<number, CartLine> {
    return this._whole?.cart.lines ?? noLines;
  }

  get cartCount(): number {
    return this._whole?.shopperCart.count ?? 0;
  }

  get cartTotal(): string {
    return this._hub.shopperCart.total;
  }

  /** The empty text when the lines have several currencies, or none can be bought. */
  get cartTotalCurrency(): string {
    return this._hub.shopperCart.currency;
  }

  get canAddToCart(): boolean {
    return this._whole?.shopperCart.isOpen ?? this.privateContextAllowed;
  }

  /** Changes a line as far as stock allows; whether anything has changed. */
  setQuantity(product: Product, quantity: number): boolean {
    return this._hub.shopperCart.setQuantities([{ product, quantity }]).size > 0;
  }

  /** The same for many lines at once; gives the products of those that have changed. */
  setQuantities(wishes: Iterable<CartWish>): ReadonlySet<number> {
    return this._hub.shopperCart.setQuantities(wishes);
  }

  /** Gives the undo, which tells whether the lines are back; nothing when the removal is refused. */
  removeCartItems(ids: ReadonlySet<number>): (() => boolean) | undefined {
    return this._hub.shopperCart.removeItems(ids);
  }

  /** Lines on which this device and the account disagree, as the shop sent them. */
  get cartConflicts(): readonly JsonObject[] {
    return this._hub.cart.conflicts;
  }

  /** Ends the conflicts for this device's quantities, or for those of the account. */
  resolveCartConflict(keepLocal: boolean): Promise<void> {
    return this._act((hub) => hub.cart.resolveConflict(keepLocal));
  }

  get cartRestoring(): boolean {
    return this._hub.shopperCart.restoring;
  }

  get cartSyncPending(): boolean {
    return this._hub.cart.pending;
  }

  get cartSyncMessage(): string | undefined {
    return this._hub.cart.message;
  }

  cartSaveState(productId: number): CollectionSaveState {
    return this._whole?.shopperCart.saveStateOf(productId) ?? 'idle';
  }

  syncCart(): Promise<void> {
    return this._act((hub) => hub.shopperCart.sync());
  }

  /** The cart holds something of the signed-in account itself. */
  get hasPersonalCart(): boolean {
    return this._hub.cart.hasPersonalLines;
  }

  get cartCheckoutReady(): boolean {
    return this._hub.shopperCart.checkoutReady;
  }

  checkoutRequest(method: string, path: string, options: { body?: JsonValue } = {}): Promise<JsonObject> {
    return this._act((hub) => hub.cart.checkoutRequest(method, path, options.body));
  }

  // Favourites and comparison

  get favoriteIds(): ReadonlySet<number> {
    return this._whole?.favorites.favoriteIds ?? noIds;
  }

  /** The account's favourites are on their way: that none is there yet says nothing. */
  get favoritesArriving(): boolean {
    return this._whole?.favoriteProducts.arriving ?? true;
  }

  /** False when the shopper can't have favourites now. */
  setFavorite(product: Product, favorite: boolean): boolean {
    return this._hub.shopperFavorites.set(product, favorite);
  }

  removeFavorites(ids: Iterable<number>): void {
    this._hub.shopperFavorites.remove(ids);
  }

  syncFavorites(): Promise<void> {
    return this._act((hub) => hub.favorites.sync());
  }

  /** Shows more of the favourites: of a great many, only the first are known at once. */
  loadMoreFavorites(): Promise<void> {
    return this._act((hub) => hub.favoriteProducts.loadMore());
  }

  favoriteSaveState(productId: number): CollectionSaveState {
    return this._whole?.favorites.saveState(productId) ?? 'idle';
  }

  /** How many favourites of this device the account may still take in. */
  get legacyFavoriteCount(): number {
    return this._hub.favorites.legacyFavoriteCount;
  }

  importLegacyFavorites(): Promise<boolean> {
    return this._act((hub) => hub.favorites.importLegacyFavorites());
  }

  get comparisonIds(): readonly number[] {
    return this._stored.comparison.ids;
  }

  isComparing(productId: number): boolean {
    return this._stored.comparison.has(productId);
  }

  /** False for a product that can't be compared, or when four are compared already. */
  addToComparison(product: Product): boolean {
    return this._stored.comparison.add(product);
  }

  removeFromComparison(productId: number): void {
    this._stored.comparison.remove(productId);
  }

  // The shopper's settings, tabs and the application's own life

  get settings(): ShopperPreferences {
    return this._stored.settings;
  }

  get tab(): StoreTab {
    return this._whole?.tabs.current ?? StoreTab.home;
  }

  selectTab(index: StoreTab): void {
    this._hub.tabs.select(index);
  }

  backToPreviousTab(): void {
    this._hub.tabs.back();
  }

  get foreground(): boolean {
    return this._whole?.foreground ?? true;
  }

  /** Whether the application is in front; each return renews what may have changed. */
  lifecycle(foreground: boolean): void {
    this._hub.lifecycle.set(foreground);
  }

  /** Everything of the account must be at the shop before accounts are merged; fails with an `AuthFailure`. */
  prepareAccountMerge(): Promise<void> {
    return this._act((hub) => hub.collections.prepareMerge());
  }

  /** What only the whole hub can do or tell. */
  protected get _hub(): HubDuties {
    if (!this._whole) throw new StateError('The hub is not whole yet');
    return this._whole;
  }

  private get _listing(): ListingState {
    return this._whole?.listing.state ?? this._stored.openingList;
  }

  /** Does something as soon as the whole hub is there, which mostly it is. */
  private _act<T>(action: (hub: HubDuties) => Promise<T>): Promise<T> {
    return this._whole ? action(this._whole) : this._completion.promise.then(action);
  }
}
