/*
 * Runs the application's live parts against a sample shop, without screens. Catalog and account
 * events come by websocket or by question and pass one gate, so an event told on both roads is
 * applied once; the catalog stream reports straight to the listener. A change of connection or
 * session decides anew which roads are open. `Phone` owns the device and one run at a time: a
 * restart ends the run and builds the next on the same device, so stored data carries over while
 * state in memory is lost.
 */
import { expect } from 'vitest';
import { shopNames } from '../../../host/shop-names.ts';
import { createTestPlatform, type TestPlatform } from '../../../host/test-platform.testing.ts';
import type { SampleShop } from '../../../sample-shop/server.ts';
import type { FakeClock } from '../../base/fake-clock.testing.ts';
import { objectMap } from '../../base/json.ts';
import { CatalogChange } from '../../domain/catalog-change.ts';
import type { Product } from '../../domain/product.ts';
import { AuthController } from '../../features/sign-in/auth-controller.ts';
import { BoundedHttp } from '../bounded-http.ts';
import { FavoritesSync } from '../collections/favorites-sync.ts';
import { RecentlyViewedSync } from '../collections/recently-viewed-sync.ts';
import { SecureRecentlyViewedVault } from '../collections/secure-recently-viewed-vault.ts';
import { shopOrigin } from '../shop-address.ts';
import { StoreRepository } from '../store-repository.ts';
import { accountEventActivity } from './account-event-activity.ts';
import { AccountEvents } from './account-events.ts';
import { CatalogEvents } from './catalog-events.ts';
import type { CatalogListener } from './catalog-listener.ts';
import { EventDeliveryGate } from './event-delivery-gate.ts';
import type { ShopEvent } from './event-kinds.ts';
import { describeChange } from './live-scene.testing.ts';
import { PdpViewerPresence } from './pdp-viewer-presence.ts';
import { ShopperEvents } from './shopper-events.ts';

/** One run of the application on a phone, without screens: everything that is live, tied together. */
class ApplicationRun {
  readonly knownProducts = new Map<number, Product>();
  /** What reached the application, each with the road on which it came. */
  readonly arrived: string[] = [];
  /** What was applied. */
  readonly heard: string[] = [];
  readonly auth: AuthController;
  readonly repository: StoreRepository;
  readonly shopper: ShopperEvents;
  readonly catalog: CatalogEvents;
  readonly account: AccountEvents;
  readonly presence: PdpViewerPresence;
  readonly favorites: FavoritesSync;
  readonly history: RecentlyViewedSync;
  /**
   * Empty until `start` has read the shop's answer, so `connect` must not be called before that.
   */
  private _endpoints = { websocket: '', events: '' };

  constructor({ platform }: TestPlatform, clock: FakeClock) {
    const { preferences, http } = platform;
    // Shared by both roads that use `hear`; with a gate for each, neither would know what the
    // other had let through.
    const gate = new EventDeliveryGate({ clock });
    this.repository = new StoreRepository(platform, clock);
    this.auth = new AuthController(shopOrigin.toString(), new BoundedHttp(http, clock), { platform });
    const { auth } = this;
    const notify = () => undefined;
    const enabled = () => true;
    // Makes the listener for one road. The event is noted in `arrived` before the gate and in
    // `heard` after it, so a test can see a duplicate arrive by `websocket` and by `question` and
    // yet be applied once.
    const hear = (road: string) => (event: ShopEvent) => {
      const { name, eventId } = event;
      this.arrived.push(`${name} by ${road}`);
      // The identity goes along with the event id, with `guest` standing in when nobody is signed
      // in.
      if (!gate.accept(eventId, name, auth.sessionIdentity ?? 'guest')) return;
      if (event.about === 'account') this._apply(name);
      else listener.onCatalogChange(CatalogChange.event(name, event.data));
    };
    const listener: CatalogListener = {
      onCatalogChange: (change) => this.heard.push(describeChange(change)),
      // `presence` is assigned further down. The arrow reads it when counts come in, not while the
      // listener is built.
      onViewerCounts: (counts) => this.presence.observe(counts),
    };
    this.shopper = new ShopperEvents({
      auth,
      preferences,
      clock,
      listener: {
        ...listener,
        onEvent: hear('websocket'),
        // Fires on connecting as well as on losing the connection. It uses `catalog` and
        // `account`, which do not exist yet at this point; that works because the websocket is
        // opened only by `start`.
        onConnection: () => this._chooseRoads(),
      },
    });
    this.catalog = new CatalogEvents({ http, preferences, clock, listener });
    this.account = new AccountEvents({
      auth,
      clock,
      streamAllowed: () => true,
      onEvent: hear('question'),
    });
    this.presence = new PdpViewerPresence({
      clock,
      write: (...viewer) => this.repository.writeViewerPresence(...viewer),
      // Both roads learn the product, whichever is open, so viewer counts go on when one takes
      // over from the other.
      onTarget: (productId) => {
        this.shopper.setPresenceProduct(productId);
        this.catalog.setPresenceProduct(productId);
      },
    });
    const { knownProducts } = this;
    const confirmed = async () => undefined;
    const formerFavorites = new Set<number>();
    this.favorites = new FavoritesSync({
      auth,
      clock,
      preferences,
      enabled,
      notify,
      formerFavorites,
      confirmed,
    });
    this.history = new RecentlyViewedSync({
      auth,
      clock,
      enabled,
      notify,
      knownProducts,
      vault: new SecureRecentlyViewedVault(platform.secureStore),
    });
    // Registered before `start` restores the session, so both collections can hear of the account
    // that this brings back.
    auth.addListener(() => this.favorites.accountChanged());
    auth.addListener(() => this.history.accountChanged());
  }

