import type { AppState } from '../../../app-state/app-state.ts';
import type { Page } from '../../../app-state/page.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { StateError } from '../../../base/errors.ts';
import { Generation } from '../../../base/generation.ts';
import { intValue } from '../../../base/json.ts';
import { isPassing } from '../../../data/shop-failures.ts';
import { CatalogQuery } from '../../../domain/catalog-query.ts';
import type { Product } from '../../../domain/product.ts';
import { StoreLink, type StoreLinkKind } from '../../../domain/store-link.ts';
import { checkOffer, LinkNotice, ownPage } from './own-page.ts';
import { resolveProductCode } from './resolve-product-code.ts';

type TabKind = 'home' | 'shop' | 'favorites' | 'cart' | 'account' | 'category';
type ProductKind = 'product' | 'productId' | 'productCode';

/** What the link's own page shows until it gives way; `retry` tells whether another attempt makes sense. */
export type OpeningState =
  | { readonly phase: 'loading' }
  | { readonly phase: 'ended'; readonly message: string; readonly retry: boolean };

/** The page that waits for its destination. */
export interface LinkPage {
  /** It is there, and nothing lies over it. */
  readonly isCurrent: boolean;
  close(): void;
  replace(page: Page): void;
  /** Leads to a tab, which lies below this page and perhaps others. */
  showTab(tab: StoreTab): void;
  /** Opens the sign-in page and waits until it has closed. */
  signIn(): Promise<void>;
  /** The cart is to be seen: for callers that have a way of their own. */
  openCart?: (() => void) | undefined;
}

const failed = 'این صفحه فعلاً در دسترس نیست. اتصال را بررسی کنید و دوباره تلاش کنید.';

/**
 * Resolves a deep link into the store: asks the shop where it leads, and has the shopper sign in where that is needed.
 */
export class StoreLinkOpening extends ChangeNotifier {
  isCutOff = false;
  private readonly _hub: AppState;
  private readonly _link: StoreLink;
  private readonly _page: LinkPage;
  private readonly _runs = new Generation();
  private _state: OpeningState = { phase: 'loading' };
  /** The last attempt has ended while another page lay over this one, and nothing came of it. */
  private _wasCovered = false;

  constructor(hub: AppState, link: StoreLink, page: LinkPage) {
    super();
    this._hub = hub;
    this._link = link;
    this._page = page;
  }

  get state(): OpeningState {
    return this._state;
  }

  heal(): Promise<void> {
    return this.open({ quietly: true });
  }

  /** `quietly` leaves in sight why there is no page until there is one. */
  async open({ quietly = false } = {}): Promise<void> {
    const run = this._runs.next();
    const isCurrent = () => !run.stale && this._page.isCurrent;
    this._wasCovered = false;
    this.isCutOff = false;
    if (!quietly) this._show({ phase: 'loading' });
    try {
      const destination = await this._find(isCurrent);
      if (!isCurrent()) {
        this._wasCovered ||= !run.stale;
        return;
      }
      if (destination === undefined) this._page.close();
      else if (typeof destination === 'number') this._page.showTab(destination);
      else this._page.replace(destination);
    } catch (error) {
      if (!isCurrent()) {
        this._wasCovered ||= !run.stale;
        return;
      }
      this.isCutOff = isPassing(error) || !this._hub.bootstrapKnown;
      const notice = error instanceof LinkNotice ? error : new LinkNotice(failed, true);
      this._show({ phase: 'ended', message: notice.message, retry: notice.retry });
    }
  }

  /** The page is on top again: what came to nothing meanwhile begins anew. */
  uncovered(): void {
    if (this._wasCovered) void this.open();
  }

  /** Leaves for the product list. */
  browse(): void {
    this._page.showTab(StoreTab.products);
  }

