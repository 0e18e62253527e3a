import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { isInteger, type JsonObject, objectList, parseJson, parseObject } from '../../base/json.ts';
import { SingleFlight } from '../../base/single-flight.ts';
import { CatalogQuery } from '../../domain/catalog-query.ts';
import { isCatalogRevision } from '../../domain/catalog-revision.ts';
import { PortableCatalog } from '../../domain/portable-catalog.ts';
import { PortableProduct } from '../../domain/portable-product.ts';
import { Product } from '../../domain/product.ts';
import { type CatalogStorage, snapshotPointerKey } from '../catalog-storage.ts';
import { DirtyMark } from './reading/dirty-mark.ts';
import type { ReplicaReaders } from './reading/page-source.ts';
import { ReplicaCalendar } from './reading/replica-calendar.ts';
import { ReplicaRun, type RunOptions } from './reading/replica-run.ts';
import type { CatalogReplicaOutcome, CatalogValidationIssue } from './replica-outcome.ts';
import { Overtaken, RunEnd } from './run-end.ts';
import { questionOf } from './search/snapshot-index.ts';
import { SnapshotReader } from './search/snapshot-reader.ts';

/** Decides whether a synchronisation may go on, in place of the application being in front. */
export type Authorization = () => boolean | Promise<boolean>;

/** What is stored: how much, since when, and whether it still counts as the shop's present catalog. */
export interface VerifiedCatalogStatus {
  readonly fresh: boolean;
  readonly products: number;
  readonly models: number;
  /** Milliseconds since 1970. */
  readonly savedAt: number;
}

const latestTime = 8_640_000_000_000_000;

/**
 * Local replica of the whole public catalog: one snapshot, replaced atomically. Decides when a synchronisation is due,
 * allowed and worth another try. Single flight. Gives notice whenever there is something new to show.
 */
export class CatalogReplica extends ChangeNotifier {
  readonly storage: CatalogStorage;
  private readonly _readers: ReplicaReaders;
  private readonly _clock: Clock;
  private readonly _calendar: ReplicaCalendar;
  private readonly _dirtyMark: DirtyMark;
  private readonly _flight = new SingleFlight<boolean>();
  private readonly _snapshot: SnapshotReader;
  private _eligible: boolean;
  private _paused = false;
  private _wakers: (() => void)[] = [];
  private _observedRevision: string | undefined;
  private _observedInvalid = false;
  /** Rises with every known change of the catalog; work begun before it is stale. */
  private _invalidationCount = 0;
  /** The same without the changes that are only feared. */
  private _changeCount = 0;

  constructor(storage: CatalogStorage, readers: ReplicaReaders, eligible = true, clock: Clock = systemClock) {
    super();
    this.storage = storage;
    this._readers = readers;
    this._eligible = eligible;
    this._snapshot = new SnapshotReader(storage, clock);
    this._clock = clock;
    this._calendar = new ReplicaCalendar(clock);
    this._dirtyMark = new DirtyMark(storage, clock);
  }

  get outcome(): CatalogReplicaOutcome {
    return this._calendar.outcome;
  }

  get validation(): CatalogValidationIssue | undefined {
    return this._calendar.validation;
  }

  get blocked(): boolean {
    return this._calendar.blocked;
  }

  /** A run waits for the application to come to the front. */
  get paused(): boolean {
    return this._paused;
  }

  get synchronizing(): boolean {
    return this._flight.running !== undefined;
  }

  /** Whether runs may go on by themselves: the application is in front. */
  get eligible(): boolean {
    return this._eligible;
  }

  set eligible(eligible: boolean) {
    if (this._eligible === eligible) return;
    this._eligible = eligible;
    if (!eligible) {
      this._snapshot.release();
      // The phone may end the application from now on.
      void this._dirtyMark.settled();
    }
    this._wake();
    this.notifyListeners();
  }

  get repairable(): boolean {
    return !this.disposed && this._calendar.repairable;
  }

  /** Milliseconds until the next try by itself. */
  get retryAfter(): number | undefined {
    return this._calendar.retryAfter;
  }

