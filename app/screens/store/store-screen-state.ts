import type { AppState } from '../../app-state/app-state.ts';
import type { AccountPage } from '../../app-state/page.ts';
import type { PageContext } from '../../app-state/page-context.ts';
import { StoreTab } from '../../app-state/store-tab.ts';
import type { ValueNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { ZvToast } from '../../design/toasts/toast.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import type { Category } from '../../domain/category.ts';
import type { Product } from '../../domain/product.ts';
import type { StoreLink } from '../../domain/store-link.ts';
import { openPrivate } from '../../features/sign-in/view/open-private.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import { ListPosition } from '../../toolkit/lists/list-position.ts';
import { ScrollPosition } from '../../toolkit/lists/scroll-position.ts';
import { CatalogSearch } from './catalog/catalog-search.ts';
import { catalogProductTransition } from './catalog-product-transition.ts';
import { CatalogReturn } from './catalog-return.ts';
import { ProductSelection } from './product-list/product-selection.ts';

export interface StoreScreenParts {
  readonly hub: AppState;
  /** A dialog that somebody wishes to see; the store takes its own wishes and clears them. */
  readonly catalogDialog: ValueNotifier<string | undefined>;
  /** The store's own page. */
  readonly context: PageContext;
  /** Has the camera read the code of a product. */
  readonly scanProductQr: () => Promise<StoreLink | undefined>;
  readonly clock?: Clock;
}

export interface OpenProductOptions {
  /** Where the product page begins, such as "models". */
  readonly dialog?: string;
  /** The list that the product came from, to which the shopper returns. */
  readonly origin?: CatalogReturn;
  /** The products as their cards show them, where a chosen model stands for one in the list. */
  readonly sourceCards?: readonly Product[];
}

/** View model of the store screen, and all that leads out of it. */
export class StoreScreenState {
  readonly hub: AppState;
  readonly context: PageContext;
  readonly selection = new ProductSelection();
  readonly search: CatalogSearch;
  readonly homeList = new ListPosition({ name: 'home' });
  readonly productsList = new ListPosition({ name: 'explore' });
  readonly favoritesList = new ListPosition();
  /** The products tab's categories, which a search takes away for a while. */
  readonly categoryRail = new ScrollPosition('horizontal');
  readonly homeReturn = new CatalogReturn(this.homeList);
  readonly productsReturn = new CatalogReturn(this.productsList);
  readonly favoritesReturn = new CatalogReturn(this.favoritesList);
  private readonly _parts: StoreScreenParts;
  /** The wishes of `catalogDialog` that are the store's own. */
  private readonly _dialogs: ReadonlyMap<string | undefined, () => void> = new Map([
    ['categories', () => this.openCategories()],
    ['filters', () => this.openFilters()],
    ['focus-search', () => this.openSearch()],
  ]);
  private _listing: string;
  private _scanning = false;
  private _retry: Promise<void> | undefined;

  constructor(parts: StoreScreenParts) {
    this._parts = parts;
    this.hub = parts.hub;
    this.context = parts.context;
    this._listing = this.hub.query.key;
    this.search = new CatalogSearch(this.hub, parts.clock ?? systemClock, () => this.selection.clear());
  }

  /** Begins to follow the hub and the wishes for dialogs. Returns the function that stops it. */
  attach(): () => void {
    const { hub } = this;
    const { catalogDialog } = this._parts;
    hub.addListener(this._hubChanged);
    catalogDialog.addListener(this._consumeCatalogDialog);
    this._hubChanged();
    this._consumeCatalogDialog();
    return () => {
      hub.removeListener(this._hubChanged);
      catalogDialog.removeListener(this._consumeCatalogDialog);
      this.search.stop();
    };
  }

  selectTab(tab: StoreTab): void {
    if (tab !== this.hub.tab) this.hub.feedback();
    this.hub.selectTab(tab);
  }

  /** Opens the products of a category, of a search, or all of them. On the products tab, sort and filters stay. */
  browse({ category, term = '' }: { category?: Category; term?: string } = {}): void {
    const { hub } = this;
    this.search.put(term);
    const wasThere = hub.tab === StoreTab.products;
    hub.selectTab(StoreTab.products);
    hub.feedback();
    this.selection.clear();
    const place = { search: term, ...(category && { category: category.id }) };
    const next = wasThere
      ? hub.query.copyWith({ ...place, clearCategory: !category })
      : new CatalogQuery(place);
    void hub.refresh(next);
  }

  openProduct(
    product: Product,
    products: readonly Product[],
    { dialog, origin, sourceCards = products }: OpenProductOptions = {},
  ): void {
    const { context } = this;
    this.hub.feedback();
    const ids = sourceCards.map(({ id }) => id);
    const initialIndex = products.findIndex(({ id }) => id === product.id);
    const follow = (index: number) => {
      const id = ids[index];
      if (id !== undefined) origin?.follow(id);
    };
    follow(initialIndex);
    const isAnimated = !this.hub.settings.reducedMotion && context.device?.settings.reducedMotion !== true;
    const page = context.pages.open(
      {
        kind: 'product',
        products: products.length > 0 ? [...products] : [product],
        initialIndex: Math.max(0, initialIndex),
        initialSection: dialog,
        follow: origin && follow,
      },
      origin && { transition: catalogProductTransition(origin) },
    );
    if (!origin) return;
    void page.closed.then(() => {
      if (context.mounted) origin.returned(isAnimated && context.isCurrent);
    });
  }

  /** Leads into the search field of the products tab. */
  openSearch(): void {
    this.search.put(this.hub.query.search);
    this.selectTab(StoreTab.products);
    afterFrame(() => {
      if (!this.context.mounted) return;
      this.productsList.jumpTo(0);
      this.search.focus();
    });
  }

  openCategories(): void {
    this.search.askNow();
    this.context.pages.open({
      kind: 'categories',
      onChoose: (category) => {
        const { tab, query } = this.hub;
        // A search goes on in the category.
        this.browse({ category, ...(tab === StoreTab.products && { term: query.search }) });
      },
    });
  }

  openFilters(): void {
    this.search.askNow();
    this.context.pages.open({ kind: 'filters', onApply: (query) => this.showFiltered(query) });
  }

  /** Shows the products as the shopper has chosen them, from whatever tab. */
  showFiltered(query: CatalogQuery): void {
    this.selectTab(StoreTab.products);
    void this.hub.applyCatalogFilters(query);
  }

  openRates(): void {
    this.context.pages.open({ kind: 'rates' });
  }

  openPrivate(page: AccountPage): void {
    void openPrivate(this.context, this.hub, page, 'برای ثبت درخواست، ورود به حساب لازم است.');
  }

  async scan(): Promise<void> {
    if (this._scanning) return;
    const { context, scanProductQr } = this._parts;
    this._scanning = true;
    try {
      this.search.input?.blur();
      const link = await scanProductQr();
      if (link && context.isCurrent) await context.pages.open({ kind: 'storeLink', link }).closed;
    } finally {
      this._scanning = false;
    }
  }

  /** Looks for the shop again and says how it went. */
  retryConnection(): Promise<void> {
    this._retry ??= this._retryOnce().finally(() => {
      this._retry = undefined;
    });
    return this._retry;
  }

  private async _retryOnce(): Promise<void> {
    const { context, hub } = this;
    const toast = ZvToast.show(context, 'در حال بررسی اتصال و تازه‌سازی این صفحه…', {
      kind: 'loading',
      key: 'connection-retry',
    });
    const outcome = await hub.retryConnection().catch(() => 'failed' as const);
    if (!context.mounted || outcome === 'superseded') toast?.dismiss();
    else if (outcome === 'refreshed') toast?.update('اطلاعات این صفحه تازه شد.', 'success');
    else if (outcome === 'stillOffline')
      toast?.update('بازخوانی این صفحه کامل نشد. اطلاعات قبلی همچنان در دسترس است.', 'warning');
    else toast?.update('بازخوانی این صفحه کامل نشد. دوباره تلاش کنید.', 'warning');
  }

  private readonly _hubChanged = (): void => {
    const { query } = this.hub;
    this.search.syncSearch();
    // Another listing begins at its top.
    if (query.key !== this._listing) {
      this._listing = query.key;
      this.productsList.jumpTo(0);
    }
  };

  private readonly _consumeCatalogDialog = (): void => {
    const { catalogDialog, context } = this._parts;
    const open = this._dialogs.get(catalogDialog.value);
    if (!open) return;
    catalogDialog.value = undefined;
    afterFrame(() => {
      if (context.isCurrent) open();
    });
  };
}
