import { ChangeNotifier, type ValueNotifier } from '../../base/change-notifier.ts';
import type { Clock } from '../../base/clock.ts';
import { accountEventActivity } from '../../data/live/account-event-activity.ts';
import { AccountEvents } from '../../data/live/account-events.ts';
import { CatalogEvents } from '../../data/live/catalog-events.ts';
import type { CatalogListener } from '../../data/live/catalog-listener.ts';
import { accountInvalidatedKind, orderKind, type ShopEvent } from '../../data/live/event-kinds.ts';
import type { PdpViewerPresence } from '../../data/live/pdp-viewer-presence.ts';
import { ShopperEvents } from '../../data/live/shopper-events.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { Platform, Preferences } from '../../platform/platform.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { Lifecycle } from '../application/lifecycle.ts';
import type { CatalogChanges } from '../catalog/catalog-changes.ts';
import type { CatalogSafety } from '../catalog/catalog-safety.ts';
import type { ReplicaSchedule } from '../catalog/replica-schedule.ts';
import type { Collections } from '../collections/collections.ts';
import type { AccountNews } from './account-news.ts';
import type { EventIntake } from './event-intake.ts';
import type { Healing } from './recovery.ts';

interface Parts {
  readonly platform: Pick<Platform, 'http'>;
  readonly preferences: Preferences;
  readonly clock: Clock;
  readonly auth: AuthController;
  readonly repository: Pick<StoreRepository, 'catalogQueryTransport' | 'catalogReplicaEligible' | 'http'>;
  /** Is raised when the websocket is there after an outage, also one at the start. */
  readonly reconnects: ValueNotifier<number>;
}

interface Surroundings {
  readonly bootstrap: Bootstrap;
  readonly foreground: boolean;
  readonly lifecycle: Pick<Lifecycle, 'isNear'>;
  readonly changes: Pick<CatalogChanges, 'apply'>;
  readonly safety: Pick<CatalogSafety, 'check' | 'resume'>;
  readonly replica: Pick<ReplicaSchedule, 'schedule'>;
  readonly intake: Pick<EventIntake, 'take'>;
  readonly news: Pick<AccountNews, 'refreshInbox'>;
  readonly presence: Pick<PdpViewerPresence, 'observe' | 'reconcile'>;
  readonly collections: Pick<Collections, 'invalidate'>;
}

const safetyEvery = 120_000;
const shortestPeace = 30_000;

/**
 * Chooses the transport of live events: the shopper's websocket where there is one, else the public stream for the
 * catalog and the account's own reader for the account.
 */
export class LiveConnections extends ChangeNotifier implements Healing {
  private readonly _hub: Surroundings;
  private readonly _parts: Parts;
  private readonly _shopper: ShopperEvents;
  private readonly _catalog: CatalogEvents;
  private readonly _account: AccountEvents;
  private _socketCount = 0;
  /** The websocket was missed: since then the shop may have told what nobody heard. */
  private _mayHaveMissedNews = false;
  /** When everything was begun to be read last, and whether the shop has answered. */
  private _lastLook = { at: Number.NEGATIVE_INFINITY, succeeded: Promise.resolve(false) };
  private _lostAt = Number.NEGATIVE_INFINITY;

  constructor(hub: Surroundings, parts: Parts) {
    super();
    this._hub = hub;
    this._parts = parts;
    const { auth, preferences, clock, platform } = parts;
    const listener: CatalogListener = {
      onCatalogChange: (change) => hub.changes.apply(change),
      onViewerCounts: (counts) => hub.presence.observe(counts),
    };
    const onEvent = (event: ShopEvent) => hub.intake.take(event);
    this._catalog = new CatalogEvents({ http: platform.http, preferences, listener, clock });
    this._account = new AccountEvents({
      auth,
      clock,
      streamAllowed: () => hub.bootstrap.capability('account_events_sse') && auth.privateContextAllowed,
      onEvent: (event) => void this._takeFromAccount(event),
    });
    this._shopper = new ShopperEvents({
      auth,
      preferences,
      clock,
      listener: {
        ...listener,
        onEvent,
        onConnection: (connected) => this._connectionChanged(connected),
      },
    });
    const { reached } = parts.repository.http;
    reached.addListener(() => reached.value && this._shopper.hurry());
  }

  /** The line is lost. Where the shop answers otherwise, it is the websocket alone that it refuses. */
  get isCutOff(): boolean {
    return this._shopper.outageReported && !this._parts.repository.http.reached.value;
  }

  /** Whoever looks at the screen does not wait for the websocket's next attempt, which may be far off. */
  async heal(): Promise<void> {
    this._shopper.hurry();
  }

  /** Somebody tells what happens to the account, so that nobody has to ask for it. */
  get hearsAccount(): boolean {
    return this._account.live || this._shopper.connected;
  }