  /** Milliseconds until the shopper may begin a repair. */
  get manualRetryAfter(): number | undefined {
    return this.disposed ? undefined : this._calendar.manualRetryAfter;
  }

  /** Whether the shopper's own try may begin now; lifts the block that she sees. */
  beginManualRepair(): boolean {
    return !this.disposed && this._eligible && !this.synchronizing && this._calendar.begin();
  }

  /**
   * Renews what is stored, or joins the run under way; true when the catalog on the phone is up to date. A `sparing`
   * run, for which nobody asks, leaves a snapshot that was read a short while ago as it is.
   */
  async synchronize(authorized?: Authorization, force = false, sparing = false): Promise<boolean> {
    if (this._flight.running) return this._flight.running;
    const run = this._flight.run(() => this._synchronize(authorized, { force, sparing }));
    this.notifyListeners();
    try {
      return await run;
    } finally {
      this.notifyListeners();
    }
  }

  /** Takes in the revision of a fresh answer seen elsewhere; true when a synchronisation is worth scheduling. */
  async observeFreshRevision(revision: string | undefined): Promise<boolean> {
    const isBehind = await this._isBehind(revision);
    if (isBehind) this.notifyListeners();
    return isBehind;
  }

  /** The catalog has changed: runs under way end, and what is stored no longer counts as fresh. */
  invalidate(): void {
    this._calendar.reset();
    this._invalidate();
    this.notifyListeners();
  }

  /** The catalog may have changed unseen: as after a change, but one page of the shop can show that it has not. */
  doubt(): void {
    this._calendar.reset();
    this._invalidate({ isDoubt: true });
    this.notifyListeners();
  }

  /** A page of any listing as the JSON text of an answer; nothing when the stored catalog can't answer it exactly. */
  async page(query: CatalogQuery, page: number): Promise<string | undefined> {
    if (page < 1 || this.disposed) return undefined;
    try {
      if (query.key === CatalogQuery.all.key)
        return await this.storage.readSnapshotPage(snapshotPointerKey, page);
      const question = questionOf(query, page);
      return await this._snapshot.ask(({ index }) => index.page(question));
    } catch {
      return undefined; // the caller has other copies, or says that the shop can't be reached
    }
  }

  /** Those of the products that are stored. */
  async products(ids: readonly number[]): Promise<readonly Product[]> {
    if (this.disposed) return [];
    const text = await this._snapshot.ask(({ index }) => index.products(ids)).catch(() => undefined);
    return objectList(parseJson(text ?? '')).map(Product.fromJson);
  }

  /** The stored models of a product, marked as a copy. */
  async models(productId: number): Promise<JsonObject | undefined> {
    if (productId <= 0 || this.disposed) return undefined;
    try {
      const text = await this._snapshot.ask(({ index }) => index.models(productId));
      if (text === undefined) return undefined;
      const marks = { snapshot_complete: true, complete: false, cached: true, catalog_replica_cached: true };
      return { ...parseObject(text), ...marks };
    } catch {
      return undefined; // the caller says that the shop can't be reached
    }
  }

  /** What is stored, once all of it has been checked; fails only when the storage does. */
  async verifiedStatus(): Promise<VerifiedCatalogStatus | undefined> {
    const isCurrent = this._watch();
    const dirtyMark = await this._dirtyMark.read();
    if (!isCurrent()) return undefined;
    const status = await this._snapshot.ask(({ pointer }) => {
      const { total, model_count: models, at } = pointer;
      if (pointer.models_complete !== true || !isInteger(total) || !isInteger(models)) return undefined;
      if (!isInteger(at) || at < 1 || at > latestTime) return undefined;
      const isUnchanged = !this._dirtyMark.failed && (pointer.dirty_token ?? '') === dirtyMark;
      return { fresh: isUnchanged && this._calendar.isYoung(at), products: total, models, savedAt: at };
    });
    return isCurrent() ? status : undefined;
  }

