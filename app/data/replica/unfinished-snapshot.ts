import { intValue, type JsonObject, objectList, objectMap, parseObject } from '../../base/json.ts';
import { productsPerPage } from '../../domain/catalog-query.ts';
import { Product } from '../../domain/product.ts';
import { spareMoment } from '../../toolkit/spare-moment.ts';
import { type CatalogStorage, partPageKey, partPointerKey } from '../catalog-storage.ts';
import type { ReplicaPage } from './snapshot-builder.ts';

/** A page with the models of its products. */
export interface Chapter {
  readonly page: ReplicaPage;
  readonly models: ReadonlyMap<number, JsonObject>;
}

/** So many pages are soon read again, and a catalog that is all of one state is the better one. */
const fewPages = 100;
/** Whoever asks for the present catalog gets no pages of former states that are older. */
const longestMs = 1_800_000;

interface OpeningOptions {
  /** In milliseconds since 1970. */
  readonly now: number;
  /** The shopper asks for the present catalog. */
  readonly isAskedFor: boolean;
}

/**
 * What earlier readings left behind when they broke off: their pages, or the word that the catalog is too large. As long
 * as the shop stands still, a reading goes on there. When the catalog has changed it begins anew, but not again and
 * again: in a shop that changes faster than it can be read, it goes on with pages of the new state.
 */
export class UnfinishedSnapshot {
  private readonly _storage: CatalogStorage;
  private readonly _first: ReplicaPage;
  /** How many pages, from the first, need not be read. */
  readonly found: number;
  /** Pages of former states are kept as well. */
  readonly isMixed: boolean;
  /** The page with which a reading that goes on in a new state begins. */
  readonly from: number;
  /** When the oldest of the pages was read, in milliseconds since 1970. */
  readonly since: number;
  /** No catalog of so many products fits on this phone. */
  readonly isTooLarge: boolean;
  /** Pages have been read in vain. */
  private readonly _wasOvertaken: boolean;
  /** Pages of former states, in the order in which they were read. */
  private readonly _older: number;
  /** How many pages of this reading are kept. */
  private _kept: number;

  private constructor(
    storage: CatalogStorage,
    first: ReplicaPage,
    note: JsonObject,
    { now, isAskedFor }: OpeningOptions,
  ) {
    const pages = intValue(note.pages);
    const isOld = Math.abs(now - intValue(note.since)) > longestMs;
    const isSame = note.revision === first.revision && note.total === first.total && !note.mixed;
    const isOvertaken = note.revision !== undefined && !isSame;
    const isWorthIt = (note.overtaken === true || pages > fewPages) && !(isAskedFor && isOld);
    this.isMixed = isOvertaken && isWorthIt;
    // Products may have moved up to it since, from the one behind: the last page is read once more.
    const last = intValue(note.last, pages);
    const hasMore = last * productsPerPage < first.total;
    this._storage = storage;
    this._first = first;
    this.found = isSame ? pages : 0;
    this.from = this.isMixed ? Math.max(1, last + Number(!hasMore)) : 1;
    this.since = isSame || this.isMixed ? intValue(note.since, now) : now;
    this.isTooLarge = first.total >= intValue(note.too_many, Infinity);
    this._wasOvertaken = isOvertaken || note.overtaken === true;
    this._older = this.isMixed ? pages : 0;
    this._kept = this.found;
  }

  /** What is kept from now on is of use even if the catalog changes. */
  get outlivesChange(): boolean {
    return this._wasOvertaken || this._kept > fewPages;
  }

  /** Takes up what was left, as far as it is of use for the catalog that this first page tells of. */
  static async open(
    storage: CatalogStorage,
    first: ReplicaPage,
    options: OpeningOptions,
  ): Promise<UnfinishedSnapshot> {
    const note = parseObject(await storage.read(partPointerKey));
    return new UnfinishedSnapshot(storage, first, note, options);
  }

  /** One of the pages that were found; nothing when it is lost. */
  async read(number: number): Promise<Chapter | undefined> {
    const chapter = await this._read(number, this._first.revision);
    return number === 1 && chapter ? { ...chapter, page: this._first } : chapter;
  }

  /** Everything that is kept, in the order in which it was read. */
  async *chapters(): AsyncGenerator<Chapter> {
    for (let at = 1; at <= this._older + this._kept; at++) {
      const chapter = await this._read(at);
      if (chapter) yield chapter;
      await spareMoment();
    }
  }

  /** Keeps the pages of a reading that may not come to its end. */
  async keep(pages: ReadonlyMap<string, Uint8Array>): Promise<void> {
    const before = this._older + this._kept;
    const news = [...pages.values()].slice(this._kept);
    // A page that was read once more is worth nothing by itself. Without any, the note tells that they were in vain.
    if (before > 0 && news.length === 0) return;
    if (this.isMixed && pages.size < 2) return;
    this._kept = pages.size;
    const { revision, total } = this._first;
    const note = {
      revision,
      total,
      pages: this._older + this._kept,
      last: this.from + this._kept - 1,
      since: this.since,
      overtaken: this._wasOvertaken,
      mixed: this.isMixed,
    };
    const kept = new Map(news.map((page, at) => [partPageKey(before + at + 1), page]));
    await this._storage.keepPart(JSON.stringify(note), kept);
  }

  /** The catalog does not fit, and won't as long as the shop has no fewer products. */
  async refuse(): Promise<void> {
    await this._storage.keepPart(JSON.stringify({ too_many: this._first.total }), new Map());
  }

  /** The shop has given what does not fit together: next time everything is read afresh. */
  async forget(): Promise<void> {
    await this._storage.remove(partPointerKey);
  }

  private async _read(at: number, revision?: string): Promise<Chapter | undefined> {
    const [bytes] = await this._storage.readSnapshotPages([partPageKey(at)]).catch(() => []);
    const stored = parseObject(bytes);
    const { page, has_more: hasMore } = objectMap(stored.pagination);
    if (!bytes || (revision !== undefined && (stored.revision !== revision || page !== at))) return undefined;
    const products = objectList(stored.items).map(Product.fromJson);
    const models = Object.entries(objectMap(stored.models));
    return {
      page: { ...this._first, products, hasMore: hasMore === true, taxonomySnapshot: undefined },
      models: new Map(models.map(([id, answer]) => [Number(id), objectMap(answer)])),
    };
  }
}
