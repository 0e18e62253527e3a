import type { Clock } from '../../../base/clock.ts';
import { intValue, type JsonObject, parseObject } from '../../../base/json.ts';
import { utf8Length } from '../../../base/utf8.ts';
import { productsPerPage } from '../../../domain/catalog-query.ts';
import { type CatalogStorage, maxSnapshotBytes, snapshotPointerKey } from '../../catalog-storage.ts';
import { Overtaken, RunEnd } from '../run-end.ts';
import { categoryFingerprint, type ReplicaPage, SnapshotBuilder } from '../snapshot/snapshot-builder.ts';
import type { DirtyMark } from './dirty-mark.ts';
import { type Chapter, type ChapterQueue, PageSource, type SourceParts } from './page-source.ts';
import type { ReplicaCalendar } from './replica-calendar.ts';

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

/** So many pages from all over a large catalog tell how long the others are. */
const probes = 7;

/**
 * One synchronisation: reads the whole catalog at one revision and commits it as one snapshot, or leaves the stored one
 * as it was. Ends with a result, or throws a `RunEnd`.
 */
export class ReplicaRun {
  private readonly _parts: RunParts;
  private readonly _source: PageSource;

  constructor(parts: RunParts) {
    this._parts = parts;
    this._source = new PageSource(parts);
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
    const source = this._source;
    const { storage, dirtyMark, calendar } = this._parts;
    await source.awaitReadiness();
    await dirtyMark.repair();
    const pointer = parseObject(await storage.read(snapshotPointerKey));
    const dirtyToken = await dirtyMark.read();
    source.mustBeCurrent();
    const certainToken = String(pointer.dirty_token ?? '');
    const mayStay = !force && isWhole(pointer) && calendar.isYoung(intValue(pointer.at));
    if (mayStay && certainToken === dirtyToken) return 'fresh';
    const staysUntil = sparing && mayStay ? calendar.staysUntil(pointer) : 0;
    if (staysUntil > 0 && !(await dirtyMark.isDoubt(dirtyToken, certainToken))) return { staysUntil };

    const first = await source.readPage(1);
    const isSame = first.revision === pointer.revision && first.total === pointer.total;
    if (mayStay && isSame) {
      await source.awaitReadiness();
      if (await dirtyMark.dispelDoubt(dirtyToken, certainToken)) {
        source.mustBeCurrent();
        return 'confirmed';
      }
    }
    if (staysUntil > 0) return { staysUntil };

    const snapshot = await this._read(first);
    await this._confirm(first, snapshot);
    return this._commit(snapshot, dirtyToken);
  }

  private async _read(first: ReplicaPage): Promise<SnapshotBuilder> {
    const snapshot = new SnapshotBuilder(first);
    const last = Math.max(1, Math.ceil(first.total / productsPerPage));
    const chapters = this._source.chapters(first, last);
    await this._mustFit(first, last, chapters);
    for await (const { page, models } of chapters.all()) snapshot.add(page, models);
    snapshot.checkWhole();
    return snapshot;
  }

  /** Gives up a catalog that is far too large before all of it was read. */
  private async _mustFit(first: ReplicaPage, last: number, chapters: ChapterQueue): Promise<void> {
    if (sizeOf({ page: first, models: new Map() }) * last <= maxSnapshotBytes) return;
    for (let probe = 1; probe <= probes; probe++) {
      const chapter = await chapters.ask(Math.round((last * probe) / (probes + 1)));
      if (sizeOf(chapter) * last <= maxSnapshotBytes) return; // long pages must not speak for short ones
    }
    throw new RunEnd('capacityExceeded');
  }

  /** The catalog must not have moved while it was read. */
  private async _confirm(first: ReplicaPage, snapshot: SnapshotBuilder): Promise<void> {
    const again = await this._source.readPage(1, first);
    await this._source.awaitReadiness();
    const isSame =
      again.hasMore === first.hasMore &&
      again.products.length === first.products.length &&
      again.products.every((product, at) => product.id === first.products[at]?.id);
    if (!isSame) throw new Overtaken();
    const fingerprint = categoryFingerprint(first);
    if (fingerprint === undefined || fingerprint !== categoryFingerprint(again)) snapshot.distrustTaxonomy();
  }

  private async _commit(snapshot: SnapshotBuilder, dirtyToken: string): Promise<RunResult> {
    const source = this._source;
    const { storage, dirtyMark, clock, isSupervised } = this._parts;
    if (isSupervised) {
      if ((await dirtyMark.read()) !== dirtyToken) throw new RunEnd('superseded');
      await source.awaitReadiness();
    }
    const pointer = snapshot.pointer(clock.now(), dirtyToken);
    const committed = await storage.commitSnapshot(snapshotPointerKey, pointer, snapshot.pages);
    await dirtyMark.settled();
    source.mustBeCurrent();
    // What was committed carries the old mark, so nobody takes it for fresh.
    if ((await dirtyMark.read()) !== dirtyToken) throw new RunEnd('superseded');
    source.mustBeCurrent();
    if (!committed) throw new RunEnd('storageFailure');
    await dirtyMark.forgetDoubt();
    return 'committed';
  }
}

/** Nothing is missing in the snapshot of this pointer. */
function isWhole(pointer: JsonObject): boolean {
  return pointer.complete === true && pointer.models_complete === true && pointer.taxonomy_requested === true;
}

/** About what a page takes when it is stored. */
function sizeOf({ page, models }: Chapter): number {
  return utf8Length(JSON.stringify([page.products.map(({ json }) => json), ...models.values()]));
}