  /** An index of everything that is stored, to be handed to another phone. */
  async portableIndex(): Promise<PortableCatalog | undefined> {
    if (this.disposed) return undefined;
    return this._snapshot.ask(async ({ index, pointer }) => {
      const rows = await index.portableRows();
      if (rows.length === 0) return undefined;
      if (!isCatalogRevision(pointer.revision)) throw new FormatError('catalog revision');
      return new PortableCatalog(
        pointer.revision,
        rows.map((row) => new PortableProduct(...row)),
      );
    });
  }

  override dispose(): void {
    super.dispose();
    this._invalidationCount++;
    this._snapshot.release();
    this._wake();
  }

  private async _isBehind(revision: string | undefined): Promise<boolean> {
    const isCurrent = this._watch();
    const text = await this.storage.read(snapshotPointerKey).catch(() => undefined);
    const pointer = parseObject(text);
    if (!isCurrent()) return false;
    if (!isCatalogRevision(revision)) {
      if (!this._observedInvalid) {
        this._observedInvalid = true;
        this._invalidate({ keepObservation: true, isDoubt: true });
      }
      return true;
    }
    if (pointer.complete === true && pointer.revision === revision) return this._calendar.forgive(revision);
    if (revision === this._observedRevision) {
      this._calendar.forgive(revision);
      // A run has seen this revision first, and has failed: without a mark the old snapshot would pass for current.
      const isMarked = (pointer.dirty_token ?? '') !== (await this._dirtyMark.read().catch(() => undefined));
      if (!isMarked && !this.synchronizing && isCurrent()) this._invalidate({ keepObservation: true });
    } else {
      this._observedRevision = revision;
      this._calendar.reset();
      this._invalidate({ keepObservation: true });
    }
    return true;
  }

  private async _synchronize(authorized: Authorization | undefined, options: RunOptions): Promise<boolean> {
    const calendar = this._calendar;
    if (!this.disposed && !calendar.mayRead(options.sparing)) return false;
    const isUnchanged = this._watch();
    const changeCount = this._changeCount;
    let isOver = false;
    const isCurrent = () => !isOver && isUnchanged();
    const run = new ReplicaRun({
      storage: this.storage,
      dirtyMark: this._dirtyMark,
      readers: this._readers,
      clock: this._clock,
      calendar,
      isCurrent,
      isReady: () => this._isReady(isCurrent, authorized),
      isSupervised: authorized !== undefined,
      onRevision: (revision) => {
        this._observedRevision = revision;
      },
    });
    try {
      const result = await run.run(options);
      if (typeof result === 'object') {
        calendar.rest(result.staysUntil);
        return false;
      }
      if (result !== 'fresh') this._observedInvalid = false;
      calendar.succeed(result);
      return true;
    } catch (error) {
      isOver = true;
      const end = error instanceof RunEnd ? error : new RunEnd('storageFailure');
      calendar.fail(end, { isOvertaken: end instanceof Overtaken || changeCount !== this._changeCount });
      return false;
    } finally {
      isOver = true;
      this._wake(); // pages that were asked for ahead are not waited for any more
    }
  }

  private async _isReady(isCurrent: () => boolean, authorized: Authorization | undefined): Promise<boolean> {
    if (authorized) return isCurrent() && (await authorized()) && isCurrent();
    while (isCurrent() && !this._eligible) {
      this._paused = true;
      await new Promise<void>((resolve) => this._wakers.push(resolve));
    }
    this._paused = false;
    return isCurrent();
  }

  /** Tells from now on whether nothing has changed since. */
  private _watch(): () => boolean {
    const count = this._invalidationCount;
    return () => !this.disposed && this._invalidationCount === count;
  }

  private _invalidate({ keepObservation = false, isDoubt = false } = {}): void {
    this._invalidationCount++;
    if (!isDoubt) this._changeCount++;
    if (!keepObservation) {
      this._observedRevision = undefined;
      this._observedInvalid = false;
    }
    this._wake();
    this._dirtyMark.renew(this._invalidationCount, { isDoubt });
  }

  private _wake(): void {
    for (const wake of this._wakers.splice(0)) wake();
  }
}
