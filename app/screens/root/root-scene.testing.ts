/*
 * Builds the real root state and its services on top of a scripted hub, a fake clock, a test
 * device and channels answered by the test. A test sets answers or hub fields, calls `open`, and
 * then acts through `link`, the hub or the device. It reads the outcome from `pages`, `toast`,
 * `asked` and the lists that the hub records. The clock and the device are shared by the parts
 * built here, so one change reaches them together.
 */
import type { AppState } from '../../app-state/app-state.ts';
import type { ForegroundOrderNotice } from '../../app-state/events/order-hints.ts';
import { OrdersInSight } from '../../app-state/events/orders-in-sight.ts';
import type { OpenedPush } from '../../app-state/events/push-services.ts';
import type { Page } from '../../app-state/page.ts';
import { Broadcast } from '../../base/broadcast.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Clock } from '../../base/clock.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import type { PublicImages } from '../../data/images/public-images.ts';
import { StoreApiRoutes } from '../../data/store-api-routes.ts';
import { ZvNativeFeedback } from '../../design/native-feedback.ts';
import { ZvAppearance } from '../../design/theme/appearance.ts';
import { plainLook } from '../../design/theme/plain-look.testing.ts';
import { ToastPresenter } from '../../design/toasts/toast-presenter.ts';
import type { ViewContext } from '../../design/view-context.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import { Product } from '../../domain/product.ts';
import type { Channels, HostValue, Platform } from '../../platform/platform.ts';
import { NoHandlerError } from '../../platform/platform.ts';
import { PortPreferences } from '../../platform/port-stores.ts';
import { TestDevice } from '../../toolkit/test-device.testing.ts';
import { RootServices } from './root-services.ts';
import { ZelvoraAppState } from './zelvora-app-state.ts';

/** What the shop says of this installation and account. */
class Support extends ChangeNotifier {
  requiresUpdate = false;
  accountSuspended = false;
  /** The first check is running. */
  isHeld = false;
  showPendingVisit = true;

  /**
   * The running first check blocks the store too but is no lock, so `isHeld` counts only in
   * `blocksStore`.
   */
  get hasVerifiedLock(): boolean {
    return this.requiresUpdate || this.accountSuspended;
  }

  get blocksStore(): boolean {
    return this.isHeld || this.hasVerifiedLock;
  }

  /**
   * All parts are in place before the single notice, so listeners never see half a change.
   * Assigning a field directly tells nobody.
   */
  set(parts: Partial<Pick<Support, 'requiresUpdate' | 'accountSuspended' | 'isHeld'>>): void {
    Object.assign(this, parts);
    this.notifyListeners();
  }
}

/** As much of the hub as the root screen asks for. */
class ScriptedHub extends ChangeNotifier {
  readonly clientSupport = new Support();
  readonly inboxOpenRequests = new Broadcast();
  readonly orderNotices = new Broadcast<ForegroundOrderNotice>();
  readonly ordersInSight = new OrdersInSight();
  readonly auth;
  readonly bootstrap: JsonObject = {};
  readonly settings = { welcomed: true };
  readonly repository = {
    apiRoutes: new StoreApiRoutes(),
    http: new BoundedHttp({} as Platform['http']),
  };
  readonly offline = false;
  readonly featuredProducts = [];
  readonly products = [];
  /**
   * One entry for each refresh, undefined when it came without a query.
   */
  readonly queries: (CatalogQuery | undefined)[] = [];
  /**
   * One entry for each call of `lifecycle`, true for the foreground.
   */
  readonly lifecycles: boolean[] = [];
  directUpdateConfiguration: { manifest: string | undefined } = { manifest: undefined };
  loading = false;
  foreground = true;
  tab = 0;
  openedPush: OpenedPush | undefined;
  storyPush: { active: boolean; openedStoryId: string | undefined; consumeOpened: () => void } | undefined;
  /**
   * A field rather than a method, so that a test can put in another answer, even a failing one.
   */
  stories: () => Promise<readonly JsonValue[] | undefined> = async () => [];

  constructor(shopClock: Clock) {
    super();
    this.auth = {
      sessionIdentity: 'me' as string | undefined,
      mergeNeedsRecovery: false,
      shopClock,
      restoreIfNeeded: async () => undefined,
    };
  }

  capability(name: string): boolean {
    return name === 'account_notifications';
  }

