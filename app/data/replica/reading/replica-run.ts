import type { Clock } from '../../../base/clock.ts';
import { intValue, type JsonObject, parseObject } from '../../../base/json.ts';
import { unreachable } from '../../../base/unreachable.ts';
import { type CatalogStorage, snapshotPointerKey } from '../../catalog-storage.ts';
import { RunEnd } from '../run-end.ts';
import type { SnapshotBuilder } from '../snapshot/snapshot-builder.ts';
import type { CatalogReading } from './catalog-reading.ts';
import type { DirtyMark } from './dirty-mark.ts';
import { KeptPages } from './kept-pages.ts';
import { MixedReading } from './mixed-reading.ts';
import { OneStateReading } from './one-state-reading.ts';
import { PageSource, type SourceParts } from './page-source.ts';
import type { ReplicaCalendar } from './replica-calendar.ts';

/** In the place of a dirty mark, and never the present one. */
const outdated = 'outdated';

/**
 * Whether the stored snapshot was taken for current, proved to be current by one page, or was replaced. It may also
 * be out of date and stay until a moment, in milliseconds since 1970.
 */
export type RunResult = 'fresh' | 'confirmed' | 'committed' | { readonly staysUntil: number };

export interface RunOptions {
  /** Reads everything, whatever is stored. */
  readonly force: boolean;
  /** Nobody asks for it: a snapshot that was read a short while ago is good enough. */
  readonly sparing: boolean;
}

export interface RunParts extends SourceParts {
  readonly storage: CatalogStorage;
  readonly clock: Clock;
  readonly dirtyMark: DirtyMark;
  readonly calendar: ReplicaCalendar;
  /** Somebody outside decides whether the run may go on, and may have changed the catalog herself. */
  readonly isSupervised: boolean;
}

/**
 * One synchronisation: reads the whole catalog, at one revision unless the shop changes all the time, and commits it as
 * one snapshot, or leaves the stored one as it was. Ends with a result, or throws a `RunEnd`.
 */
export class ReplicaRun {
  private readonly _parts: RunParts;
  private readonly _source: PageSource;
  private _reading: CatalogReading | undefined;

  constructor(parts: RunParts) {
    this._parts = parts;
    this._source = new PageSource(parts);
  }

  /** How many pages the shop has sent. */
  get pagesRead(): number {
    return this._source.pagesRead;
  }

  /** Writes down what was read, so that another run can go on there. */
  async keep(): Promise<void> {
    await this._reading?.keep();
  }

  /** The next run will find more than this one has, also if the catalog `hasChanged`. To be asked once everything is kept. */
  hasComeFurther(hasChanged: boolean): boolean {
    return this._reading?.hasComeFurther(hasChanged || this._source.hasMoved) ?? false;
  }

  async run(options: RunOptions): Promise<RunResult> {
    try {
      return await this._run(options);
    } catch (error) {
      if (!this._source.isWanted) throw new RunEnd('superseded');
      throw error instanceof RunEnd ? error : new RunEnd('storageFailure');
    }
  }

  private async _run({ force, sparing }: RunOptions): Promise<RunResult> {
    const source = this._source;
    const { storage, dirtyMark, clock, calendar } = this._parts;
    await source.awaitReadiness();
    await dirtyMark.repair();
    const pointer = parseObject(await storage.read(snapshotPointerKey));
    const dirtyToken = await dirtyMark.read();
    source.mustBeWanted();
    const certainToken = String(pointer.dirty_token ?? '');
    const mayStay = !force && isWhole(pointer) && calendar.isYoung(intValue(pointer.at));
    if (mayStay && certainToken === dirtyToken) return 'fresh';
    const staysUntil = sparing && mayStay ? calendar.staysUntil(pointer) : 0;
    if (staysUntil > 0 && !(await dirtyMark.isDoubt(dirtyToken, certainToken))) return { staysUntil };

    const first = await source.readFirst();
    const isSame = first.revision === pointer.revision && first.total === pointer.total;
    if (mayStay && isSame) {
      await source.awaitReadiness();
      if (await dirtyMark.dispelDoubt(dirtyToken, certainToken)) {
        source.mustBeWanted();
        return 'confirmed';
      }
    }
    if (staysUntil > 0) return { staysUntil };

    const phone = new KeptPages(storage, first);
    const beginning = await phone.beginning(clock.now(), force);
    switch (beginning.kind) {
      case 'tooLarge':
        throw new RunEnd('capacityExceeded');
      case 'mixed': {
        source.outliveChanges();
        const snapshot = await this._read(new MixedReading(source, first, phone, beginning), phone);
        return this._commitOutdated(snapshot, beginning.since);
      }
      case 'anew':
      case 'goingOn': {
        const reading = new OneStateReading(source, first, phone, beginning);
        const snapshot = await this._read(reading, phone);
        await reading.confirm();
        return this._commitCurrent(snapshot, dirtyToken);
      }
      default:
        return unreachable(beginning);
    }
  }

  private async _read(reading: CatalogReading, phone: KeptPages): Promise<SnapshotBuilder> {
    this._reading = reading;
    try {
      return await reading.read();
    } catch (error) {
      if (error instanceof RunEnd && error.validation) await phone.forget();
      throw error;
    }
  }

  private async _commitCurrent(snapshot: SnapshotBuilder, dirtyToken: string): Promise<RunResult> {
    const source = this._source;
    const { dirtyMark, clock, isSupervised } = this._parts;
    if (isSupervised) {
      await source.awaitReadiness();
      if ((await dirtyMark.read()) !== dirtyToken) throw new RunEnd('superseded');
      await source.awaitReadiness();
    }
    const committed = await this._commit(snapshot, clock.now(), dirtyToken);
    await dirtyMark.settled();
    source.mustBeWanted();
    // What was committed carries the old mark, so nobody takes it for fresh.
    if ((await dirtyMark.read()) !== dirtyToken) throw new RunEnd('superseded');
    source.mustBeWanted();
    if (!committed) throw new RunEnd('storageFailure');
    await dirtyMark.forgetDoubt();
    return 'committed';
  }

  /** The catalog has changed while it was read: what the phone has of it is of use, but old from the beginning. */
  private async _commitOutdated(snapshot: SnapshotBuilder, since: number): Promise<RunResult> {
    await this._source.awaitReadiness();
    if (!(await this._commit(snapshot, since, outdated))) throw new RunEnd('storageFailure');
    return 'committed';
  }

  private _commit(snapshot: SnapshotBuilder, at: number, dirtyToken: string): Promise<boolean> {
    const text = snapshot.pointer(at, dirtyToken);
    return this._parts.storage.commitSnapshot(snapshotPointerKey, text, snapshot.pages);
  }
}

/** Nothing is missing in the snapshot of this pointer. */
function isWhole(pointer: JsonObject): boolean {
  return pointer.complete === true && pointer.models_complete === true && pointer.taxonomy_requested === true;
}
