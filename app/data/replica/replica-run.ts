import type { Clock } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import { intValue, type JsonObject, parseObject } from '../../base/json.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import { productsPerPage } from '../../domain/catalog-query.ts';
import { isCatalogRevision } from '../../domain/catalog-revision.ts';
import type { Product } from '../../domain/product.ts';
import { spareMoment } from '../../toolkit/spare-moment.ts';
import { CatalogQueryCancelled } from '../catalog-read-errors.ts';
import { type CatalogStorage, snapshotPointerKey } from '../catalog-storage.ts';
import type { DirtyMark } from './dirty-mark.ts';
import { RunEnd } from './run-end.ts';
import { categoryFingerprint, type ReplicaPage, SnapshotBuilder } from './snapshot-builder.ts';

/** A stored snapshot of this age is renewed even if nothing is known to have changed. */
export const freshnessMs = 21_600_000;
/** A distant shop is mostly waited for: with two requests ahead the catalog comes in a third of the time. */
const pagesAhead = 2;

/** How the replica reads the shop. */
export interface ReplicaReaders {
  /** One page of the whole public catalog, with its category tree on the first; at this revision when one is given. */
  readPage(page: number, revision: string | undefined): Promise<CatalogPage>;
  /** Every model of a product at this revision; `continueRead` says whether they are still wanted. */
  readModels(product: Product, revision: string, continueRead: () => Promise<boolean>): Promise<JsonObject>;
  /** Whether the same read may succeed a little later. */
  isTransient(error: unknown): boolean;
}

/** Whether the stored snapshot was taken for current, proved to be current by one page, or was replaced. */
export type RunSuccess = 'fresh' | 'confirmed' | 'committed';

export interface RunParts {
  readonly storage: CatalogStorage;
  readonly dirtyMark: DirtyMark;
  readonly readers: ReplicaReaders;
  readonly clock: Clock;
  /** False as soon as the catalog was invalidated or the replica is gone. */
  readonly isCurrent: () => boolean;
  /** Waits until the run may read on; false when it must end. */
  readonly isReady: () => Promise<boolean>;
  /** Somebody outside decides whether the run may go on, and may have changed the catalog herself. */
  readonly isSupervised: boolean;
  /** The application has left the front, which ends the reads under way but not the run. */
  readonly isInterrupted: () => boolean;
  readonly onRevision: (revision: string) => void;
}

/**
 * One synchronisation: reads the whole catalog at one revision and commits it as one snapshot, or leaves
 * the stored one as it was. Ends with "fresh", "confirmed" or "committed", or throws a `RunEnd`.
 */
export class ReplicaRun {
  private readonly _parts: RunParts;

  constructor(parts: RunParts) {
    this._parts = parts;
  }

  async run(force: boolean): Promise<RunSuccess> {
    try {
      return await this._run(force);
    } catch (error) {
      if (!this._parts.isCurrent()) throw new RunEnd('superseded');
      throw error instanceof RunEnd ? error : new RunEnd('storageFailure');
    }
  }