  /** On which websocket the shop speaks now. As long as it is the same one, nothing that has changed was missed. */
  get socketNumber(): number | undefined {
    return this._shopper.connected ? this._socketCount : undefined;
  }

  /** Brings every connection in line with what the shop offers, who is signed in and whether anybody looks. */
  connect(): void {
    const { bootstrap } = this._hub;
    this.followShopper();
    const endpoint = bootstrap.capability('websocket') ? bootstrap.endpoint('websocket') : undefined;
    if (endpoint === undefined) {
      this._shopper.stop();
      this._connectCatalog();
    } else {
      this._shopper.start(endpoint);
      if (!this._shopper.outageReported) this._catalog.stop();
    }
    this._connectAccount();
  }

  /** The catalog's own socket and the renewal of the offline catalog are for a shopper who is there. */
  followShopper(): void {
    const { repository } = this._parts;
    const { foreground, lifecycle } = this._hub;
    repository.catalogQueryTransport.setActive(lifecycle.isNear);
    repository.catalogReplicaEligible = foreground;
  }

  /** Ends every connection, so that the next `connect` begins anew. */
  disconnect(): void {
    this._shopper.stop();
    this._catalog.stop();
    this._account.stop();
  }

  /** Nobody has listened for a while: looks at the catalog and the cart. */
  lookAround(): void {
    const succeeded = this._hub.safety.check({ cart: true });
    this._lastLook = { at: this._parts.clock.monotonic(), succeeded };
  }

  /** Whose viewers the shop tells of; nothing when no product is open. */
  setPresenceProduct(productId: number | undefined): void {
    this._shopper.setPresenceProduct(productId);
    this._catalog.setPresenceProduct(productId);
  }

  /** Looks at the whole catalog every two minutes, in case an event was lost, and at a cart of which nobody tells. */
  watchOver(): void {
    this._parts.clock.every(safetyEvery, () => {
      if (this._hub.foreground) void this._hub.safety.check({ cart: !this.hearsAccount });
    });
  }

  private _connectionChanged(connected: boolean): void {
    if (connected) {
      this._socketCount++;
      this._catalog.stop();
      if (this._mayHaveMissedNews) {
        this._parts.reconnects.value++;
        this._hub.presence.reconcile();
        void this._catchUp();
      }
      this._mayHaveMissedNews = false;
    } else {
      // Who hung up on purpose, such as for another account, reads everything anyway and decides what comes next.
      if (!this._shopper.outageReported) return;
      this._mayHaveMissedNews = true;
      this._lostAt = this._parts.clock.monotonic();
      this._connectCatalog();
      this._parts.repository.http.reached.value = false; // as far as anybody knows
      this.notifyListeners();
    }
    this._connectAccount();
  }

  /**
   * The shop tells again what was missed, as far as it remembers; a look at everything is for the rest. A connection
   * that is lost again and again must not cost one each time, and coming back to the application does the same.
   */
  private async _catchUp(): Promise<void> {
    const { safety, replica, news, collections } = this._hub;
    if (!this._hub.foreground) return;
    if (await this._hasLooked()) {
      safety.resume({ cart: false });
      return;
    }
    this.lookAround();
    replica.schedule();
    news.refreshInbox();
    if (this._parts.auth.hasAccount) collections.invalidate({ cart: false });
  }

  /** Everything was read a moment ago: what has changed since then the shop tells by itself. */
  private async _hasLooked(): Promise<boolean> {
    const { at, succeeded } = this._lastLook;
    return this._parts.clock.monotonic() - at < shortestPeace && (await succeeded);
  }

  /**
   * Whoever begins to listen to the account's own events is told that anything may have changed before. After a look
   * around since the websocket was lost only open pages of the account still have to be read.
   */
  private async _takeFromAccount(event: ShopEvent): Promise<void> {
    const isBeginning = event.eventId === undefined && event.name === accountInvalidatedKind;
    const isStandIn = this._hub.bootstrap.capability('websocket') && this._lastLook.at >= this._lostAt;
    if (isBeginning && isStandIn && (await this._hasLooked())) this._parts.auth.accountInvalidated(orderKind);
    else this._hub.intake.take(event);
  }

  /** The public stream tells what happens to the catalog while the websocket does not. */
  private _connectCatalog(): void {
    const { bootstrap } = this._hub;
    const endpoint = bootstrap.capability('sse') ? bootstrap.endpoint('events') : undefined;
    if (endpoint === undefined) this._catalog.stop();
    else this._catalog.start(endpoint);
  }

  private _connectAccount(): void {
    const { bootstrap, foreground } = this._hub;
    const { sessionIdentity } = this._parts.auth;
    const activity = accountEventActivity({
      sessionIdentity,
      offered: bootstrap.capability('account_events'),
      websocketConnected: this._shopper.connected || this._shopper.connecting,
      foreground,
    });
    if (activity === 'active' && sessionIdentity !== undefined) this._account.start(sessionIdentity);
    else this._account.stop();
  }
}
