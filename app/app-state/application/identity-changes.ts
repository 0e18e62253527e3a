/*
 * Reacts to notices of the session and separates a change of identity from news about the same
 * shopper. On a change it clears the state gathered for the former identity, puts the catalog in
 * doubt and, if somebody is signed in, sends the device report and checks the account. Every
 * notice, changed or not, ends by telling the listeners, connecting the live channels and
 * notifying the app. The last identity seen is the state that decides between the two.
 */
import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { CatalogReadRetry } from '../../data/catalog-read-retry.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { ClientSupportController } from '../../features/updates/client-support/client-support-controller.ts';
import type { CatalogChanges } from '../catalog/catalog-changes.ts';
import type { CatalogListing } from '../catalog/catalog-listing.ts';
import type { ReplicaSchedule } from '../catalog/replica-schedule.ts';
import type { AccountNews } from '../events/account-news.ts';
import type { EventIntake } from '../events/event-intake.ts';
import type { LiveConnections } from '../events/live-connections.ts';
import type { OrderHints } from '../events/order-hints.ts';
import type { PushServices } from '../events/push-services.ts';
import type { Healing } from '../events/recovery.ts';
import type { WatchedPage } from '../product-pages/watched-page.ts';
import type { DeviceReport } from './device-report.ts';

interface Surroundings {
  readonly auth: AuthController;
  readonly repository: Pick<StoreRepository, 'catalogQueryTransport' | 'doubtReplica'>;
  readonly clientSupport: ClientSupportController;
  readonly foreground: boolean;
  readonly readRetry: Pick<CatalogReadRetry, 'reset'>;
  readonly intake: Pick<EventIntake, 'clear'>;
  readonly orderHints: Pick<OrderHints, 'clear'>;
  readonly pushes: Pick<PushServices, 'forgetOpened'>;
  readonly news: Pick<AccountNews, 'reset'>;
  readonly listing: Pick<CatalogListing, 'state'>;
  readonly watchedPage: Pick<WatchedPage, 'view'>;
  readonly changes: Pick<CatalogChanges, 'suspectAll'>;
  readonly replica: Pick<ReplicaSchedule, 'schedule'>;
  readonly report: Pick<DeviceReport, 'send'>;
  readonly live: Pick<LiveConnections, 'connect'>;
  readonly notify: () => void;
}

/** Invalidates what belongs to the former shopper as soon as somebody signs in or out. */
export class IdentityChanges extends ChangeNotifier implements Healing {
  private readonly _hub: Surroundings;
  /**
   * Undefined at the start, like the identity of a session without one, so a first notice without
   * an identity clears nothing.
   */
  private _last: string | undefined;

  constructor(hub: Surroundings) {
    super();
    this._hub = hub;
  }

  /** What the account may do is not known, as after an outage. */
  get isCutOff(): boolean {
    return this._hub.auth.needsNativeAccountCheck;
  }

  async heal(): Promise<void> {
    // A failed refresh is swallowed, so callers may leave the promise unattended, as _begin does.
    await this._hub.auth.refreshProfile().catch(() => undefined); // then it is due again
  }

  /** Called with every notice of the session. Most of them concern the same shopper. */
  sessionChanged(): void {
    const { auth, live, notify } = this._hub;
    this.tellClientSupport();
    // The clearing comes before listeners and live connections hear of the notice, so they do not
    // meet leftovers of the former identity.
    if (auth.sessionIdentity !== this._last) this._begin(auth.sessionIdentity);
    this.notifyListeners();
    live.connect();
    notify();
  }

  tellClientSupport(): void {
    const { auth, clientSupport } = this._hub;
    // Runs with each notice while there is an account, not once per sign-in. The suspension is
    // passed on in both directions, so its end reaches client support as well.
    if (auth.hasAccount) clientSupport.noteSignIn();
    clientSupport.setAccountSuspended(auth.accountSuspension !== undefined);
  }

  private _begin(identity: string | undefined): void {
    const { repository, readRetry, intake, orderHints, pushes, news, changes, replica, report } = this._hub;
    readRetry.reset();
    repository.catalogQueryTransport.invalidateContext();
    // Noted before the stores below are cleared: a further notice for the same identity, raised
    // meanwhile, does not begin anew.
    this._last = identity;
    intake.clear();
    pushes.forgetOpened();
    orderHints.clear();
    news.reset();
    repository.doubtReplica();
    // Prices and assortment may be others for another shopper.
    if (this._showsCatalog) changes.suspectAll();
    replica.schedule();
    // Signing out needs the clearing above too, but leaves no account to report for or to check.
    if (identity === undefined) return;
    void report.send();
    // Waits until the code now running has returned, so foreground and isCutOff are read after the
    // whole notice has been handled.
    queueMicrotask(() => {
      if (this._hub.foreground && this.isCutOff) void this.heal();
    });
  }

  private get _showsCatalog(): boolean {
    const { listing, watchedPage } = this._hub;
    const { loading, loadingMore, loadedPages, products } = listing.state;
    // A first page still loading counts although it has no products yet, and so does a loaded page
    // that turned out empty.
    return loading || loadingMore || loadedPages > 0 || products.length > 0 || watchedPage.view !== undefined;
  }
}
