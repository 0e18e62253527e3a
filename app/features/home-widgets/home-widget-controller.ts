import { ChangeNotifier, type Listenable } from '../../base/change-notifier.ts';
import type { Clock, Timer } from '../../base/clock.ts';
import { Generation, type Run } from '../../base/generation.ts';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { sameItems } from '../../base/same-items.ts';
import type { Capability } from '../../data/capability.ts';
import type { CartLine } from '../../data/cart-line.ts';
import type { Product } from '../../domain/product.ts';
import { StoreRates } from '../../domain/store-rates.ts';
import { askPhone } from '../../platform/ask-phone.ts';
import type { WidgetData } from '../../platform/phone-methods.ts';
import type { Platform } from '../../platform/platform.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { type WidgetList, widgetLists } from './widget-list.ts';
import { WidgetRows } from './widget-rows.ts';

/** What the widgets need of the application's hub. */
interface Surroundings extends Listenable {
  readonly platform: Pick<Platform, 'channels'>;
  readonly auth: AuthController;
  readonly clientSupport: Listenable & { readonly blocksStore: boolean };
  readonly repository: { storeRates(): Promise<StoreRates | undefined> };
  readonly bootstrap: JsonObject;
  readonly featuredProducts: readonly Product[];
  readonly savedProducts: readonly Product[];
  readonly favoriteIds: ReadonlySet<number>;
  readonly cartLines: ReadonlyMap<number, CartLine>;
  readonly hasPersonalCart: boolean;
  /** Gives notice of changes that concern the whole catalog. */
  readonly catalogChangeCount: Listenable;
  readonly inboxRevision: number;
  capability(name: Capability): boolean;
  loadMoreFavorites(): Promise<void>;
  productRemoved(id: number): boolean;
  readInbox(path: string): Promise<JsonObject>;
}

/** Whose lists are shown: this account in this very session. */
interface Identity {
  readonly sessionId: string;
  readonly accountId: number;
}

const capabilities: Readonly<Record<WidgetList, readonly Capability[]>> = {
  orders: ['account_notifications', 'customer_orders'],
  favorites: ['cloud_favorites'],
  cart: ['cloud_cart'],
};

/**
 * Keeps the widgets on the phone's home screen as the application is. What belongs to the shopper is shown there
 * only after she has allowed it, and no longer than her session or this run of the application lasts.
 */
export class HomeWidgetController extends ChangeNotifier {
  readonly appState: Surroundings;
  private readonly _clock: Clock;
  private _availableLists: ReadonlySet<WidgetList> = new Set();
  private _enabledLists: ReadonlySet<WidgetList> = new Set();
  private _identity: Identity | undefined;
  /** When the session ends, as long as something of the shopper is shown. */
  private _expiry: number | undefined;
  private _expiryTimer: Timer | undefined;
  private readonly _ordersGeneration = new Generation();
  private readonly _ratesGeneration = new Generation();
  private _inboxRevision: number | undefined;
  private _orders: readonly string[] | undefined;
  private _rates: StoreRates | undefined;
  private _currencySource: JsonValue | undefined;
  /** The offers that `_products` were made of. */
  private _featured: readonly Product[] | undefined;
  private _products: NonNullable<WidgetData['products']> = [];
  /** What the phone was told last. */
  private _signature: string | undefined;

  constructor(appState: Surroundings) {
    super();
    this.appState = appState;
    this._clock = appState.auth.shopClock;
    for (const source of this._sources) source.addListener(this.sync);
    appState.catalogChangeCount.addListener(this._refreshRates);
    this.sync();
  }

  /** What the signed-in account may show. */
  get availableLists(): ReadonlySet<WidgetList> {
    return this._availableLists;
  }

  /** What the shopper has switched on. */
  get enabledLists(): ReadonlySet<WidgetList> {
    return this._enabledLists;
  }

  enabled(list: WidgetList): boolean {
    return this._enabledLists.has(list);
  }

  canShow(list: WidgetList): boolean {
    return this._availableLists.has(list);
  }

  /** Switches a list on or off; what the account may not show stays off. */
  choose(list: WidgetList, on: boolean): void {
    if (this.disposed) return;
    const enabled = new Set(this._enabledLists);
    if (on) {
      if (!this._identity || !isSame(this._identity, this._current) || !this.canShow(list)) return;
      enabled.add(list);
    } else enabled.delete(list);
    this._enabledLists = enabled;
    this.sync();
    this.notifyListeners();
  }

  /** Something that the widgets show, or who may see it, has perhaps changed. */
  readonly sync = (): void => {
    if (this.disposed) return;
    const current = this._current;
    const available = new Set(
      widgetLists.filter(
        (list) => current && capabilities[list].every((name) => this.appState.capability(name)),
      ),
    );
    const isOther = !isSame(current, this._identity);
    const hasChanged = isOther || !sameItems([...available], [...this._availableLists]);
    this._identity = current;
    this._availableLists = available;
    this._enabledLists = new Set([...this._enabledLists].filter((list) => !isOther && available.has(list)));
    this._followExpiry();
    this._followOrders(current);
    this._followCurrency();
    this._publish();
    if (hasChanged) this.notifyListeners();
  };

  /** The application is in front again: the phone may have lost what it knew, and the shop may have changed. */
  resumed(): void {
    this._signature = undefined;
    this._inboxRevision = undefined;
    this.sync();
    this._refreshRates();
  }

