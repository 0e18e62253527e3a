import { intValue, type JsonObject, parseObject } from '../../base/json.ts';
import { snapshotPointerKey } from '../catalog-storage.ts';
import type { DirtyMark } from './dirty-mark.ts';
import { type ReadingParts, ReplicaReading } from './replica-reading.ts';
import { RunEnd } from './run-end.ts';
import type { SnapshotBuilder } from './snapshot-builder.ts';

/** A stored snapshot of this age is renewed even if nothing is known to have changed. */
export const freshnessMs = 21_600_000;
/** A changed one is read again by itself when it is so old, and the later the longer it is: an hour costs the same. */
const restMs = 1_800_000;
const restPerPageMs = 20_000;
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

export interface RunParts extends ReadingParts {
  readonly dirtyMark: DirtyMark;
  /** Somebody outside decides whether the run may go on, and may have changed the catalog herself. */
  readonly isSupervised: boolean;
}

/**
 * One synchronisation: reads the whole catalog, at one revision unless the shop changes all the time, and commits it as
 * one snapshot, or leaves the stored one as it was. Ends with a result, or throws a `RunEnd`.
 */
export class ReplicaRun {
  readonly reading: ReplicaReading;
  private readonly _parts: RunParts;

  constructor(parts: RunParts) {
    this._parts = parts;
    this.reading = new ReplicaReading(parts);
  }

  async run(options: RunOptions): Promise<RunResult> {
    try {
      return await this._run(options);
    } catch (error) {
      if (!this._parts.isCurrent()) throw new RunEnd('superseded');
      throw error instanceof RunEnd ? error : new RunEnd('storageFailure');
    }
  }

  private async _run({ force, sparing }: RunOptions): Promise<RunResult> {
    const { reading } = this;
    const { storage, dirtyMark, clock, isSupervised } = this._parts;
    await reading.awaitReadiness();
    await dirtyMark.repair();
    const pointer = parseObject(await storage.read(snapshotPointerKey));
    const dirtyToken = await dirtyMark.read();
    reading.mustBeCurrent();
    const certainToken = String(pointer.dirty_token ?? '');
    const mayStay = !force && this._isYoung(pointer);
    if (mayStay && certainToken === dirtyToken) return 'fresh';
    const staysUntil = sparing && mayStay ? restEnd(pointer) : 0;
    const mustStay = staysUntil > clock.now();
    if (mustStay && !(await dirtyMark.isDoubt(dirtyToken, certainToken))) return { staysUntil };

    const first = await reading.readFirst();
    const isSame = first.revision === pointer.revision && first.total === pointer.total;
    if (mayStay && isSame) {
      await reading.awaitReadiness();
      if (await dirtyMark.dispelDoubt(dirtyToken, certainToken)) {
        reading.mustBeCurrent();
        return 'confirmed';
      }
    }
    if (mustStay) return { staysUntil };
    const snapshot = await reading.readAll(first, force);
    const { mixedSince } = reading;
    if (mixedSince !== undefined) return this._commitOutdated(snapshot, mixedSince);
    await reading.readFirstAgain(first, snapshot);
    if (isSupervised) {
      await reading.awaitReadiness();
      if ((await dirtyMark.read()) !== dirtyToken) throw new RunEnd('superseded');
      await reading.awaitReadiness();
    }

    const text = snapshot.pointer(clock.now(), dirtyToken);
    const committed = await storage.commitSnapshot(snapshotPointerKey, text, snapshot.pages);
    await dirtyMark.settled();
    reading.mustBeCurrent();
    // What was committed carries the old mark, so nobody takes it for fresh.
    if ((await dirtyMark.read()) !== dirtyToken) throw new RunEnd('superseded');
    reading.mustBeCurrent();
    if (!committed) throw new RunEnd('storageFailure');
    await dirtyMark.forgetDoubt();
    return 'committed';
  }

  /** The catalog has changed while it was read: what the phone has of it is of use, but old from the beginning. */
  private async _commitOutdated(snapshot: SnapshotBuilder, since: number): Promise<RunResult> {
    await this.reading.awaitReadiness();
    const text = snapshot.pointer(since, outdated);
    const committed = await this._parts.storage.commitSnapshot(snapshotPointerKey, text, snapshot.pages);
    if (!committed) throw new RunEnd('storageFailure');
    return 'committed';
  }

  /** Complete, and new enough as long as nothing has changed. */
  private _isYoung(pointer: JsonObject): boolean {
    const age = this._parts.clock.now() - intValue(pointer.at);
    return (
      pointer.complete === true &&
      pointer.models_complete === true &&
      pointer.taxonomy_requested === true &&
      age >= 0 &&
      age < freshnessMs
    );
  }
}

/** When a changed snapshot is worth another reading. */
function restEnd({ at, pages }: JsonObject): number {
  const count = Array.isArray(pages) ? pages.length : 0;
  return intValue(at) + Math.max(restMs, count * restPerPageMs);
}
