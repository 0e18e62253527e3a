import type { AppState } from '../../../app-state/app-state.ts';
import { StoreTab } from '../../../app-state/store-tab.ts';
import type { Deferred } from '../../../base/deferred.ts';
import type { Category } from '../../../domain/category.ts';
import type { Product } from '../../../domain/product.ts';
import type { PageStackController, StackObserver } from '../../../toolkit/pages/page-stack.ts';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';
import { categoryPath, productPath } from '../../links/page-paths.ts';
import { PwaRoute } from '../../links/pwa-route.ts';
import { MiniAppBrowserHistory } from '../mini-app-browser-history.ts';

interface ShownTab {
  readonly categories?: readonly Category[];
  readonly category?: Category | undefined;
  readonly search?: string;
}

type Hub = Pick<AppState, 'tab' | 'categories' | 'query' | 'addListener'>;

const known = new WeakMap<Hub, PwaNavigation>();

/** Keeps the address of the shop's web application for every page and tab, where an address bar can show it. */
export class PwaNavigation implements StackObserver {
  readonly history = new MiniAppBrowserHistory();
  readonly locations = new Map<StackRoute, string>();
  tabLocation = '/';
  /** A page that could not be shown, and is explained in a dialog meanwhile. */
  pendingDialog: { readonly route: PwaRoute; readonly done: Deferred<void> } | undefined;
  private readonly _stack: PageStackController;

  constructor(hub: Hub, stack: PageStackController) {
    this._stack = stack;
    known.set(hub, this);
    stack.observe(this);
    hub.addListener(() => {
      const { tab, categories, query } = hub;
      const category = categories.find(({ id }) => id === query.category);
      this.showTab(tab, { categories, category, search: query.search });
    });
  }

  /** Nothing on a phone, where no address is shown. */
  static of(hub: Hub): PwaNavigation | undefined {
    return known.get(hub);
  }

  /** Of the topmost page that has an address, else of the tab below all pages. */
  get location(): string {
    const shown = this._stack.routes.findLast((route) => this.locations.has(route));
    return (shown && this.locations.get(shown)) ?? this.tabLocation;
  }

  showTab(tab: StoreTab, shown: ShownTab = {}): void {
    const before = this.location;
    this.tabLocation = tabPath(tab, shown);
    if (this.location !== before) this.history.browser.push(this.location);
  }

  /** The page has turned to something else. */
  replacePage(route: StackRoute, path: string): void {
    const next = this.locations.has(route) ? PwaRoute.parse(path)?.path : undefined;
    if (next === undefined || next === this.locations.get(route)) return;
    this.locations.set(route, next);
    if (route === this._stack.top) this.history.browser.replace(next);
  }

  replaceProduct(route: StackRoute, product: Product): void {
    const path = productPath(product);
    if (path !== undefined) this.replacePage(route, path);
  }

  /** What was said to be missing can be seen now. */
  dismissUnavailableDialog(fragment?: string): void {
    const { pendingDialog: pending, history } = this;
    if (!pending || pending.route.fragment !== fragment || pending.route.location !== history.location)
      return;
    this.pendingDialog = undefined;
    pending.done.resolve();
    history.browser.back();
  }

  pushed(route: StackRoute): void {
    const { name } = route;
    if (name === undefined || name === '/') return;
    // A section of what is shown already.
    const path = name.startsWith('#') ? `${this.location.replace(/#.*$/, '')}${name}` : name;
    const location = PwaRoute.parse(path)?.location;
    if (location !== undefined) this.locations.set(route, location);
  }

  popped(route: StackRoute): void {
    this.locations.delete(route);
  }

  removed(route: StackRoute): void {
    this.locations.delete(route);
  }

  replaced(route: StackRoute, old: StackRoute): void {
    this.locations.delete(old);
    this.pushed(route);
  }
}

function tabPath(tab: StoreTab, { categories = [], category, search = '' }: ShownTab): string {
  switch (tab) {
    case StoreTab.products:
      return PwaRoute.searchPath((category && categoryPath(category, categories)) ?? '/shop/', search);
    case StoreTab.favorites:
      return '/favorites/';
    case StoreTab.cart:
      return '/cart/';
    case StoreTab.account:
      return '/my-account/';
    default:
      return '/';
  }
}
