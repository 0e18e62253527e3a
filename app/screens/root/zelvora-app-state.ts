import type { AppState } from '../../app-state/app-state.ts';
import { Pages, type RouteOfPage } from '../../app-state/pages.ts';
import { StoreTab } from '../../app-state/store-tab.ts';
import { ValueNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import type { PublicImages } from '../../data/images/public-images.ts';
import type { ZvAppearance } from '../../design/theme/appearance.ts';
import type { ViewContext } from '../../design/view-context.ts';
import { closePages } from '../../features/keyboard/view/close-pages.ts';
import type { Platform } from '../../platform/platform.ts';
import { PageStackController } from '../../toolkit/pages/page-stack.ts';
import { Gates } from './gates.ts';
import type { RootServices } from './root-services.ts';

export interface RootParts {
  readonly hub: AppState;
  readonly platform: Platform;
  readonly images: PublicImages;
  readonly appearance: ZvAppearance;
  readonly clock?: Clock;
}

/** Draws what the page stack shows. */
export interface RootViews {
  /** The first page. */
  readonly home: (root: ZelvoraAppState) => unknown;
  readonly routeOf: RouteOfPage;
}

/** The state of the root screen: its pages and what lies over them. */
export class ZelvoraAppState {
  readonly hub: AppState;
  readonly platform: Platform;
  readonly images: PublicImages;
  readonly appearance: ZvAppearance;
  readonly clock: Clock;
  readonly navigator: PageStackController;
  readonly pages: Pages;
  /** Asks the store to open one of its dialogs; it takes the wish and clears it. */
  readonly catalogDialog = new ValueNotifier<string | undefined>(undefined);
  readonly gates: Gates;
  /** Come a little later than the first page. */
  readonly services = new ValueNotifier<RootServices | undefined>(undefined);
  private _context: ViewContext | undefined;
  private _stopServices: (() => void) | undefined;

  constructor(parts: RootParts, { home, routeOf }: RootViews) {
    this.hub = parts.hub;
    this.platform = parts.platform;
    this.images = parts.images;
    this.appearance = parts.appearance;
    this.clock = parts.clock ?? systemClock;
    this.navigator = new PageStackController({ name: '/', view: () => home(this) });
    this.pages = new Pages(this.navigator, routeOf);
    this.gates = new Gates(this);
  }

  /** On whose behalf messages are shown; none while the screen is not there. */
  get context(): ViewContext | undefined {
    return this._context;
  }

  get automation(): RootServices['automation'] | undefined {
    return this.services.value?.automation;
  }

  get updateService(): RootServices['updateService'] {
    return this.services.value?.updateService;
  }

  /** The shopper is at rest on the front page: a moment to offer an update. */
  get isAtRest(): boolean {
    const { hub, automation, catalogDialog } = this;
    const isOnFrontPage =
      hub.settings.welcomed && hub.tab === StoreTab.home && catalogDialog.value === undefined;
    return isOnFrontPage && !hub.loading && !hub.clientSupport.blocksStore && !automation?.active;
  }

  /** Called when the screen is there. Returns the function for when it goes. */
  attach(context: ViewContext): () => void {
    const { hub, gates, navigator } = this;
    this._context = context;
    const sources = [navigator, hub, hub.clientSupport, this.catalogDialog];
    for (const source of sources) source.addListener(gates.sync);
    this._startServices();
    return () => {
      this._context = undefined;
      for (const source of sources) source.removeListener(gates.sync);
      this._stopServices?.();
      this._stopServices = undefined;
    };
  }

  /** Takes in what works behind the pages. */
  serve(services: RootServices): void {
    this.services.value = services;
    this._startServices();
    this.gates.sync();
  }

  /** The search key: leaves the open pages and puts the shopper into the search field. */
  readonly search = (): void => {
    if (this.gates.isLocked || !closePages(this.navigator)) return;
    this.gates.revealStore();
    this.hub.selectTab(StoreTab.products);
    this.catalogDialog.value = 'focus-search';
  };

  private _startServices(): void {
    if (this._context) this._stopServices ??= this.services.value?.attach();
  }
}