  private async _run(force: boolean): Promise<RunSuccess> {
    const { storage, dirtyMark, clock, isSupervised } = this._parts;
    await this._awaitReadiness();
    await dirtyMark.repair();
    const pointer = parseObject(await storage.read(snapshotPointerKey));
    const dirtyToken = await dirtyMark.read();
    this._mustBeCurrent();
    const certainToken = String(pointer.dirty_token ?? '');
    const mayStay = !force && this._isYoung(pointer);
    if (mayStay && certainToken === dirtyToken) return 'fresh';

    const first = await this._readPage(1);
    const isSame = first.revision === pointer.revision && first.total === pointer.total;
    if (mayStay && isSame) {
      await this._awaitReadiness();
      if (await dirtyMark.dispelDoubt(dirtyToken, certainToken)) {
        this._mustBeCurrent();
        return 'confirmed';
      }
    }
    const snapshot = await this._readAll(first);
    await this._awaitReadiness();
    snapshot.checkWhole();
    await this._readFirstAgain(first, snapshot);
    if (isSupervised) {
      await this._awaitReadiness();
      if ((await dirtyMark.read()) !== dirtyToken) throw new RunEnd('superseded');
      await this._awaitReadiness();
    }

    const text = snapshot.pointer(clock.now(), dirtyToken);
    const committed = await storage.commitSnapshot(snapshotPointerKey, text, snapshot.pages);
    await dirtyMark.settled();
    this._mustBeCurrent();
    // What was committed carries the old mark, so nobody takes it for fresh.
    if ((await dirtyMark.read()) !== dirtyToken) throw new RunEnd('superseded');
    this._mustBeCurrent();
    if (!committed) throw new RunEnd('storageFailure');
    await dirtyMark.forgetDoubt();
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

  private async _readAll(first: ReplicaPage): Promise<SnapshotBuilder> {
    const { isReady, readers } = this._parts;
    const snapshot = new SnapshotBuilder(first);
    const readModels = async (product: Product) => {
      await this._awaitReadiness();
      const models = await this._read(() => readers.readModels(product, first.revision, isReady));
      await spareMoment();
      return models;
    };
    const pageCount = Math.ceil(first.total / productsPerPage);
    const coming: Promise<ReplicaPage>[] = [];
    for (let page = first, asked = 1; ; ) {
      // The next pages are on their way while this one is checked and its models are read.
      while (coming.length < pagesAhead && asked < pageCount) {
        const next = this._readPage(++asked, first);
        next.catch(() => undefined); // heard of in its turn, unless the run ends before
        coming.push(next);
      }
      await snapshot.add(page, readModels);
      const next = coming.shift();
      if (!next) return snapshot;
      await spareMoment();
      page = await next;
    }
  }

  /** The catalog must not have moved while it was read. */
  private async _readFirstAgain(first: ReplicaPage, snapshot: SnapshotBuilder): Promise<void> {
    await this._awaitReadiness();
    const again = await this._read(() => this._parts.readers.readPage(1, first.revision));
    await this._awaitReadiness();
    const isSame =
      !again.cached &&
      again.revision === first.revision &&
      again.total === first.total &&
      again.hasMore === first.hasMore &&
      again.products.length === first.products.length &&
      again.products.every((product, at) => product.id === first.products[at]?.id);
    if (!isSame) throw new RunEnd('transientFailure');
    const fingerprint = categoryFingerprint(first, first.revision);
    if (fingerprint === undefined || fingerprint !== categoryFingerprint(again, first.revision)) {
      snapshot.distrustTaxonomy();
    }
  }

  private async _readPage(number: number, first?: ReplicaPage): Promise<ReplicaPage> {
    await this._awaitReadiness();
    const page = await this._read(() => this._parts.readers.readPage(number, first?.revision));
    const { revision, total } = page;
    if (page.cached) throw new RunEnd('transientFailure');
    if (!isCatalogRevision(revision) || total === undefined || total < 0) {
      throw new RunEnd('invalidResponse', 'metadata');
    }
    if (first && (revision !== first.revision || total !== first.total)) throw new RunEnd('transientFailure');
    this._parts.onRevision(revision);
    return { ...page, revision, total };
  }

  /** One read of the shop. What it throws says something about the shop, not about this phone. */
  private async _read<T>(read: () => Promise<T>): Promise<T> {
    let answer: T;
    try {
      answer = await read();
    } catch (error) {
      if (error instanceof CatalogQueryCancelled) {
        if (!this._parts.isInterrupted()) throw new RunEnd('superseded');
        await this._awaitReadiness();
        return this._read(read);
      }
      if (error instanceof FormatError || error instanceof TypeError || error instanceof SyntaxError) {
        throw new RunEnd('invalidResponse', 'payload');
      }
      throw new RunEnd(this._parts.readers.isTransient(error) ? 'transientFailure' : 'invalidResponse');
    }
    this._mustBeCurrent();
    return answer;
  }

  private async _awaitReadiness(): Promise<void> {
    if (!(await this._parts.isReady())) throw new RunEnd('superseded');
  }

  private _mustBeCurrent(): void {
    if (!this._parts.isCurrent()) throw new RunEnd('superseded');
  }
}
