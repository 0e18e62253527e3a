import { AuthController } from '../auth/auth-controller.ts';
import { PlatformNativeOtpWitness } from '../auth/native-otp-witness.ts';
import { Broadcast } from '../base/broadcast.ts';
import { ChangeNotifier, ValueNotifier } from '../base/change-notifier.ts';
import { type Clock, systemClock } from '../base/clock.ts';
import { StateError } from '../base/errors.ts';
import type { JsonObject, JsonValue } from '../base/json.ts';
import type { ContentDemandController } from '../content/content-demand-controller.ts';
import type { CartLine } from '../data/cart-line.ts';
import type { CollectionSaveState } from '../data/collections/collection-save-state.ts';
import { shopOrigin } from '../data/shop-address.ts';
import type { StoreRepository } from '../data/store-repository.ts';
import type { ViewerCounts } from '../data/viewer-counts.ts';
import type { ZvHaptic } from '../design/haptic.ts';
import type { BoardPinout } from '../domain/board-pinout.ts';
import { CatalogQuery } from '../domain/catalog-query.ts';
import type { Category } from '../domain/category.ts';
import type { Product } from '../domain/product.ts';
import type { ProductImage } from '../domain/product-image.ts';
import type { ProductPhotoStage } from '../domain/product-photo-stage.ts';
import type { Platform } from '../platform/platform.ts';
import type { CatalogSubscription } from '../push/catalog-subscription.ts';
import type { DirectReleasePush } from '../push/direct-release-push.ts';
import type { OrderNotice } from '../push/order-notice.ts';
import type { PushController } from '../push/push-controller.ts';
import type { StoryPush } from '../push/story-push.ts';
import { TransferManager } from '../transfers/transfer-manager.ts';
import { ClientSupportController } from '../updates/client-support-controller.ts';
import { DirectUpdateConfiguration } from '../updates/direct-update-configuration.ts';
import { DistributionPolicy } from '../updates/distribution-policy.ts';
import type { ConnectionRetryOutcome } from './connection-retry-outcome.ts';

export interface AppStateOptions {
  readonly platform: Platform;
  /** The whole catalog is browsed by its photos first. */
  readonly photoExploration?: boolean;
  readonly auth?: AuthController;
  readonly clock?: Clock;
}

/** An order notice to show while the application is in front. */
export interface ForegroundOrderNotice {
  readonly eventId: string;
  readonly order: OrderNotice | undefined;
  /** The sign-in to which it belongs. */
  readonly session: string;
}

/** A push message that the shopper opened. */
export interface OpenedPush {
  readonly eventId: string | undefined;
  readonly session: string;
}

/** 0 home, 1 explore, 2 favourites, 3 cart, 4 account. */
export type StoreTab = 0 | 1 | 2 | 3 | 4;
export type NavigationMode = 'full' | 'compact' | 'hidden';

/**
 * The hub of the application: what screens read, and through which they act. It lives as long as the process.
 * Lists, maps and sets that it hands out stay the same object while nothing in them changes.
 */
export class AppState extends ChangeNotifier {
  readonly repository: StoreRepository;
  readonly auth: AuthController;
  readonly transfers: TransferManager;
  readonly clientSupport: ClientSupportController;

  constructor(repository: StoreRepository, { platform, auth, clock = systemClock }: AppStateOptions) {
    super();
    const { channels } = platform;
    this.repository = repository;
    this.transfers = new TransferManager(platform, clock);
    this.auth =
      auth ??
      new AuthController(shopOrigin.toString(), repository.http, {
        platform,
        clock,
        apiRoutes: repository.apiRoutes,
        otpWitness: new PlatformNativeOtpWitness(channels),
      });
    this.clientSupport = new ClientSupportController({
      enabled: DistributionPolicy.current.verified,
      preferences: repository.preferences,
      channels,
      request: (distribution, versionCode) => repository.clientSupport(distribution, versionCode),
      clock,
    });
  }

  /** Starts everything that runs by itself, once. Whoever waits treats a failure as "start-up has ended". */
  initialize(): Promise<void> {
    return notYet();
  }

  // What the shop offers

  /** The shop's description of itself, as it was last read. */
  get bootstrap(): JsonObject {
    return {};
  }

  get bootstrapKnown(): boolean {
    return false;
  }

  get categories(): readonly Category[] {
    return [];
  }

  capability(_name: string): boolean {
    return false;
  }

  endpoint(_name: string): string | undefined {
    return undefined;
  }

  get directUpdateConfiguration(): DirectUpdateConfiguration {
    return new DirectUpdateConfiguration();
  }

  get contentDemandAvailable(): boolean {
    return false;
  }

  get contentDemand(): ContentDemandController {
    return notYet();
  }

  // The product list

  get query(): CatalogQuery {
    return CatalogQuery.all;
  }

  get products(): readonly Product[] {
    return [];
  }

  /** The rows, and while the next page is on its way those that are known of it. */
  get visibleCatalogProducts(): readonly Product[] {
    return [];
  }

