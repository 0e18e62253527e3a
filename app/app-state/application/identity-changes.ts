import type { CatalogReadRetry } from '../../data/catalog-read-retry.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { AuthController } from '../../features/sign-in/auth-controller.ts';
import type { ClientSupportController } from '../../features/updates/client-support/client-support-controller.ts';
import type { CatalogChanges } from '../catalog/catalog-changes.ts';
import type { CatalogListing } from '../catalog/catalog-listing.ts';
import type { CatalogRevalidation } from '../catalog/catalog-revalidation.ts';
import type { ReplicaSchedule } from '../catalog/replica-schedule.ts';
import type { AccountNews } from '../events/account-news.ts';
import type { EventIntake } from '../events/event-intake.ts';
import type { LiveConnections } from '../events/live-connections.ts';
import type { OrderHints } from '../events/order-hints.ts';
import type { PushServices } from '../events/push-services.ts';
import type { Recovery } from '../events/recovery.ts';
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
  readonly revalidation: Pick<CatalogRevalidation, 'queue'>;
  readonly replica: Pick<ReplicaSchedule, 'schedule'>;
  readonly report: Pick<DeviceReport, 'send'>;
  readonly live: Pick<LiveConnections, 'connect'>;
  readonly recovery: Pick<Recovery, 'whenBack'>;
  readonly notify: () => void;
}

/** Invalidates what belongs to the former shopper as soon as somebody signs in or out. */
export class IdentityChanges {
  private readonly _hub: Surroundings;
  private _last: string | undefined;
  private _stopWaiting: (() => void) | undefined;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Called with every notice of the session. Most of them concern the same shopper. */
  sessionChanged(): void {
    const { auth, live, notify } = this._hub;
    this.tellClientSupport();
    if (auth.sessionIdentity !== this._last) this._begin(auth.sessionIdentity);
    else if (auth.needsNativeAccountCheck) this._checkLater();
    live.connect();
    notify();
  }

  tellClientSupport(): void {
    const { auth, clientSupport } = this._hub;
    if (auth.hasAccount) clientSupport.noteSignIn();
    clientSupport.setAccountSuspended(auth.accountSuspension !== undefined);
  }

  private _begin(identity: string | undefined): void {
    const {
      repository,
      readRetry,
      intake,
      orderHints,
      pushes,
      news,
      changes,
      revalidation,
      replica,
      report,
    } = this._hub;
    readRetry.reset();
    repository.catalogQueryTransport.invalidateContext();
    this._last = identity;
    intake.clear();
    pushes.forgetOpened();
    orderHints.clear();
    news.reset();
    repository.doubtReplica();
    // Prices and assortment may be others for another shopper.
    if (this._showsCatalog) {
      changes.suspectAll();
      revalidation.queue({ listing: true });
    }
    replica.schedule();
    if (identity === undefined) return;
    void report.send();
    queueMicrotask(() => this._checkAccount());
  }

  private get _showsCatalog(): boolean {
    const { listing, watchedPage } = this._hub;
    const { loading, loadingMore, loadedPages, products } = listing.state;
    return loading || loadingMore || loadedPages > 0 || products.length > 0 || watchedPage.view !== undefined;
  }

  /** The account's permissions are not known: they are read again after the outage. */
  private _checkLater(): void {
    this._stopWaiting?.();
    this._stopWaiting = this._hub.recovery.whenBack(() => this._checkAccount());
  }

  private _checkAccount(): void {
    const { auth, foreground } = this._hub;
    if (!foreground || !auth.needsNativeAccountCheck) return;
    auth.refreshProfile().catch(() => undefined); // then it is due again
  }
}