  async start(): Promise<void> {
    const { capabilities, endpoints } = await this.repository.bootstrap();
    const offered = ['websocket', 'sse', 'account_events', 'account_events_sse', 'viewer_presence'];
    const kept = ['cloud_favorites', 'recently_viewed'];
    // Checked first, so that a shop lacking one of these features fails here and not later as an
    // event that never comes.
    expect(capabilities).toMatchObject(Object.fromEntries([...offered, ...kept].map((name) => [name, true])));
    this._endpoints = objectMap(endpoints) as typeof this._endpoints;
    await this.auth.restore();
    // Added after `restore`, so a change of session during it does not connect early. From here on
    // each notice of `auth` calls `connect`, which changes nothing on the websocket while endpoint
    // and shopper stay the same and a connection or a retry is held.
    this.auth.addListener(() => this.connect());
    await this.history.initialize();
    this.favorites.accountChanged();
    this.presence.updateEnvironment(true);
    this.connect();
  }

  connect(): void {
    this.shopper.start(this._endpoints.websocket);
    // Needed besides `onConnection`: when the shopper changes during an outage, `start` clears the
    // outage without telling the listener, and the catalog stream would stay open.
    this._chooseRoads();
  }

  end(): void {
    this.auth.dispose();
    this.shopper.stop();
    this.catalog.stop();
    this.account.stop();
    this.repository.dispose();
  }

  /** What the websocket does not tell comes by stream and by question. */
  private _chooseRoads(): void {
    const { sessionIdentity } = this.auth;
    const websocketConnected = this.shopper.connected;
    const activity = accountEventActivity({
      sessionIdentity,
      offered: true,
      websocketConnected,
      foreground: true,
    });
    // The account's questions are bound to one session identity, so without one they are stopped
    // whatever the activity says.
    if (activity === 'active' && sessionIdentity) this.account.start(sessionIdentity);
    else this.account.stop();
    // The stream stands in only after an outage was reported. While a first connection is still on
    // its way it stays closed.
    if (this.shopper.outageReported) this.catalog.start(this._endpoints.events);
    else this.catalog.stop();
  }

  /**
   * `account.invalidated` does not say what was missed, so it refreshes favorites and history; a
   * more specific kind refreshes just its own collection.
   */
  private _apply(kind: string): void {
    this.heard.push(kind);
    if (kind === 'favorites.updated' || kind === 'account.invalidated') this.favorites.invalidate();
    if (kind === 'history.updated' || kind === 'account.invalidated') void this.history.sync();
  }
}

/** A phone with the application on it. `restart` ends the process and starts it again on what it had stored. */
export class Phone {
  run: ApplicationRun;
  readonly device: TestPlatform;
  private readonly _shop: SampleShop;
  private readonly _clock: FakeClock;

  constructor(shop: SampleShop, clock: FakeClock) {
    this._shop = shop;
    this._clock = clock;
    this.device = createTestPlatform({ names: shopNames(shop.port) });
    this.run = new ApplicationRun(this.device, clock);
  }

  async restart(): Promise<ApplicationRun> {
    this.run.end();
    // Built on the same `device` after the old run has ended, so two runs never listen on one
    // phone at once.
    this.run = new ApplicationRun(this.device, this._clock);
    await this.run.start();
    return this.run;
  }

  async signIn(phone: string): Promise<void> {
    const { auth } = this.run;
    await auth.requestOtp(phone, false);
    // Read after `requestOtp` has finished, from the shop's own record of the last message to this
    // number.
    const code = this._shop.shop.textMessages.last.get(auth.challenge ? phone : '')?.code ?? '';
    expect(await auth.verifyOtp(code)).toBe(true);
  }

  async dispose(): Promise<void> {
    // The run goes first, because its connections and stores still use the device.
    this.run.end();
    await this.device.dispose();
  }
}
