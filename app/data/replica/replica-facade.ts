import { ValueNotifier } from '../../base/change-notifier.ts';
import type { Clock } from '../../base/clock.ts';
import { ConnectionError, TimeoutError } from '../../base/errors.ts';
import type { Generation } from '../../base/generation.ts';
import type { JsonObject } from '../../base/json.ts';
import type { Uri } from '../../base/uri.ts';
import type { CatalogQuery } from '../../domain/catalog-query.ts';
import type { PortableCatalog } from '../../domain/portable-catalog.ts';
import type { CatalogStorage } from '../catalog-storage.ts';
import type { StoreReader } from '../readers/store-reader.ts';
import { isRefusal, StoreException } from '../store-exception.ts';
import { type Authorization, CatalogReplica, type VerifiedCatalogStatus } from './catalog-replica.ts';
import type { CatalogReplicaOutcome, CatalogValidationIssue } from './replica-outcome.ts';
import type { ReplicaReaders } from './replica-run.ts';

export interface ReplicaSync {
  /** Decides whether the run may go on, in place of the application being in front. */
  readonly authorized?: Authorization;
  /** The shopper asked for it: lifts a block and reads everything afresh. */
  readonly repair?: boolean;
}

/** The offline catalog as the rest of the application sees it. */
export class ReplicaFacade {
  /** Rises whenever there is something new to show. */
  readonly changes = new ValueNotifier(0);
  private readonly _reader: StoreReader;
  private readonly _catalogGeneration: Generation;
  private readonly _replica: CatalogReplica;
  /** What is stored may be older than what is known of the shop: the next run takes nothing for fresh. */
  private _dirty = false;

  constructor(parts: {
    reader: StoreReader;
    storage: CatalogStorage;
    catalogGeneration: Generation;
    readers: Omit<ReplicaReaders, 'isTransient'>;
    clock: Clock;
  }) {
    this._reader = parts.reader;
    this._catalogGeneration = parts.catalogGeneration;
    this._replica = new CatalogReplica(parts.storage, { ...parts.readers, isTransient }, true, parts.clock);
  }

  get disposed(): boolean {
    return this._replica.disposed;
  }

  /** Whether runs may go on by themselves: the application is in front. */
  get eligible(): boolean {
    return this._replica.eligible;
  }

  set eligible(eligible: boolean) {
    if (eligible === this._replica.eligible) return;
    this._replica.eligible = eligible;
    this._notify();
  }

  get syncing(): boolean {
    return this._replica.synchronizing;
  }

  get blocked(): boolean {
    return this._replica.blocked;
  }

  get outcome(): CatalogReplicaOutcome {
    return this._replica.paused ? 'paused' : this._replica.outcome;
  }

  get validation(): CatalogValidationIssue | undefined {
    return this._replica.validation;
  }

  get retryAfter(): number | undefined {
    return this._replica.retryAfter;
  }

  get manualRetryAfter(): number | undefined {
    return this._replica.manualRetryAfter;
  }

  get canRepair(): boolean {
    return this._replica.repairable;
  }

  /** Renews the offline catalog, or joins the run under way; true when it is up to date. */
  async sync({ authorized, repair = false }: ReplicaSync = {}): Promise<boolean> {
    const generation = this._catalogGeneration.join();
    const joins = this._replica.synchronizing;
    if (repair) {
      if (!this._replica.beginManualRepair()) return false;
      this._reader.forget(belongsToReplica);
    }
    const run = this._replica.synchronize(authorized, repair || this._dirty);
    if (!joins) this._notify();
    try {
      const isCurrent = await run;
      if (isCurrent && !generation.stale) this._dirty = false;
      return isCurrent;
    } finally {
      if (!joins) this._notify();
    }
  }

  /** Takes in the revision of a fresh answer; true when the offline catalog should be renewed. */
  async observeFreshRevision(revision: string | undefined): Promise<boolean> {
    const isBehind = await this._replica.observeFreshRevision(revision);
    if (isBehind) {
      this._dirty = true;
      this._notify();
    }
    return isBehind;
  }

  invalidate(): void {
    this._dirty = true;
    this._replica.invalidate();
    this._notify();
  }

  /** The JSON text of a page's answer, or nothing. */
  page(query: CatalogQuery, page: number): Promise<string | undefined> {
    return this._replica.page(query, page);
  }

  models(productId: number): Promise<JsonObject | undefined> {
    return this._replica.models(productId);
  }

  async verifiedStatus(): Promise<VerifiedCatalogStatus | undefined> {
    return this.disposed ? undefined : this._replica.verifiedStatus();
  }

  portableCatalog(): Promise<PortableCatalog | undefined> {
    return this._replica.portableIndex();
  }

  dispose(): void {
    if (this.disposed) return;
    this._replica.dispose();
    this.changes.dispose();
  }

  private _notify(): void {
    if (!this.disposed) this.changes.value++;
  }
}

function isTransient(error: unknown): boolean {
  if (error instanceof StoreException) return !isRefusal(error, 408, 409, 425, 429);
  return error instanceof TimeoutError || error instanceof ConnectionError;
}

/** True for the addresses that only the offline catalog reads. */
function belongsToReplica({ path, queryValues }: Uri): boolean {
  if (/^\/(?:app-)?api\/products$/.test(path)) return queryValues?.get('taxonomy_snapshot')?.[0] === '1';
  return /^\/(?:app-)?api\/products\/[0-9]+\/models$/.test(path) && (queryValues?.has('revision') ?? false);
}