  override dispose(): void {
    if (this.disposed) return;
    super.dispose();
    this._expiryTimer?.cancel();
    for (const source of this._sources) source.removeListener(this.sync);
    this.appState.catalogChangeCount.removeListener(this._refreshRates);
    this._enabledLists = new Set();
    this._orders = undefined;
    this._identity = undefined;
    this._publish();
  }

  private get _sources(): readonly Listenable[] {
    const { appState } = this;
    return [appState, appState.auth, appState.clientSupport];
  }

  private get _current(): Identity | undefined {
    const { auth, clientSupport } = this.appState;
    const { sessionId, accountId, expiresAt } = auth;
    if (clientSupport.blocksStore || !auth.hasAccount || !auth.privateContextAllowed) return undefined;
    if (auth.accountSuspension || auth.mergeNeedsRecovery) return undefined;
    if (accountId < 1 || !sessionId || expiresAt === undefined || expiresAt <= this._clock.now()) {
      return undefined;
    }
    return { sessionId, accountId };
  }

  private _followExpiry(): void {
    const { hasAccount, expiresAt } = this.appState.auth;
    const expiry = this._enabledLists.size > 0 && hasAccount ? expiresAt : undefined;
    if (expiry === this._expiry) return;
    this._expiryTimer?.cancel();
    this._expiry = expiry;
    if (expiry === undefined) return;
    this._expiryTimer = this._clock.after(expiry - this._clock.now(), () => {
      // The shopper may have set the clock back meanwhile: then it is armed anew.
      this._expiry = undefined;
      this.sync();
    });
  }

  private _followOrders(current: Identity | undefined): void {
    if (!this.enabled('orders')) {
      this._ordersGeneration.end();
      this._inboxRevision = undefined;
      this._orders = undefined;
      return;
    }
    const { inboxRevision } = this.appState;
    if (inboxRevision === this._inboxRevision) return;
    this._inboxRevision = inboxRevision;
    void this._readOrders(current, this._ordersGeneration.next());
  }

  private async _readOrders(identity: Identity | undefined, run: Run): Promise<void> {
    let orders: readonly string[] | undefined;
    try {
      orders = WidgetRows.orders(await this.appState.readInbox('/account/notifications?limit=30'));
    } catch {
      // Without an answer no order is shown until the next one.
    }
    if (this.disposed || run.stale) return;
    if (isSame(identity, this._current)) this._orders = orders;
    this.sync();
  }

  private _followCurrency(): void {
    const { currency } = this.appState.bootstrap;
    if (currency === this._currencySource) return;
    this._currencySource = currency;
    this._ratesGeneration.end();
    this._rates = StoreRates.parse(currency);
  }

  private readonly _refreshRates = (): void => {
    if (this.disposed || this.appState.clientSupport.blocksStore) return;
    void this._readRates(this._ratesGeneration.next());
  };

  private async _readRates(run: Run): Promise<void> {
    // Those that are known stay when the shop does not answer.
    const rates = await this.appState.repository.storeRates().catch(() => undefined);
    if (this.disposed || run.stale || !rates) return;
    this._rates = rates;
    this._publish();
  }

  private _publish(): void {
    const data = this.appState.clientSupport.blocksStore
      ? {}
      : { ...this._publicData, ...this._personalData };
    const text = JSON.stringify(data);
    if (text === this._signature) return;
    this._signature = text;
    void this._replace(data, text);
  }

  private get _publicData(): WidgetData {
    // The hub gives notice far more often than its offers change.
    const { featuredProducts } = this.appState;
    if (featuredProducts !== this._featured) {
      this._featured = featuredProducts;
      this._products = WidgetRows.products(featuredProducts).map((product) => ({ ...product }));
    }
    return {
      ...(this._products.length > 0 && { products: this._products }),
      ...(this._rates && { rates: WidgetRows.rates(this._rates) }),
    };
  }

  private get _personalData(): WidgetData {
    const { appState, _identity: identity, _expiry: expiresAt, _orders: orders } = this;
    const isShown = this._enabledLists.size > 0 && identity && isSame(identity, this._current);
    if (!isShown || expiresAt === undefined) return {};
    const { savedProducts, cartLines, hasPersonalCart } = appState;
    const isThere = ({ id }: Product) => !appState.productRemoved(id);
    // Nobody may have looked at them in the application yet.
    if (this.enabled('favorites') && savedProducts.length === 0 && appState.favoriteIds.size > 0) {
      void appState.loadMoreFavorites();
    }
    return {
      expiresAt,
      ...(this.enabled('orders') && orders && { orders }),
      ...(this.enabled('favorites') && { favorites: WidgetRows.favorites(savedProducts.filter(isThere)) }),
      // A cart that was filled before the sign-in may be somebody else's.
      ...(this.enabled('cart') &&
        (hasPersonalCart || cartLines.size === 0) && {
          cart: WidgetRows.cart([...cartLines.values()].filter(({ product }) => isThere(product))),
        }),
    };
  }

  private async _replace(data: WidgetData, text: string): Promise<void> {
    const answer = await askPhone(this.appState.platform.channels, 'zelvora/home_widgets', 'replace', data);
    // What the phone did not take is sent again with the next news.
    if (answer !== true && this._signature === text) this._signature = undefined;
  }
}

function isSame(a: Identity | undefined, b: Identity | undefined): boolean {
  return a?.sessionId === b?.sessionId && a?.accountId === b?.accountId;
}
