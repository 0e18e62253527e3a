import { isJsonObject } from '../../base/json.ts';
import { SingleFlight } from '../../base/single-flight.ts';
import type { CatalogReadRetry } from '../../data/catalog-read-retry.ts';
import type { ProductDetails } from '../../data/product-details.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { BootstrapLoad } from '../application/bootstrap-load.ts';
import type { LiveConnections } from '../events/live-connections.ts';
import type { WatchedPage } from '../product-pages/watched-page.ts';
import type { CatalogListing } from './catalog-listing.ts';
import type { CatalogMarks } from './catalog-marks.ts';
import type { CatalogRevalidation } from './catalog-revalidation.ts';
import type { ProductMemory } from './product-memory.ts';
import type { ReplicaSchedule } from './replica-schedule.ts';

/**
 * How a retry ended: the page on screen is fresh, something on it still is not, or the shopper has moved on
 * meanwhile.
 */
export type ConnectionRetryOutcome = 'refreshed' | 'stillOffline' | 'superseded';

interface Surroundings {
  readonly repository: Pick<StoreRepository, 'bootstrap' | 'doubtReplica' | 'invalidateCatalog'>;
  readonly details: Pick<ProductDetails, 'invalidate'>;
  readonly bootstrap: Pick<Bootstrap, 'beginRead'>;
  readonly bootstrapLoad: Pick<BootstrapLoad, 'take'>;
  readonly marks: CatalogMarks;
  readonly memory: Pick<ProductMemory, 'outdate'>;
  readonly readRetry: Pick<CatalogReadRetry, 'reset'>;
  readonly listing: CatalogListing;
  readonly revalidation: Pick<CatalogRevalidation, 'readListing'>;
  readonly watchedPage: WatchedPage;
  readonly replica: Pick<ReplicaSchedule, 'schedule'>;
  readonly live: Pick<LiveConnections, 'connect' | 'disconnect'>;
  readonly notify: () => void;
}

const replicaDelay = 3000;

/** The shopper's own retry: connects anew, and reads again what is on screen. Single flight. */
export class ConnectionRetry {
  private readonly _hub: Surroundings;
  private readonly _flight = new SingleFlight<ConnectionRetryOutcome>();

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  get isRunning(): boolean {
    return this._flight.running !== undefined;
  }

  /** Whoever asks during a retry shares it. */
  run(): Promise<ConnectionRetryOutcome> {
    const { running } = this._flight;
    if (running) return running;
    const outcome = this._flight.run(() => this._retry(this._watch()));
    this._hub.notify();
    const end = () => this._hub.notify();
    outcome.then(end, end);
    return outcome;
  }

  /** Gives a test that holds while the shopper stays with what is on screen now. */
  private _watch(): () => boolean {
    const { marks, listing, watchedPage } = this._hub;
    const moment = marks.now();
    const { key } = listing.state.query;
    const { view } = watchedPage;
    return () =>
      moment.isRequestCurrent &&
      moment.isAccountCurrent &&
      listing.state.query.key === key &&
      watchedPage.isStill(view);
  }

  private async _retry(isCurrent: () => boolean): Promise<ConnectionRetryOutcome> {
    const { repository, details, marks, memory, readRetry, listing, watchedPage, replica, live } = this._hub;
    await Promise.resolve();
    if (!isCurrent()) return 'superseded';
    readRetry.reset();
    memory.outdate();
    repository.invalidateCatalog({ replica: false });
    repository.doubtReplica();
    details.invalidate(undefined);
    const moment = marks.now();
    live.disconnect();
    live.connect();
    await Promise.all([this._readBootstrap(isCurrent), this._readScreen()]);
    // What has changed since then is read like every change: the shop is there.
    const isFound = () => listing.isReadSince(moment) && watchedPage.isFresh;
    // With the new connection everything counts as changed, also what was read a moment before. A weak line loses a page.
    const isWorthIt = !moment.isCatalogCurrent || !listing.state.offline;
    if (isCurrent() && !isFound() && isWorthIt) await this._readScreen();
    if (!isCurrent()) return 'superseded';
    replica.schedule(replicaDelay);
    if (isFound()) return 'refreshed';
    listing.missed();
    return 'stillOffline';
  }

  private async _readScreen(): Promise<void> {
    const { revalidation, watchedPage } = this._hub;
    await Promise.all([revalidation.readListing(), watchedPage.refresh()]);
  }

  /** Never fails: what the shop offers can wait, what is on screen can't. */
  private async _readBootstrap(isCurrent: () => boolean): Promise<void> {
    const { repository, bootstrap, bootstrapLoad, live } = this._hub;
    const read = bootstrap.beginRead();
    const document = await repository.bootstrap().catch(() => undefined);
    if (!document || !isCurrent()) return;
    if (!isJsonObject(document.capabilities) || !isJsonObject(document.endpoints)) return;
    bootstrapLoad.take(document, read);
    live.connect();
  }
}