  /** The rows belong to the present query, and there are some. */
  get hasCurrentListing(): boolean {
    return false;
  }

  get loading(): boolean {
    return false;
  }

  get loadingMore(): boolean {
    return false;
  }

  /** What is shown did not come from the shop just now. */
  get offline(): boolean {
    return false;
  }

  get hasMore(): boolean {
    return false;
  }

  /** How many products match, when the shop says so. */
  get total(): number | undefined {
    return undefined;
  }

  get loadedPages(): number {
    return 0;
  }

  get catalogMessage(): string | undefined {
    return undefined;
  }

  get filterUnavailable(): boolean {
    return false;
  }

  /** The rows were found on this phone, in an order of its own. */
  get localResults(): boolean {
    return false;
  }

  /** Products may be missing because not every photo could be judged. */
  get partialPhotoCoverage(): boolean {
    return false;
  }

  /** Nothing had a photo, so the list is shown without that filter. */
  get photoFallback(): boolean {
    return false;
  }

  /** As a grid, or as rows. */
  get grid(): boolean {
    return true;
  }

  toggleGrid(): void {
    notYet();
  }

  /** Reads the first page of a query, or of the present one. Never fails: flags and messages tell. */
  refresh(_next?: CatalogQuery): Promise<void> {
    return notYet();
  }

  loadMore(): Promise<void> {
    return notYet();
  }

  refreshHome(): Promise<void> {
    return notYet();
  }

  applyCatalogFilters(_query: CatalogQuery): Promise<void> {
    return notYet();
  }

  /** The newest copy of every product seen in this run. Changes in place: select single products. */
  get knownProducts(): ReadonlyMap<number, Product> {
    return new Map();
  }

  get featuredProducts(): readonly Product[] {
    return [];
  }

  get savedProducts(): readonly Product[] {
    return [];
  }

  /** Rises with every change that may concern all products. */
  readonly catalogChangeCount = new ValueNotifier(0);

  get connectionRetrying(): boolean {
    return false;
  }

  /** The shopper asks to look for the shop again and to renew what is on screen. */
  retryConnection(): Promise<ConnectionRetryOutcome> {
    return notYet();
  }

  retryOfflineCatalog(): Promise<void> {
    return notYet();
  }

  // Product pages

  /** The product with its details. `allowSummary` takes what a list has shown when the shop is out of reach. */
  loadProduct(
    _id: number,
    _options: { allowSummary?: boolean; forceRefresh?: boolean } = {},
  ): Promise<Product> {
    return notYet();
  }

  productRemoved(_id: number): boolean {
    return false;
  }

  productDetail(_id: number): Product | undefined {
    return undefined;
  }

  /** The product page on screen and what it shows. */
  get watchedPage(): { readonly page: object; readonly product: Product } | undefined {
    return undefined;
  }

  /** A product page is on screen, with a model chosen or not. Any object can stand for the page. */
  watchPdp(_page: object, _product: Product, _selected?: number): void {
    notYet();
  }

  unwatchPdp(_page: object): void {
    notYet();
  }

  retryPdp(): void {
    notYet();
  }

  modelsFor(_id: number): readonly Product[] | undefined {
    return undefined;
  }

  /** All models of the product are known. */
  modelsReady(_id: number): boolean {
    return false;
  }

  modelsFailed(_id: number): boolean {
    return false;
  }

  prepareCardModels(_product: Product): Promise<void> {
    return notYet();
  }

  /** Nothing when the product has no pinout. */
  loadProductPinout(_id: number): Promise<BoardPinout | undefined> {
    return notYet();
  }

  /** How far the shop has come with a new photo. */
  photoStage(_product: Product, _image: ProductImage | undefined): ProductPhotoStage | undefined {
    return undefined;
  }

  get pdpViewerPresenceAvailable(): boolean {
    return false;
  }

  presentPdpViewer(_page: object, _productId: number): void {
    notYet();
  }

  suspendPdpViewer(_page: object): void {
    notYet();
  }

  pdpViewerCounts(_productId: number): ViewerCounts | undefined {
    return undefined;
  }

  recordProductView(_product: Product): void {
    notYet();
  }

  get recentlyViewedProducts(): readonly Product[] {
    return [];
  }

  // Live events, inbox and push

  /** Rises when the live connection is back after a loss. */
  readonly reconnectRevision = new ValueNotifier(0);
  /** The shopper has opened a push message: the inbox should open. */
  readonly inboxOpenRequests = new Broadcast();
  readonly orderNotices = new Broadcast<ForegroundOrderNotice>();

  /** Rises with everything that happens to the account; 0 again for another one. */
  get accountEventRevision(): number {
    return 0;
  }

  /** Rises with every message of the support. */
  get messageRevision(): number {
    return 0;
  }

  /** Rises when the notifications should be read again. */
  get inboxRevision(): number {
    return 0;
  }

