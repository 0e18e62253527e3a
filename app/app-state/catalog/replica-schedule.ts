import type { Clock, Timer } from '../../base/clock.ts';
import type { StoreRepository } from '../../data/store-repository.ts';
import type { Bootstrap } from '../application/bootstrap.ts';
import type { CatalogMoment } from './catalog-marks.ts';

interface Surroundings {
  readonly repository: Pick<
    StoreRepository,
    | 'catalogReplicaBlocked'
    | 'catalogReplicaCanRepair'
    | 'catalogReplicaEligible'
    | 'catalogReplicaManualRetryAfter'
    | 'catalogReplicaRetryAfter'
    | 'catalogReplicaSyncing'
    | 'observeFreshCatalogRevision'
    | 'replicaDisposed'
    | 'syncCatalogReplica'
    | 'verifiedCatalogStatus'
  >;
  readonly bootstrap: Bootstrap;
  readonly clock: Clock;
  readonly foreground: boolean;
}

const usualDelay = 10_000;
/** A shop or a shopper that never rests can put it off no longer than this. */
const longestDelay = 20_000;

/** Debounces the synchronisation of the offline catalog: never in the background, never before its back-off ends. */
export class ReplicaSchedule {
  private readonly _hub: Surroundings;
  private _timer: Timer | undefined;
  /** Since when an appointment is being put off. */
  private _since: number | undefined;

  constructor(hub: Surroundings) {
    this._hub = hub;
  }

  /** Renews it after a while. An earlier appointment is put off, but not for ever. */
  schedule(delayMs = usualDelay): void {
    this._timer?.cancel();
    const { repository, clock } = this._hub;
    if (!this._hub.foreground || repository.catalogReplicaBlocked || !this._isOffered) {
      this._since = undefined;
      return;
    }
    const now = clock.monotonic();
    this._since ??= now;
    // Right after a change the time until the next one is longest.
    const delay = now - this._since < longestDelay ? delayMs : 0;
    const wait = Math.max(delay, repository.catalogReplicaRetryAfter ?? 0);
    this._timer = clock.after(wait, () => void this._renew());
  }

  /** Takes in the catalog revision of an answer, or that there was none. Never fails. */
  observe(revision: string | undefined, moment: CatalogMoment): void {
    if (!moment.isCurrent || !this._isOffered) return;
    this._observe(revision, moment).catch(() => undefined); // the next answer brings a revision too
  }

  /** The shopper asks for a repair. Nothing happens while one is not possible. */
  async repair(): Promise<void> {
    const { repository } = this._hub;
    const mayStart =
      this._hub.foreground &&
      this._isOffered &&
      !repository.replicaDisposed &&
      repository.catalogReplicaEligible &&
      repository.catalogReplicaCanRepair &&
      !repository.catalogReplicaSyncing &&
      (repository.catalogReplicaManualRetryAfter ?? 0) < 0.001;
    if (!mayStart) return;
    this._timer?.cancel();
    this._since = undefined;
    if (!(await repository.syncCatalogReplica({ repair: true }))) this._retry();
  }

  private get _isOffered(): boolean {
    return this._hub.bootstrap.capability('catalog');
  }

  private async _observe(revision: string | undefined, moment: CatalogMoment): Promise<void> {
    const { repository } = this._hub;
    const isBehind = await repository.observeFreshCatalogRevision(revision);
    if (isBehind && moment.isCurrent) this.schedule();
    // While the shop is out of reach this catalog answers: the check takes seconds that no search should wait for.
    if (revision === undefined && this._hub.foreground) await repository.verifiedCatalogStatus();
  }

  private async _renew(): Promise<void> {
    this._since = undefined;
    if (!this._hub.foreground) return;
    if (!(await this._hub.repository.syncCatalogReplica({ sparing: true }).catch(() => false))) this._retry();
  }

  private _retry(): void {
    const { catalogReplicaRetryAfter: wait, replicaDisposed } = this._hub.repository;
    if (wait !== undefined && this._hub.foreground && !replicaDisposed) this.schedule(wait);
  }
}
