import { FormatError } from '../../../base/errors.ts';
import { inGroups } from '../../../base/in-groups.ts';
import type { JsonObject } from '../../../base/json.ts';
import type { CatalogPage } from '../../../domain/catalog-page.ts';
import { isCatalogRevision } from '../../../domain/catalog-revision.ts';
import type { Product } from '../../../domain/product.ts';
import { spareMoment } from '../../../toolkit/spare-moment.ts';
import { CatalogQueryCancelled } from '../../catalog-read-errors.ts';
import { isOvertaken } from '../../shop-failures.ts';
import { StoreException } from '../../store-exception.ts';
import { Overtaken, RunEnd } from '../run-end.ts';
import type { ReplicaPage } from '../snapshot/snapshot-builder.ts';

/**
 * A distant shop is mostly waited for, so several pages are on their way at a time. On a slow line more of them would
 * stand in the shopper's way; a quick one carries more, and the catalog is there before the shop changes it again.
 */
const fewestAtOnce = 3;
const mostAtOnce = 10;
/** A line that brings a page within this time is quick. */
const quickMs = 250;
/** A read that dies on the way is asked for again; only when that fails too is it the line that is bad. */
const attempts = 3;

/** How the replica reads the shop. */
export interface ReplicaReaders {
  /** One page of the whole public catalog, with its category tree on the first; at this revision when one is given. */
  readPage(page: number, revision: string | undefined): Promise<CatalogPage>;
  /** Every model of a product at a revision; `continueRead` says whether they are still wanted. */
  readModels(product: Product, revision: string, continueRead: () => Promise<boolean>): Promise<JsonObject>;
  /** Whether the same read may succeed a little later. */
  isTransient(error: unknown): boolean;
}

export interface SourceParts {
  readonly readers: ReplicaReaders;
  /** False as soon as the catalog has changed. */
  readonly isCurrent: () => boolean;
  /** Waits until the run may read on; false when it must end. */
  readonly isReady: () => Promise<boolean>;
  readonly onRevision: (revision: string) => void;
}

/** A page with the models of its products. */
export interface Chapter {
  readonly page: ReplicaPage;
  readonly models: ReadonlyMap<number, JsonObject>;
}

/** Fetches the pages of one revision of the catalog, lost ones again. What ends that is thrown as a `RunEnd`. */
export class PageSource {
  private readonly _parts: SourceParts;
  private _pagesAtOnce = fewestAtOnce;

  constructor(parts: SourceParts) {
    this._parts = parts;
  }

  /** With `first`, the page must be of the same state of the catalog. */
  async readPage(number: number, first?: ReplicaPage): Promise<ReplicaPage> {
    await this.awaitReadiness();
    const asked = performance.now();
    const page = await this._read(() => this._parts.readers.readPage(number, first?.revision));
    const isQuick = performance.now() - asked < quickMs;
    this._pagesAtOnce = isQuick ? Math.min(this._pagesAtOnce + 1, mostAtOnce) : fewestAtOnce;
    const { revision, total } = page;
    if (page.cached) throw new RunEnd('transientFailure');
    if (!isCatalogRevision(revision) || total === undefined || total < 0) {
      throw new RunEnd('invalidResponse', 'metadata');
    }
    if (first && (revision !== first.revision || total !== first.total)) throw new Overtaken();
    this._parts.onRevision(revision);
    return { ...page, revision, total };
  }

  /** All pages up to `last`, several of which are on their way at a time. */
  chapters(first: ReplicaPage, last: number): ChapterQueue {
    const read = (number: number) => this._readChapter(number, first);
    return new ChapterQueue(last, read, () => this._pagesAtOnce);
  }

  async awaitReadiness(): Promise<void> {
    if (!(await this._parts.isReady())) throw new RunEnd('superseded');
  }

  mustBeCurrent(): void {
    if (!this._parts.isCurrent()) throw new RunEnd('superseded');
  }

  private async _readChapter(number: number, first: ReplicaPage): Promise<Chapter> {
    const { readers, isReady } = this._parts;
    const page = number === 1 ? first : await this.readPage(number, first);
    const variable = page.products.filter(({ type }) => type === 'variable');
    const models = new Map<number, JsonObject>();
    await inGroups(variable, async (product) => {
      await this.awaitReadiness();
      const answer = await this._read(() => readers.readModels(product, first.revision, isReady));
      models.set(product.id, answer);
    });
    return { page, models };
  }

  /** One read of the shop. What it throws says something about the shop, not about this phone. */
  private async _read<T>(read: () => Promise<T>, attempt = 1): Promise<T> {
    let answer: T;
    try {
      answer = await read();
    } catch (error) {
      const isTransient = this._parts.readers.isTransient(error);
      if (isOvertaken(error)) throw new Overtaken();
      if (error instanceof CatalogQueryCancelled) throw new RunEnd('superseded');
      // The shop's own word counts at once.
      if (isTransient && !(error instanceof StoreException) && attempt < attempts) {
        await this.awaitReadiness();
        return this._read(read, attempt + 1);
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

/** Prefetch queue: several pages are on their way at a time, and come out in order. */
export class ChapterQueue {
  private readonly _last: number;
  private readonly _read: (number: number) => Promise<Chapter>;
  private readonly _atOnce: () => number;
  private readonly _coming = new Map<number, Promise<Chapter>>();

  constructor(last: number, read: (number: number) => Promise<Chapter>, atOnce: () => number) {
    this._last = last;
    this._read = read;
    this._atOnce = atOnce;
  }

  /** One of them before its turn, in which it is not read again. */
  ask(number: number): Promise<Chapter> {
    let chapter = this._coming.get(number);
    if (!chapter) {
      chapter = this._read(number);
      chapter.catch(() => undefined); // heard of in its turn, unless the run ends before
      this._coming.set(number, chapter);
    }
    return chapter;
  }

  async *all(): AsyncGenerator<Chapter> {
    for (let number = 1; number <= this._last; number++) {
      for (let ahead = 0; ahead < this._atOnce() && number + ahead <= this._last; ahead++)
        void this.ask(number + ahead);
      yield await this.ask(number);
      this._coming.delete(number);
      await spareMoment();
    }
  }
}
