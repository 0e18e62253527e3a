/*
 * Builds the services of the root screen and connects them with the hub, the device and the gates
 * for as long as the screen is attached. The constructor only creates them; `attach` adds the
 * listeners, catches up on what happened before, and leaves the links and image warmup to the time
 * after the first frame. From then on, changes of support, updates and device state decide when
 * waiting notices, links and update prompts are taken up. The function that `attach` returns
 * undoes all this.
 */
import type { AppState } from '../../app-state/app-state.ts';
import type { Pages } from '../../app-state/pages.ts';
import { StoreTab } from '../../app-state/store-tab.ts';
import type { Listenable, Listener, ValueNotifier } from '../../base/change-notifier.ts';
import type { Clock } from '../../base/clock.ts';
import { ImageWarmup } from '../../data/images/image-warmup.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import type { ViewContext } from '../../design/view-context.ts';
import type { Product } from '../../domain/product.ts';
import { AndroidBackgroundUpdateBridge } from '../../features/updates/android-background-update-bridge.ts';
import { BackgroundUpdateController } from '../../features/updates/background-update-controller.ts';
import { DistributionPolicy } from '../../features/updates/distribution-policy.ts';
import { UpdateEventApi } from '../../features/updates/update-event-api.ts';
import { AndroidUpdateEventJournal } from '../../features/updates/update-event-journal.ts';
import { UpdateEventSync } from '../../features/updates/update-event-sync.ts';
import { LandingShopFrame } from '../../features/website-hand-off/landing-shop-frame.ts';
import { openLandingShopPeer } from '../../features/website-hand-off/landing-shop-peer.ts';
import { LandingShopPresence } from '../../features/website-hand-off/landing-shop-presence.ts';
import type { ApplicationState, Platform } from '../../platform/platform.ts';
import { afterFrame } from '../../toolkit/frames.ts';
import type { PageStackController } from '../../toolkit/pages/page-stack.ts';
import { AccountNotices } from './account-notices.ts';
import { AutomationSession } from './automation-session.ts';
import { DirectUpdates } from './direct-updates.ts';
import type { Gates } from './gates.ts';
import { LauncherAppearance } from './launcher-appearance.ts';
import { LinkIntake } from './link-intake.ts';
import { StoryAlerts } from './story-alerts.ts';
import { UpdateEvents } from './update-events.ts';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** How many products of the list have their photos fetched before the shopper gets there. */
const warmedRows = 24;

/**
 * Services of the root screen: links, notices, updates, automation. They are loaded with the whole hub, behind the
 * first screen, so that whatever is added here does not slow the start.
 */
export class RootServices {
  readonly hub: AppState;
  readonly pages: Pages;
  readonly navigator: PageStackController;
  readonly gates: Gates;
  readonly clock: Clock;
  readonly channels: Platform['channels'];
  readonly catalogDialog: ValueNotifier<string | undefined>;
  readonly landing: LandingShopPresence;
  readonly automation: AutomationSession;
  /** Only where the application updates itself. */
  readonly updateService: Readonly<BackgroundUpdateController> | undefined;
  readonly updates: DirectUpdates | undefined;
  readonly updateEvents: UpdateEvents | undefined;
  readonly links: LinkIntake;
  readonly notices: AccountNotices;
  private readonly _landingFrame: LandingShopFrame;
  private readonly _root: ZelvoraAppState;
  private readonly _stories: StoryAlerts;
  private readonly _launcher: LauncherAppearance;
  private readonly _warmup: ImageWarmup;
  /**
   * The featured and listed products last handed to the warmup, compared by identity.
   */
  private _warmed: readonly (readonly Product[])[] = [];
  /**
   * The device state last acted on. Beginning with `resumed` means that a screen attached in the
   * foreground causes no lifecycle call.
   */
  private _state: ApplicationState = 'resumed';