  /** Nothing when the shopper doesn't sign in, or when nobody waits any more. */
  private async _find(isCurrent: () => boolean): Promise<Page | StoreTab | undefined> {
    const { kind } = this._link;
    switch (kind) {
      case 'product':
      case 'productId':
      case 'productCode': {
        const product = await this._findProduct(kind, isCurrent);
        return product && { kind: 'product', products: [product] };
      }
      case 'category':
        return this._openCategory(isCurrent);
      case 'home':
      case 'shop':
      case 'favorites':
      case 'cart':
      case 'account':
        throw new StateError('Unsupported page');
      default:
        return this._findPage(kind, isCurrent);
    }
  }

  private async _findProduct(kind: ProductKind, isCurrent: () => boolean): Promise<Product | undefined> {
    const { _hub: hub, _link: link } = this;
    const load = (id: number) => hub.loadProduct(id, { allowSummary: false });
    if (kind === 'productId') return load(link.productId ?? 0);
    if (kind === 'productCode') {
      const code = link.code ?? '';
      const { products } = await hub.repository.products(new CatalogQuery({ search: code }), 1);
      return isCurrent() ? resolveProductCode(products, code, load) : undefined;
    }
    const answer = await hub.repository.resolveLink(link);
    if (!isCurrent()) return undefined;
    const product = await load(intValue(answer.id));
    if (!StoreLink.samePage(product.link, link.uri.toString())) throw new StateError('Product URL changed');
    return product;
  }

  private async _openCategory(isCurrent: () => boolean): Promise<StoreTab | undefined> {
    const { _hub: hub, _link: link } = this;
    const answer = await hub.repository.resolveLink(link);
    if (!isCurrent()) return undefined;
    hub.selectTab(StoreTab.products);
    await hub.refresh(new CatalogQuery({ search: link.query, category: intValue(answer.id) }));
    return StoreTab.products;
  }

  private async _findPage(
    kind: Exclude<StoreLinkKind, TabKind | ProductKind>,
    isCurrent: () => boolean,
  ): Promise<Page | StoreTab | undefined> {
    const { _hub: hub, _link: link } = this;
    const { auth } = hub;
    await hub.ensureBootstrap();
    if (!isCurrent()) return undefined;
    checkOffer(hub, link);
    if (link.private && !(await this._isSignedIn(isCurrent))) return undefined;
    switch (kind) {
      case 'checkout':
        return this._prepareCheckout(isCurrent);
      case 'login':
        if (!hub.capability('native_auth')) throw new StateError('Login unavailable');
        await auth.restoreIfNeeded();
        if (!isCurrent()) return undefined;
        hub.selectTab(StoreTab.account);
        return auth.hasAccount || auth.isMiniApp ? StoreTab.account : { kind };
      default:
        return ownPage(hub, kind, link);
    }
  }

  /** Asks the shopper to sign in when nobody is. */
  private async _isSignedIn(isCurrent: () => boolean): Promise<boolean> {
    const { auth } = this._hub;
    const offersSignIn = !auth.isMiniApp && this._hub.capability('native_auth');
    if (offersSignIn) await auth.restoreIfNeeded();
    if (!isCurrent()) return false;
    if (auth.hasAccount) return true;
    if (!offersSignIn) throw new StateError('Login unavailable');
    await this._page.signIn();
    return isCurrent() && auth.hasAccount;
  }

  private async _prepareCheckout(isCurrent: () => boolean): Promise<Page | StoreTab | undefined> {
    const { _hub: hub, _page: page } = this;
    const session = hub.auth.sessionIdentity;
    if (!hub.capability('native_checkout')) throw new StateError('Checkout unavailable');
    await hub.syncCart();
    if (!isCurrent()) return undefined;
    const isSameSession = hub.auth.hasAccount && hub.auth.sessionIdentity === session;
    if (!isSameSession) throw new StateError('Checkout session changed');
    if (hub.cartCheckoutReady) return { kind: 'checkout' };
    page.openCart?.();
    return StoreTab.cart;
  }

  private _show(state: OpeningState): void {
    this._state = state;
    this.notifyListeners();
  }
}
