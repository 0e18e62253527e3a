import type { AppState } from '../../app-state/app-state.ts';
import { Pages, type RouteOfPage } from '../../app-state/pages.ts';
import { StoreTab } from '../../app-state/store-tab.ts';
import { type Listenable, type Listener, ValueNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { ImageWarmup } from '../../data/images/image-warmup.ts';
import type { PublicImages } from '../../data/images/public-images.ts';
import type { ZvAppearance } from '../../design/theme/appearance.ts';
import type { ViewContext } from '../../design/view-context.ts';
import type { Product } from '../../domain/product.ts';
import { AutomationServer } from '../../features/automation/automation-server.ts';
import { closePages } from '../../features/keyboard/view/close-pages.ts';
import { BackgroundUpdateController } from '../../features/updates/background-update-controller.ts';
import { DistributionPolicy } from '../../features/updates/distribution-policy.ts';
import { UpdateEventSync } from '../../features/updates/update-event-sync.ts';
import { LandingShopPresence } from '../../features/website-hand-off/landing-shop-presence.ts';
import type { ApplicationState, Platform } from '../../platform/platform.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import { PageStackController } from '../../toolkit/pages/page-stack.ts';
import { AccountNotices } from './account-notices.ts';
import { DirectUpdates } from './direct-updates.ts';
import { Gates } from './gates.ts';
import { LauncherAppearance } from './launcher-appearance.ts';
import { LinkIntake } from './link-intake.ts';
import { StoryAlerts } from './story-alerts.ts';
import { UpdateEvents } from './update-events.ts';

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

/** How many products of the list have their photos fetched before the shopper gets there. */
const warmedRows = 24;

/** The state of the root screen: its pages, what lies over them, and everything that reaches the application from outside. */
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
  readonly landing = new LandingShopPresence();
  readonly automation = new AutomationServer();
  /** Only where the application updates itself. */
  readonly updateService: BackgroundUpdateController | undefined;
  readonly updates: DirectUpdates | undefined;
  readonly updateEvents: UpdateEvents | undefined;
  readonly gates: Gates;
  readonly links: LinkIntake;
  private readonly _stories: StoryAlerts;
  private readonly _notices: AccountNotices;
  private readonly _launcher: LauncherAppearance;
  private readonly _warmup: ImageWarmup;
  private _context: ViewContext | undefined;
  private _warmed: readonly (readonly Product[])[] = [];
  private _state: ApplicationState = 'resumed';

  constructor(parts: RootParts, { home, routeOf }: RootViews) {
    this.hub = parts.hub;
    this.platform = parts.platform;
    this.images = parts.images;
    this.appearance = parts.appearance;
    this.clock = parts.clock ?? systemClock;
    this.navigator = new PageStackController({ name: '/', view: () => home(this) });
    this.pages = new Pages(this.navigator, routeOf);
    const { directUpdates } = DistributionPolicy.current;
    this.updateService = directUpdates ? new BackgroundUpdateController(this.platform) : undefined;
    this.gates = new Gates(this);
    this.updates = this.updateService && new DirectUpdates(this, this.updateService);
    this.updateEvents = directUpdates
      ? new UpdateEvents(this, this.platform.preferences, new UpdateEventSync())
      : undefined;
    this.links = new LinkIntake(this);
    this._stories = new StoryAlerts(this);
    this._notices = new AccountNotices(this);
    this._launcher = new LauncherAppearance(this.appearance, this.channels);
    this._warmup = new ImageWarmup(this.images, () => this._context !== undefined, afterFrame);
  }

  get channels(): Platform['channels'] {
    return this.platform.channels;
  }

  /** On whose behalf messages are shown; none while the screen is not there. */
  get context(): ViewContext | undefined {
    return this._context;
  }

  /** The shopper is at rest on the front page: a moment to offer an update. */
  get isAtRest(): boolean {
    const { hub, automation, catalogDialog } = this;
    const isOnFrontPage = hub.welcomed && hub.tab === StoreTab.home && catalogDialog.value === undefined;
    return isOnFrontPage && !hub.loading && !hub.clientSupport.blocksStore && !automation.active;
  }

  /** The screen is there: everything begins to be heard. Gives the way to end that. */
  attach(context: ViewContext): () => void {
    this._context = context;
    const { hub, gates, navigator, appearance, platform } = this;
    const stops = [
      listen(appearance, this._launcher.sync),
      listen(navigator, gates.sync),
      listen(hub, gates.sync),
      listen(hub, this._notices.retire),
      listen(hub, this._stories.check),
      listen(hub, this._warmThumbnails),
      listen(hub.clientSupport, this._supportChanged),
      listen(platform.device, this._deviceChanged),
      listen(this.catalogDialog, gates.sync),
      ...this._attachUpdates(),
      hub.inboxOpenRequests.listen(this._notices.openInbox),
      hub.orderNotices.listen(this._notices.tell),
      this.automation.listen(this.channels),
    ];
    this._notices.openInbox();
    this._stories.check();
    afterFrame(() => {
      if (!this._context) return;
      void this._launcher.sync();
      this._warmThumbnails();
      void this.links.start();
    });
    return () => {
      this._context = undefined;
      for (const stop of stops) stop();
      this.links.stop();
      this._notices.dispose();
      this._warmup.dispose();
      void this.automation.disable();
    };
  }

  /** The search key: leaves the open pages and puts the shopper into the search field. */
  readonly search = (): void => {
    if (this.gates.isLocked || !closePages(this.navigator)) return;
    this.gates.revealStore();
    this.hub.selectTab(StoreTab.products);
    this.catalogDialog.value = 'focus-search';
  };

  private _attachUpdates(): readonly (() => void)[] {
    const { hub, updates, updateEvents } = this;
    if (!updates || !updateEvents) return [];
    updates.start();
    void updateEvents.configure();
    return [
      listen(updates.service, this._updatesChanged),
      listen(hub, updates.configure),
      listen(hub, updateEvents.configure),
      () => updates.service.dispose(),
      () => updateEvents.sync.dispose(),
    ];
  }

  private readonly _warmThumbnails = (): void => {
    const { featuredProducts, products } = this.hub;
    if (this._warmed[0] === featuredProducts && this._warmed[1] === products) return;
    this._warmed = [featuredProducts, products];
    const photos = [...featuredProducts, ...products.slice(0, warmedRows)].map(({ cardImage }) => cardImage);
    this._warmup.enqueue(photos.flatMap((photo) => (photo?.thumbnailUrl ? [photo.thumbnailUrl] : [])));
  };

  private readonly _supportChanged = (): void => {
    const { clientSupport } = this.hub;
    this.gates.sync();
    if (!this._context || clientSupport.blocksStore) return;
    this._stories.check();
    this._notices.openInbox();
    void this.links.openParked();
    this.updates?.openIfRequested();
    this.updateEvents?.tellLaunch();
  };

  private readonly _updatesChanged = (): void => {
    const wasLocked = this.gates.isLocked;
    this.gates.sync();
    this._stories.check();
    if (wasLocked && !this.gates.isLocked) this._notices.openInbox();
    this.updateEvents?.tellLaunch();
    void this.updateEvents?.sync.wake();
    this.updates?.openIfRequested();
  };

  private readonly _deviceChanged = (): void => {
    const { state } = this.platform.device;
    if (state === this._state) return;
    this._state = state;
    this.updateService?.lifecycle(state);
    this.hub.lifecycle(state === 'resumed');
    this._notices.retire();
    if (state !== 'resumed') {
      void this.automation.disable();
      return;
    }
    void this.updateService?.checkIfStale();
    this._stories.check();
    this.updateEvents?.tellLaunch();
    void this.updateEvents?.sync.wake();
  };
}

function listen(source: Listenable, listener: Listener): () => void {
  source.addListener(listener);
  return () => source.removeListener(listener);
}