  constructor(root: ZelvoraAppState) {
    const { platform } = root;
    this._root = root;
    // Several services below receive `this` and may read these fields at once, so they are
    // assigned first.
    this.hub = root.hub;
    this.pages = root.pages;
    this.navigator = root.navigator;
    this.gates = root.gates;
    this.clock = root.clock;
    this.channels = platform.channels;
    this.catalogDialog = root.catalogDialog;
    const { directUpdates } = DistributionPolicy.current;
    // Without direct updates this and the two fields after it stay undefined, which is why they
    // are called with `?.` elsewhere.
    this.updateService = directUpdates ? new BackgroundUpdateController(platform, root.clock) : undefined;
    this.updates = this.updateService && new DirectUpdates(this, this.updateService);
    this.updateEvents = directUpdates
      ? new UpdateEvents(this, platform.preferences, this._createEventSync())
      : undefined;
    this.automation = new AutomationSession(root);
    // The sockets are looked up when a connection is opened, not here.
    this.landing = new LandingShopPresence(() => openLandingShopPeer(platform.sockets), root.clock);
    this._landingFrame = new LandingShopFrame(this.landing, {
      device: platform.device,
      navigator: root.navigator,
      visible: this._showsShopList,
    });
    this.links = new LinkIntake(this);
    this._stories = new StoryAlerts(this);
    this.notices = new AccountNotices(this);
    this._launcher = new LauncherAppearance(root.appearance, this.channels);
    // The warmup can ask whether the screen is still there and gets the frame scheduler to space
    // its work.
    this._warmup = new ImageWarmup(root.images, () => this.context !== undefined, afterFrame);
  }

  private _createEventSync(): UpdateEventSync {
    const { hub, clock, channels } = this;
    const { apiRoutes, http } = hub.repository;
    return new UpdateEventSync(
      new UpdateEventApi(apiRoutes, shopOrigin.toString(), http, clock),
      () => this.updateEvents?.maySend ?? false,
      () => this.updateEvents?.mayRecordLaunch ?? false,
      { journal: new AndroidUpdateEventJournal(new AndroidBackgroundUpdateBridge(channels), clock), clock },
    );
  }

  /** On whose behalf messages are shown; none while the screen is not there. */
  get context(): ViewContext | undefined {
    return this._root.context;
  }

  /** Starts everything, now that the screen is there. Returns the function that ends it. */
  attach(): () => void {
    const { hub } = this;
    const { appearance, platform } = this._root;
    // Each entry undoes one subscription. The handlers are passed without their objects, so they
    // have to be arrow function fields like `sync` of the launcher.
    const stops = [
      listen(appearance, this._launcher.sync),
      listen(hub, this.notices.retire),
      listen(hub.ordersInSight, this.notices.retire),
      listen(hub, this._warmThumbnails),
      listen(hub.clientSupport, this._supportChanged),
      listen(platform.device, this._deviceChanged),
      listen(platform.device, this._landingFrame.check),
      listen(this.gates, this._landingFrame.check),
      listen(this.gates, this._stories.check),
      ...this._attachUpdates(),
      hub.inboxOpenRequests.listen(this.notices.openInbox),
      hub.orderNotices.listen(this.notices.tell),
      this.automation.listen(this.channels),
    ];
    // The listeners tell only of later changes, so the present state is dealt with by hand: a
    // device that is already in the background, a request for the inbox and waiting stories.
    this._deviceChanged();
    this.notices.openInbox();
    this._stories.check();
    afterFrame(() => {
      // The screen may have gone before the frame came; starting the links then would leave a
      // listener that nobody stops.
      if (!this.context) return;
      void this._launcher.sync();
      this._warmThumbnails();
      void this.links.start();
    });
    return () => {
      // The listeners go first, so that nothing below can set off the handlers of a screen that is
      // leaving.
      for (const stop of stops) stop();
      this.links.stop();
      this.landing.dispose();
      this.notices.dispose();
      this._warmup.dispose();
      void this.automation.disable();
    };
  }