  readInbox(_path: string): Promise<JsonObject> {
    return notYet();
  }

  /** The push message that the shopper opened last; it is given once. */
  takeOpenedPush(): OpenedPush | undefined {
    return undefined;
  }

  get push(): PushController | undefined {
    return undefined;
  }

  get storyPush(): StoryPush | undefined {
    return undefined;
  }

  get catalogSubscription(): CatalogSubscription | undefined {
    return undefined;
  }

  get directReleasePush(): DirectReleasePush | undefined {
    return undefined;
  }

  get pushConsented(): boolean {
    return false;
  }

  /** The shopper has answered the question about order notices, with yes or no. */
  get hasOrderNotificationChoice(): boolean {
    return false;
  }

  setPushConsent(_enabled: boolean): Promise<void> {
    return notYet();
  }

  openOrderNotificationSettings(): Promise<boolean> {
    return notYet();
  }

  /** The stories of this moment; nothing when they can't be shown now. */
  readPublishedStories(): Promise<readonly JsonValue[] | undefined> {
    return notYet();
  }

  // Cart

  get cartLines(): ReadonlyMap<number, CartLine> {
    return new Map();
  }

  get cartCount(): number {
    return 0;
  }

  get cartTotal(): string {
    return '۰ تومان';
  }

  /** The empty text when the lines have several currencies, or none can be bought. */
  get cartTotalCurrency(): string {
    return 'IRT';
  }

  get canAddToCart(): boolean {
    return false;
  }

  /** Changes a line as far as stock allows; whether anything has changed. */
  setQuantity(_product: Product, _quantity: number): boolean {
    return false;
  }

  /** Gives the way back, which tells whether the lines have returned; nothing when the removal is refused. */
  removeCartItems(_ids: ReadonlySet<number>): (() => boolean) | undefined {
    return undefined;
  }

  get cartConflicts(): readonly JsonObject[] {
    return [];
  }

  resolveCartConflict(_keepLocal: boolean): Promise<void> {
    return notYet();
  }

  get cartSyncPending(): boolean {
    return false;
  }

  get cartSyncMessage(): string | undefined {
    return undefined;
  }

  cartSaveState(_productId: number): CollectionSaveState {
    return 'idle';
  }

  syncCart(): Promise<void> {
    return notYet();
  }

  /** The cart holds something of the signed-in account itself. */
  get hasPersonalCart(): boolean {
    return false;
  }

  get cartCheckoutReady(): boolean {
    return false;
  }

  checkoutRequest(_method: string, _path: string, _options?: { body?: JsonValue }): Promise<JsonObject> {
    return notYet();
  }

  // Favourites and comparison

  get favoriteIds(): ReadonlySet<number> {
    return new Set();
  }

  /** False when the shopper can't have favourites now. */
  setFavorite(_product: Product, _favorite: boolean): boolean {
    return false;
  }

  removeFavorites(_ids: Iterable<number>): void {
    notYet();
  }

  syncFavorites(): Promise<void> {
    return notYet();
  }

  favoriteSaveState(_productId: number): CollectionSaveState {
    return 'idle';
  }

  get legacyFavoriteCount(): number {
    return 0;
  }

  importLegacyFavorites(): Promise<boolean> {
    return notYet();
  }

  get comparisonIds(): readonly number[] {
    return [];
  }

  isComparing(_productId: number): boolean {
    return false;
  }

  /** False for a product that can't be compared, or when four are compared already. */
  addToComparison(_product: Product): boolean {
    return false;
  }

  removeFromComparison(_productId: number): void {
    notYet();
  }

  // The shopper's settings, tabs and the application's own life

  get reducedMotion(): boolean {
    return false;
  }

  get hapticsEnabled(): boolean {
    return true;
  }

  get audioEnabled(): boolean {
    return false;
  }

  get welcomed(): boolean {
    return false;
  }

  get navigationMode(): NavigationMode {
    return 'full';
  }

  /** Knows the keys "accessibility.reduced_motion", "feedback.haptics" and "feedback.audio". */
  setPreference(_key: string, _value: boolean): Promise<void> {
    return notYet();
  }

  setNavigationMode(_mode: string): Promise<void> {
    return notYet();
  }

  finishWelcome(): Promise<void> {
    return notYet();
  }

  /** Answers a touch with a cue, if the shopper wants cues. */
  feedback(_cue: ZvHaptic = 'select'): void {}

  get tab(): StoreTab {
    return 0;
  }

  selectTab(_index: StoreTab): void {
    notYet();
  }

  backToPreviousTab(): void {
    notYet();
  }

  get foreground(): boolean {
    return true;
  }

  /** Whether the application is in front; each return renews what may have changed. */
  lifecycle(_foreground: boolean): void {
    notYet();
  }

  /** Everything of the account must be at the shop before accounts are merged; fails with an `AuthFailure`. */
  prepareAccountMerge(): Promise<void> {
    return notYet();
  }
}

function notYet(): never {
  throw new StateError('Not available yet');
}
