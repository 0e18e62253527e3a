import { intValue, type JsonObject, objectList, objectMap, parseObject } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { type CatalogStorage, partPageKey, partPointerKey } from '../catalog-storage.ts';
import type { ReplicaPage } from './snapshot-builder.ts';

/** A page with the models of its products. */
export interface Chapter {
  readonly page: ReplicaPage;
  readonly models: ReadonlyMap<number, JsonObject>;
}

/** What an earlier reading left behind when it broke off: its pages, or the word that the catalog is too large. */
export class UnfinishedSnapshot {
  private readonly _storage: CatalogStorage;
  private readonly _first: ReplicaPage;
  /** How many pages, from the first, need not be read. */
  readonly found: number;
  private _kept: number;
  /** No catalog of so many products fits on this phone. */
  readonly isTooLarge: boolean;

  private constructor(storage: CatalogStorage, first: ReplicaPage, note: JsonObject) {
    const isSame = note.revision === first.revision && note.total === first.total;
    this._storage = storage;
    this._first = first;
    this.found = isSame ? intValue(note.pages) : 0;
    this._kept = this.found;
    this.isTooLarge = first.total >= intValue(note.too_many, Infinity);
  }

  /** Takes up what was left, as far as it belongs to the catalog that this first page tells of. */
  static async open(storage: CatalogStorage, first: ReplicaPage): Promise<UnfinishedSnapshot> {
    return new UnfinishedSnapshot(storage, first, parseObject(await storage.read(partPointerKey)));
  }

  /** One of these pages; nothing when it is lost. */
  async read(number: number): Promise<Chapter | undefined> {
    const { revision, total } = this._first;
    const [bytes] = await this._storage.readSnapshotPages([partPageKey(number)]).catch(() => []);
    const stored = parseObject(bytes);
    const { page, has_more: hasMore } = objectMap(stored.pagination);
    if (stored.revision !== revision || page !== number) return undefined;
    const products = objectList(stored.items).map(Product.fromJson);
    const models = Object.entries(objectMap(stored.models));
    return {
      page:
        number === 1
          ? this._first
          : { ...this._first, products, hasMore: hasMore === true, taxonomySnapshot: undefined, total },
      models: new Map(models.map(([id, answer]) => [Number(id), objectMap(answer)])),
    };
  }

  /** Keeps the pages of a reading that may not come to its end. */
  async keep(pages: ReadonlyMap<string, Uint8Array>): Promise<void> {
    const news = [...pages.values()].slice(this._kept);
    if (news.length === 0) return;
    const { revision, total } = this._first;
    const kept = new Map(news.map((page, at) => [partPageKey(this._kept + at + 1), page]));
    this._kept = pages.size;
    await this._storage.keepPart(JSON.stringify({ revision, total, pages: pages.size }), kept);
  }

  /** The catalog does not fit, and won't as long as the shop has no fewer products. */
  async refuse(): Promise<void> {
    await this._storage.keepPart(JSON.stringify({ too_many: this._first.total }), new Map());
  }

  /** The shop has given what does not fit together: next time everything is read afresh. */
  async forget(): Promise<void> {
    await this._storage.remove(partPointerKey);
  }
}