  /** The list of products is what the shopper has before her eyes, and she came there by herself. */
  private readonly _showsShopList = (): boolean => {
    // Each condition rules out one case: no screen, a gate in front, another tab, a link still
    // waiting, automation that is active or has navigated, or a page on top. One of them is enough
    // to keep the website from hearing of the visit.
    const { hub, gates, automation, links, navigator } = this;
    return (
      this.context !== undefined &&
      gates.showsStore &&
      hub.tab === StoreTab.products &&
      !links.isParked &&
      gates.isClear &&
      !automation.active &&
      !automation.navigated &&
      !navigator.canPop
    );
  };

  private _attachUpdates(): readonly (() => void)[] {
    const { hub, updates, updateEvents } = this;
    if (!updates || !updateEvents) return [];
    // The listeners are added before `start`, so a change made during the start already reaches
    // `_updatesChanged`.
    const stops = [
      listen(updates.service, this._updatesChanged),
      listen(hub, updates.configure),
      listen(hub, updateEvents.configure),
      () => updates.service.dispose(),
      () => updateEvents.sync.dispose(),
    ];
    // The visit that begins here may lock the store: the gates must hear of it.
    updates.start();
    void updateEvents.configure();
    return stops;
  }

  private readonly _warmThumbnails = (): void => {
    const { featuredProducts, products } = this.hub;
    // The hub notifies of many things besides products. Comparing the two lists by identity keeps
    // a change of tab, say, from queueing the same photos again; a new list object counts as a
    // change.
    if (this._warmed[0] === featuredProducts && this._warmed[1] === products) return;
    this._warmed = [featuredProducts, products];
    // Featured products come first and without a limit: 5 featured and 100 listed ones give 5 + 24
    // = 29 photos.
    const photos = [...featuredProducts, ...products.slice(0, warmedRows)].map(({ cardImage }) => cardImage);
    // Products without a photo or thumbnail address are left out instead of queueing undefined.
    this._warmup.enqueue(photos.flatMap((photo) => (photo?.thumbnailUrl ? [photo.thumbnailUrl] : [])));
  };

  private readonly _supportChanged = (): void => {
    // Runs at every notice while the store is open, not just at the moment it opens, so what
    // follows must bear repetition. `openParked`, for one, empties its link and does nothing the
    // second time.
    if (!this.context || this.hub.clientSupport.blocksStore) return;
    this.notices.openInbox();
    void this.links.openParked();
    void this.updates?.openIfRequested();
    this.updateEvents?.tellLaunch();
  };

  private readonly _updatesChanged = (): void => {
    // Read before `sync`, which may change it; afterwards the step from locked to unlocked could
    // no longer be noticed.
    const wasLocked = this.gates.isLocked;
    this.gates.sync();
    // Only the end of a lock opens the inbox; updates that leave the gates as they were do not.
    if (wasLocked && !this.gates.isLocked) this.notices.openInbox();
    this.updateEvents?.tellLaunch();
    void this.updateEvents?.sync.wake();
    void this.updates?.openIfRequested();
  };

  private readonly _deviceChanged = (): void => {
    const { state } = this._root.platform.device;
    // The device may notify without a new state, and repeated lifecycle calls are avoided here.
    if (state === this._state) return;
    this._state = state;
    this.updateService?.lifecycle(state);
    // Every state other than `resumed` counts as background for the hub, while the update service
    // gets the exact state.
    this.hub.lifecycle(state === 'resumed');
    this.notices.retire();
    if (state !== 'resumed') {
      // Automation does not outlast the foreground: leaving it ends the session, and coming back
      // does not start it again here.
      void this.automation.disable();
      return;
    }
    // Back in the foreground, work that could have grown old or been held up is looked at again.
    void this.updateService?.checkIfStale();
    this._stories.check();
    this.updateEvents?.tellLaunch();
    void this.updateEvents?.sync.wake();
  };
}

/**
 * Returns the function that removes the same listener again, so that `attach` can keep all its
 * subscriptions in one list.
 */
function listen(source: Listenable, listener: Listener): () => void {
  source.addListener(listener);
  return () => source.removeListener(listener);
}