  /**
   * Notifies even when the tab stays the same.
   */
  selectTab(tab: number): void {
    this.tab = tab;
    this.notifyListeners();
  }

  /**
   * Only recorded: no products arrive and no listener is told.
   */
  async refresh(query?: CatalogQuery): Promise<void> {
    this.queries.push(query);
  }

  lifecycle(foreground: boolean): void {
    this.foreground = foreground;
    this.lifecycles.push(foreground);
    this.notifyListeners();
  }

  /**
   * Gives an opened push out once; the next call gets undefined until a test sets another.
   */
  takeOpenedPush(): OpenedPush | undefined {
    const opened = this.openedPush;
    this.openedPush = undefined;
    return opened;
  }

  readPublishedStories(): Promise<readonly JsonValue[] | undefined> {
    return this.stories();
  }

  async loadProduct(id: number): Promise<Product> {
    return new Product({ id, name: 'Board' });
  }
}

/** The root screen's state without its views: the test plays the phone, the shop and the shopper. */
export class RootScene {
  /**
   * Stands first because the hub and the toasts below take it while the fields are being
   * initialised.
   */
  readonly clock = new FakeClock();
  readonly hub = new ScriptedHub(this.clock);
  readonly device = new TestDevice();
  /** What the phone answers, by method; a method that is missing has no handler. */
  readonly answers: Record<string, (argument: HostValue) => HostValue> = { initialLink: () => null };
  /**
   * Written down before the answer is looked up, so calls that end in an error are here as well.
   */
  readonly asked: (readonly [method: string, argument: HostValue])[] = [];
  readonly toasts = new ToastPresenter(
    new ZvNativeFeedback(undefined, () => plainLook),
    this.device,
    this.clock,
  );
  /**
   * Writing and removing succeed without reaching any storage, and each scene starts with no
   * entries.
   */
  readonly preferences = new PortPreferences(
    { set: async () => undefined, remove: async () => undefined },
    [],
  );
  readonly root: ZelvoraAppState;
  private _sendLink: ((event: HostValue) => void) | undefined;
  private _leave: (() => void) | undefined;

  constructor() {
    const channels: Channels = {
      // An argument left out is recorded as null, which is what comparisons with `asked` must
      // expect.
      invoke: async (...[channel, method, argument = null]) => {
        this.asked.push([method, argument]);
        const answer = this.answers[method];
        // Mirrors a phone that does not know the method; a test that wants another failure throws
        // from its answer.
        if (!answer) throw new NoHandlerError(channel, method);
        return answer(argument);
      },
      handle: () => () => undefined,
      listen: (channel, listener) => {
        // The other channels accept listeners but never deliver anything.
        if (channel === 'zelvora/links') this._sendLink = listener;
        // Ending the subscription does nothing, so links still reach the listener after `close`,
        // as late deliveries of a phone might.
        return () => undefined;
      },
    };
    // Just three ports are there. A test that needs another, such as sockets, has to add it to
    // `root.platform`.
    const platform = { channels, device: this.device, preferences: this.preferences } as unknown as Platform;
    this.root = new ZelvoraAppState(
      {
        hub: this.hub as unknown as AppState,
        platform,
        images: {} as PublicImages,
        appearance: new ZvAppearance(this.preferences),
        clock: this.clock,
      },
      { home: () => 'home', routeOf: (page) => ({ view: () => page }) },
    );
    // The services have to be there before `open` attaches the screen.
    this.root.serve(new RootServices(this.root));
  }

  /** The screen appears; ends when its first frame has been drawn. */
  async open(): Promise<this> {
    const context: ViewContext = { mounted: true, isCurrent: true, toasts: this.toasts, device: this.device };
    this._leave = this.root.attach(context);
    // Links are listened to only after the first frame, so without this wait the first `link` of a
    // test would be lost.
    await settle();
    return this;
  }

  close(): void {
    // Does nothing when the scene was never opened.
    this._leave?.();
  }

  async link(url: HostValue): Promise<void> {
    // Before `open` has finished there may be no listener, and the link then vanishes silently.
    this._sendLink?.(url);
    await settle();
  }

  /** What lies over the first page, as it was described. */
  get pages(): readonly Page[] {
    // The first route is the store itself and is left out, so an empty list means that nothing
    // covers it.
    return this.root.navigator.routes.slice(1).map((route) => route.draw() as Page);
  }

  get toast(): string | undefined {
    return this.toasts.card?.text;
  }
}
