/*
 * Builds the push objects on one shared transport and answers what the shopper has agreed to.
 * Until `start` is called with private context allowed, the getters give undefined and the
 * synchronising calls do nothing. The build passes functions for consent and the shop's offers, so
 * these are read anew at each use. Incoming envelopes come back through `receive`, which applies
 * them and either announces an order hint or keeps the opened message until `takeOpened` fetches
 * it. Consent is stored per account, so signing in as somebody else changes the answer without
 * rebuilding anything.
 */
import { Broadcast } from '../../base/broadcast.ts';
import type { Clock } from '../../base/clock.ts';
import { StateError } from '../../base/errors.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import { CatalogRefreshWorker } from '../../features/push/catalog-refresh-worker.ts';
import { CatalogSubscription } from '../../features/push/catalog-subscription.ts';
import { DirectReleasePush } from '../../features/push/direct-release-push.ts';
import { FirebasePushTransport } from '../../features/push/firebase-push-transport.ts';
import { PushController } from '../../features/push/push-controller.ts';
import type { PushEnvelope } from '../../features/push/push-envelope.ts';
import { StoryPush } from '../../features/push/story-push.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { DirectUpdateConfiguration } from '../../features/updates/direct-update-configuration.ts';
import { DistributionPolicy } from '../../features/updates/distribution-policy.ts';
import type { Platform, Preferences } from '../../platform/platform.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { EventIntake } from './event-intake.ts';
import type { OrderHints } from './order-hints.ts';
import type { StoryFeed } from './story-feed.ts';

/** A push message that the shopper opened. */
export interface OpenedPush {
  readonly eventId: string | undefined;
  /** The sign-in for which it was meant. */
  readonly session: string;
}

interface Surroundings {
  readonly platform: Pick<Platform, 'channels' | 'secureStore'>;
  readonly clock: Clock;
  readonly preferences: Preferences;
  readonly repository: StoreRepository;
  readonly auth: AuthController;
  readonly bootstrap: Bootstrap;
  readonly directUpdateConfiguration: DirectUpdateConfiguration;
  readonly intake: Pick<EventIntake, 'applyOnce'>;
  readonly orderHints: Pick<OrderHints, 'announce'>;
  readonly stories: Pick<StoryFeed, 'syncPush'>;
  readonly notify: () => void;
}

/** Everything that comes by push. It starts once it is known who is signed in and what the shop offers. */
export class PushServices {
  /** The shopper has opened a push message: the inbox should open. */
  readonly inboxOpenRequests = new Broadcast();
  private readonly _hub: Surroundings;
  /**
   * Set only after `_build` has returned. Code that runs during the build can already find
   * `_stories`, but not yet the controller.
   */
  private _controller: PushController | undefined;
  private _stories: StoryPush | undefined;
  private _catalog: CatalogSubscription | undefined;
  private _worker: CatalogRefreshWorker | undefined;
  private _releases: DirectReleasePush | undefined;
  /**
   * Holds one message at most: a second one opened before `takeOpened` replaces the first.
   */
  private _opened: OpenedPush | undefined;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  get controller(): PushController | undefined {
    return this._controller;
  }

  get stories(): StoryPush | undefined {
    return this._stories;
  }

  get catalog(): CatalogSubscription | undefined {
    return this._catalog;
  }

  get worker(): CatalogRefreshWorker | undefined {
    return this._worker;
  }

  get releases(): DirectReleasePush | undefined {
    return this._releases;
  }

  start(): void {
    // Nothing is remembered of a call that is turned away here, so `start` has to be called again
    // once private context is allowed.
    if (!this._hub.auth.privateContextAllowed) return;
    // A repeated `start` keeps the existing controller, with its transport and listeners, and
    // merely synchronises it again.
    this._controller ??= this._build();
    void this._controller.synchronize();
  }

  /** The shop has described itself anew, or the shopper is back. */
  synchronize(): void {
    void this._catalog?.sync();
    void this._controller?.synchronize();
    this.syncReleases();
  }

  syncReleases(): void {
    if (this._hub.directUpdateConfiguration.manifest !== undefined) void this._releases?.sync();
  }

  /** The shopper is back: what was missing may be there now. */
  resume(): void {
    const { controller } = this;
    // Only these two states are tried again. A controller in any other state is left alone, as is
    // a shopper who has not agreed.
    const isStuck = controller?.status === 'unavailable' || controller?.status === 'permissionRequired';
    if (this.consented && isStuck) void controller?.synchronize({ retry: true });
  }

  /** The push message that was opened last; it is given once. */
  takeOpened(): OpenedPush | undefined {
    const opened = this._opened;
    this._opened = undefined;
    return opened;
  }

  /** Takes what a push message has brought. */
  receive({ eventId, kind, opened }: Pick<PushEnvelope, 'eventId' | 'kind' | 'opened'>): void {
    const { auth, intake, orderHints } = this._hub;
    const session = auth.sessionIdentity;
    // With nobody signed in the message is dropped whole: it is neither applied nor announced, and
    // the inbox does not open.
    if (session === undefined) return;
    // Comes before the branch, because the event has to take effect whether or not the message was
    // opened.
    intake.applyOnce(kind, eventId);
    if (!opened) {
      orderHints.announce(kind, eventId);
      return;
    }
    // Must be set before the request goes out, so that a listener which calls `takeOpened` at once
    // finds the message.
    this._opened = { eventId, session };
    this.inboxOpenRequests.add();
  }

