import type { Clock } from '../../base/clock.ts';
import { FormatError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { utf8Length } from '../../base/utf8.ts';
import type { CatalogPage } from '../../domain/catalog-page.ts';
import { productsPerPage } from '../../domain/catalog-query.ts';
import { isCatalogRevision } from '../../domain/catalog-revision.ts';
import type { Product } from '../../domain/product.ts';
import { spareMoment } from '../../toolkit/spare-moment.ts';
import { CatalogQueryCancelled } from '../catalog-read-errors.ts';
import { type CatalogStorage, maxSnapshotBytes } from '../catalog-storage.ts';
import { StoreException } from '../store-exception.ts';
import { findProducts, MixedPages, mixedSnapshot } from './mixed-snapshot.ts';
import { RunEnd } from './run-end.ts';
import { categoryFingerprint, type ReplicaPage, SnapshotBuilder } from './snapshot-builder.ts';
import { type Chapter, UnfinishedSnapshot } from './unfinished-snapshot.ts';

/**
 * A distant shop is mostly waited for, so several pages are on their way at a time. On a slow line more of them would
 * stand in the shopper's way; a quick one carries more, and the catalog is there before the shop changes it again.
 */
const fewestAtOnce = 3;
const mostAtOnce = 10;
/** Of the products on one page. */
const modelsAtOnce = 4;
/** A line that brings a page within this time is quick. */
const quickMs = 250;
/** A read that dies on the way is asked for again; only when that fails too is it the line that is bad. */
const attempts = 3;
/** So many pages from all over a large catalog tell how long the others are. */
const probes = 7;

/** How the replica reads the shop. */
export interface ReplicaReaders {
  /** One page of the whole public catalog, with its category tree on the first; at this revision when one is given. */
  readPage(page: number, revision: string | undefined): Promise<CatalogPage>;
  /** Every model of a product, at this revision when one is given; `continueRead` says whether they are still wanted. */
  readModels(
    product: Product,
    revision: string | undefined,
    continueRead: () => Promise<boolean>,
  ): Promise<JsonObject>;
  /** Whether the same read may succeed a little later. */
  isTransient(error: unknown): boolean;
}

export interface ReadingParts {
  readonly storage: CatalogStorage;
  readonly readers: ReplicaReaders;
  readonly clock: Clock;
  /** False as soon as the catalog was invalidated or the replica is gone. */
  readonly isCurrent: () => boolean;
  /** Waits until the run may read on; false when it must end. */
  readonly isReady: () => Promise<boolean>;
  /** The application has left the front, which may end the reads under way but not the run. */
  readonly isInterrupted: () => boolean;
  readonly onRevision: (revision: string) => void;
}

/**
 * Reads the catalog at one revision, and goes on where an earlier reading was left. In a shop that changes faster than
 * it can be read, it puts together pages of several states.
 */
export class ReplicaReading {
  private readonly _parts: ReadingParts;
  private _pagesRead = 0;
  private _hasMoved = false;
  private _pagesAtOnce = fewestAtOnce;
  private _part: UnfinishedSnapshot | undefined;
  /** Those that this reading has together, as they are stored. */
  private _pages: ReadonlyMap<string, Uint8Array> = new Map();

  constructor(parts: ReadingParts) {
    this._parts = parts;
  }

  /** How many pages the shop has sent. */
  get pagesRead(): number {
    return this._pagesRead;
  }

  /** The shop's catalog has changed meanwhile. */
  get hasMoved(): boolean {
    return this._hasMoved;
  }

  /** The next reading will find more than this one has found. To be asked once everything is kept. */
  hasComeFurther({ isOvertaken }: { readonly isOvertaken: boolean }): boolean {
    const { _part: part, _pages: pages } = this;
    if (!part || (isOvertaken && !part.outlivesChange)) return false;
    return pages.size > (part.isMixed ? 1 : part.found);
  }

  /** Since when the catalog was read, if it has changed meanwhile. */
  get mixedSince(): number | undefined {
    return this._part?.isMixed ? this._part.since : undefined;
  }

  /** Writes down what was read, so that another reading can go on there. */
  async keep(): Promise<void> {
    await this._part?.keep(this._pages);
  }

  /** Tells of the state in which the catalog is. */
  readFirst(): Promise<ReplicaPage> {
    return this._readPage(1);
  }

  /** `isAskedFor`: the shopper wants to have the present catalog. */
  async readAll(first: ReplicaPage, isAskedFor: boolean): Promise<SnapshotBuilder> {
    const { storage, clock } = this._parts;
    const part = await UnfinishedSnapshot.open(storage, first, { now: clock.now(), isAskedFor });
    if (part.isTooLarge) throw new RunEnd('capacityExceeded');
    this._part = part;
    const snapshot = part.isMixed ? undefined : new SnapshotBuilder(first);
    try {
      return await (snapshot ? this._readOneState(first, part, snapshot) : this._readOn(first, part));
    } catch (error) {
      if (snapshot?.isFull) await part.refuse();
      if (error instanceof RunEnd && error.validation) await part.forget();
      throw error;
    }
  }

  /** The catalog must not have moved while it was read. */
  async readFirstAgain(first: ReplicaPage, snapshot: SnapshotBuilder): Promise<void> {
    await this.awaitReadiness();
    // Asked for as the first time, so that the shop need only say that nothing has changed.
    const again = await this._read(() => this._parts.readers.readPage(1, undefined));
    await this.awaitReadiness();
    const isSame =
      !again.cached &&
      again.revision === first.revision &&
      again.total === first.total &&
      again.hasMore === first.hasMore &&
      again.products.length === first.products.length &&
      again.products.every((product, at) => product.id === first.products[at]?.id);
    if (!isSame) this._giveUpMoved();
    const fingerprint = categoryFingerprint(first, first.revision);
    if (fingerprint === undefined || fingerprint !== categoryFingerprint(again, first.revision)) {
      snapshot.distrustTaxonomy();
    }
  }

  async awaitReadiness(): Promise<void> {
    if (!(await this._parts.isReady())) throw new RunEnd('superseded');
  }

  mustBeCurrent(): void {
    if (!this._parts.isCurrent()) throw new RunEnd('superseded');
  }

  private async _readOneState(
    first: ReplicaPage,
    part: UnfinishedSnapshot,
    snapshot: SnapshotBuilder,
  ): Promise<SnapshotBuilder> {
    this._pages = snapshot.pages;
    for await (const { page, models } of this._chapters(first, part)) {
      await snapshot.add(page, async ({ id }) => models.get(id) ?? {});
    }
    snapshot.checkWhole();
    return snapshot;
  }

  /** Reads the rest of a catalog that has changed since the beginning, and may go on changing. */
  private async _readOn(first: ReplicaPage, part: UnfinishedSnapshot): Promise<SnapshotBuilder> {
    const rest = new MixedPages();
    this._pages = rest.pages;
    const revisions: string[] = [];
    for await (const chapter of this._chapters(first, part)) {
      revisions.push(chapter.page.revision);
      rest.add(chapter);
    }
    await this.keep();
    const { ids: found } = await findProducts(part);
    // What has moved up from one state to the next stands at the end of the last page of the former one.
    for (const [place, revision] of revisions.slice(0, -1).entries()) {
      if (found.size >= first.total) break;
      if (revision === revisions[place + 1]) continue;
      const chapter = await this._readChapter(part.from + place, first, part);
      for (const { id } of chapter.page.products) found.add(id);
      rest.add(chapter);
    }
    await this.keep();
    try {
      return await mixedSnapshot(first, part);
    } catch (error) {
      if (!(error instanceof RunEnd)) throw error;
      await part.forget(); // what does not fit together, or not on the phone, never will
      throw error.outcome === 'capacityExceeded' ? error : new RunEnd('transientFailure');
    }
  }

  /** In order; several are on their way at a time. */
  private async *_chapters(first: ReplicaPage, part: UnfinishedSnapshot): AsyncGenerator<Chapter> {
    const pageCount = Math.max(1, Math.ceil(first.total / productsPerPage));
    const coming = new Map<number, Promise<Chapter>>();
    const ask = (number: number) => {
      let chapter = coming.get(number);
      if (!chapter) {
        chapter = this._readChapter(number, first, part);
        chapter.catch(() => undefined); // heard of in its turn, unless the run ends before
        coming.set(number, chapter);
      }
      return chapter;
    };
    const mayNotFit = sizeOf({ page: first, models: new Map() }) * pageCount > maxSnapshotBytes;
    if (mayNotFit && part.found === 0 && !part.isMixed) {
      const sizes: number[] = [];
      for (let probe = 1; probe <= probes; probe++)
        sizes.push(sizeOf(await ask(Math.round((pageCount * probe) / (probes + 1)))));
      // The usual length, not the average: a few products with hundreds of models must not speak for all.
      const usual = sizes.toSorted((a, b) => a - b)[(probes - 1) / 2] ?? 0;
      if (usual * pageCount > maxSnapshotBytes) {
        await part.refuse();
        throw new RunEnd('capacityExceeded');
      }
    }
    for (let number = part.from; number <= pageCount; number++) {
      for (let ahead = 0; ahead < this._pagesAtOnce && number + ahead <= pageCount; ahead++)
        ask(number + ahead);
      yield await ask(number);
      coming.delete(number);
      await spareMoment();
    }
  }

  private async _readChapter(number: number, first: ReplicaPage, part: UnfinishedSnapshot): Promise<Chapter> {
    const kept = number <= part.found ? await part.read(number) : undefined;
    if (kept) return kept;
    const state = part.isMixed ? undefined : first;
    const page = state && number === 1 ? state : await this._readPage(number, state);
    const variable = page.products.filter(({ type }) => type === 'variable');
    const models = new Map<number, JsonObject>();
    const { readers, isReady } = this._parts;
    for (let from = 0; from < variable.length; from += modelsAtOnce) {
      await this.awaitReadiness();
      const group = variable.slice(from, from + modelsAtOnce).map(async (product) => {
        const answer = await this._read(() => readers.readModels(product, state?.revision, isReady));
        models.set(product.id, answer);
      });
      await Promise.all(group);
    }
    return { page, models };
  }

  private async _readPage(number: number, first?: ReplicaPage): Promise<ReplicaPage> {
    await this.awaitReadiness();
    const asked = performance.now();
    const page = await this._read(() => this._parts.readers.readPage(number, first?.revision));
    const isQuick = performance.now() - asked < quickMs;
    this._pagesAtOnce = isQuick ? Math.min(this._pagesAtOnce + 1, mostAtOnce) : fewestAtOnce;
    this._pagesRead++;
    const { revision, total } = page;
    if (page.cached) throw new RunEnd('transientFailure');
    if (!isCatalogRevision(revision) || total === undefined || total < 0) {
      throw new RunEnd('invalidResponse', 'metadata');
    }
    if (first && (revision !== first.revision || total !== first.total)) this._giveUpMoved();
    this._parts.onRevision(revision);
    return { ...page, revision, total };
  }

  private _giveUpMoved(): never {
    this._hasMoved = true;
    throw new RunEnd('transientFailure');
  }

  /** One read of the shop. What it throws says something about the shop, not about this phone. */
  private async _read<T>(read: () => Promise<T>, attempt = 1): Promise<T> {
    let answer: T;
    try {
      answer = await read();
    } catch (error) {
      const isTransient = this._parts.readers.isTransient(error);
      if (error instanceof StoreException && error.statusCode === 409) this._hasMoved = true;
      const wasCancelled = error instanceof CatalogQueryCancelled;
      if (wasCancelled && !this._parts.isInterrupted()) throw new RunEnd('superseded');
      // The shop's own word counts at once.
      const hasDied = isTransient && !(error instanceof StoreException) && attempt < attempts;
      if (wasCancelled || hasDied) {
        await this.awaitReadiness();
        return this._read(read, attempt + Number(hasDied));
      }
      if (error instanceof FormatError || error instanceof TypeError || error instanceof SyntaxError) {
        throw new RunEnd('invalidResponse', 'payload');
      }
      throw new RunEnd(isTransient ? 'transientFailure' : 'invalidResponse');
    }
    this.mustBeCurrent();
    return answer;
  }
}

/** About what a page takes when it is stored. */
function sizeOf({ page, models }: Chapter): number {
  return utf8Length(JSON.stringify([page.products.map(({ json }) => json), ...models.values()]));
}
