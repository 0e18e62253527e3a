import { intValue, type JsonObject, objectList, objectMap, parseObject } from '../../../base/json.ts';
import { productsPerPage } from '../../../domain/catalog-query.ts';
import { Product } from '../../../domain/product.ts';
import { spareMoment } from '../../../toolkit/spare-moment.ts';
import { type CatalogStorage, partPageKey, partPointerKey } from '../../catalog-storage.ts';
import type { ReplicaPage } from '../snapshot/snapshot-builder.ts';
import type { Chapter } from './page-source.ts';

/** So many pages are soon read again, and a catalog that is all of one state is the better one. */
export const fewPages = 100;
/** Whoever asks for the present catalog gets no pages of former states that are older. */
const longestMs = 1_800_000;

/** All pages are to be of one state. */
export interface OneStateBeginning {
  /** Going on: the shop stands still, and its first pages are there. */
  readonly kind: 'anew' | 'goingOn';
  /** How many pages need not be read. */
  readonly found: number;
  /** When the oldest of them was read, in milliseconds since 1970. */
  readonly since: number;
  /** Pages have been read in vain. */
  readonly wasOvertaken: boolean;
}

/** The shop changes faster than it can be read: pages of its new state come to those of former ones. */
export interface MixedBeginning {
  readonly kind: 'mixed';
  /** How many pages of former states there are. */
  readonly older: number;
  readonly since: number;
  /** The first page to be read. */
  readonly from: number;
}

/** How a reading begins, after what earlier ones have left that broke off. */
export type Beginning =
  | OneStateBeginning
  | MixedBeginning
  /** No catalog of so many products fits on this phone. */
  | { readonly kind: 'tooLarge' };

/** What is written down beside the pages. */
interface Note {
  readonly pages: number;
  /** The number in the catalog of the one that was read last. */
  readonly last: number;
  readonly since: number;
  readonly overtaken: boolean;
  readonly mixed: boolean;
}

/** The pages on the phone of a catalog that is not whole yet. `first` is its first page as the shop has it now. */
export class KeptPages {
  private readonly _storage: CatalogStorage;
  private readonly _first: ReplicaPage;

  constructor(storage: CatalogStorage, first: ReplicaPage) {
    this._storage = storage;
    this._first = first;
  }

  /** `isAskedFor`: the shopper wants to have the present catalog. `now` in milliseconds since 1970. */
  async beginning(now: number, isAskedFor: boolean): Promise<Beginning> {
    const note = parseObject(await this._storage.read(partPointerKey));
    const { revision, total } = this._first;
    if (total >= intValue(note.too_many, Infinity)) return { kind: 'tooLarge' };
    const pages = intValue(note.pages);
    const since = intValue(note.since, now);
    const wasOvertaken = note.overtaken === true;
    if (note.revision === revision && note.total === total && !note.mixed) {
      return { kind: 'goingOn', since, wasOvertaken, found: pages };
    }
    const isOvertaken = note.revision !== undefined;
    const isOld = Math.abs(now - intValue(note.since)) > longestMs;
    const isWorthIt = (wasOvertaken || pages > fewPages) && !(isAskedFor && isOld);
    if (!isOvertaken || !isWorthIt) return { kind: 'anew', found: 0, since: now, wasOvertaken: isOvertaken };
    // Products may have moved up to it since, from the one behind: the last page is read once more.
    const last = intValue(note.last, pages);
    const hasMore = last * productsPerPage < total;
    return { kind: 'mixed', since, older: pages, from: Math.max(1, last + Number(!hasMore)) };
  }

  /** One page by its place among those that are kept; with `revision` only if it is that one of this state. */
  async read(at: number, revision?: string): Promise<Chapter | undefined> {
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

  /** The first `count`, in the order in which they were read. */
  async *chapters(count: number): AsyncGenerator<Chapter> {
    for (let at = 1; at <= count; at++) {
      const chapter = await this.read(at);
      if (chapter) yield chapter;
      await spareMoment();
    }
  }

  /** Adds the last of the pages that the note speaks of. */
  async add(news: readonly Uint8Array[], note: Note): Promise<void> {
    const { revision, total } = this._first;
    const before = note.pages - news.length;
    const pages = new Map(news.map((page, at) => [partPageKey(before + at + 1), page]));
    await this._storage.keepPart(JSON.stringify({ revision, total, ...note }), pages);
  }

  /** The catalog does not fit, and won't as long as the shop has no fewer products. */
  async refuse(): Promise<void> {
    const note: JsonObject = { too_many: this._first.total };
    await this._storage.keepPart(JSON.stringify(note), new Map());
  }

  /** What the shop has given does not fit together: next time everything is read afresh. */
  async forget(): Promise<void> {
    await this._storage.remove(partPointerKey);
  }
}