  /** The shopper has agreed to order notices. */
  get consented(): boolean {
    const { auth, preferences } = this._hub;
    // No answer counts as no. After a refusal `consented` is false while `hasChoice` is true;
    // before any answer both are false.
    return auth.hasAccount && preferences.getBool(this._consentKey) === true;
  }

  /** The shopper has answered the question about order notices, with yes or no. */
  get hasChoice(): boolean {
    return this._hub.preferences.has(this._consentKey);
  }

  /** Keeps the answer for the account that gave it. Nothing is kept when somebody else is signed in by then. */
  async setConsent(enabled: boolean): Promise<void> {
    const { auth, preferences, bootstrap, notify } = this._hub;
    const { accountId, sessionIdentity } = auth;
    // The key is read before the first wait, so a change of account during the save cannot move
    // the answer to the other account's key.
    const { controller, _consentKey: key } = this;
    // Checked before the save and again after it. Saying no stays possible during a suspension or
    // an unfinished merge; only saying yes is barred then. A controller built in the meantime also
    // ends the call, since the one held here is no longer the current one.
    const isCurrent = () =>
      auth.privateContextAllowed &&
      auth.hasAccount &&
      !(enabled && (auth.mergeNeedsRecovery || auth.accountSuspension !== undefined)) &&
      auth.sessionIdentity === sessionIdentity &&
      accountId >= 1 &&
      auth.accountId === accountId &&
      this._controller === controller &&
      bootstrap.capability('push_notifications');
    if (!isCurrent()) return;
    // A save that reports failure rejects towards the caller, whereas a call that is no longer
    // current ends quietly.
    if (!(await preferences.setBool(key, enabled))) throw new StateError('Preference could not be saved');
    // The stored answer may have changed during the wait. If yes is followed quickly by no, and no
    // is already stored, the call for yes sees false instead of true and leaves the synchronising
    // to the later one.
    if (!isCurrent() || this.consented !== enabled) return;
    // The permission is asked for only after a yes; a no synchronises without asking.
    await controller?.synchronize({ requestPermission: enabled, retry: true });
    notify();
  }

  /** Opens the phone's settings when they are what keeps order notices away; whether they have opened. */
  async openSettings(): Promise<boolean> {
    const { auth, platform } = this._hub;
    const isBlocked = this.consented && this._controller?.status === 'permissionRequired';
    if (!auth.privateContextAllowed || !isBlocked) return false;
    // A rejected platform call becomes false, so the caller need not catch it.
    return platform.channels.invoke('zelvora/platform', 'openNotificationSettings').then(
      () => true,
      () => false,
    );
  }

  /** Another account begins. */
  forgetOpened(): void {
    this._opened = undefined;
  }

  private get _consentKey(): string {
    // Account 7 has the key `push.optin.7`. The getter follows the current account, so code that
    // waits has to keep its own copy.
    return `push.optin.${this._hub.auth.accountId}`;
  }

  private _build(): PushController {
    const { platform, clock, repository, auth, bootstrap, stories, notify } = this._hub;
    const consent = () => this.consented;
    const transport = new FirebasePushTransport({ channels: platform.channels, consent, clock });
    this._stories = new StoryPush(transport, clock);
    this._stories.addListener(notify);
    // Stands after the assignment of `_stories`, so that whatever looks for it through the getter
    // during this call finds it.
    stories.syncPush();
    this._catalog = new CatalogSubscription(transport, () => this._offersCatalogRefresh);
    this._catalog.addListener(notify);
    this._worker = new CatalogRefreshWorker({
      channels: platform.channels,
      subscription: this._catalog,
      repositoryFactory: async () => repository,
      ownsRepository: false,
    });
    void this._worker.start();
    void this._catalog.sync();
    // Where the distribution does not allow direct updates, `_releases` stays undefined and
    // `syncReleases` has no effect.
    if (DistributionPolicy.current.directUpdates) {
      this._releases = new DirectReleasePush(transport, clock);
      this._releases.addListener(notify);
      this.syncReleases();
    }
    const controller = new PushController({
      auth,
      secureStore: platform.secureStore,
      clock: auth.shopClock,
      transport,
      consent,
      enabled: () => bootstrap.capability('push_notifications'),
      notificationsEnabled: () => bootstrap.capability('account_notifications'),
      receive: (envelope) => this.receive(envelope),
    });
    controller.addListener(notify);
    return controller;
  }

  /** Nothing while the shop has not said. */
  private get _offersCatalogRefresh(): boolean | undefined {
    const { auth, bootstrap } = this._hub;
    // Undefined means not known yet, which differs from a plain no: false is given only when the
    // shop's flag is itself false. A flag that is missing or not a boolean also counts as unknown.
    if (!bootstrap.known || !auth.privateContextAllowed || !bootstrap.capability('catalog')) return undefined;
    const offer = bootstrap.flag('catalog_refresh_push');
    return typeof offer === 'boolean' ? offer : undefined;
  }
}
