import { intValue, type JsonObject, type JsonValue, objectList } from '../../base/json.ts';
import { type PackJson, packJson, unpackJson } from '../../base/packed-json.ts';
import { PassLoop } from '../../base/pass-loop.ts';
import { sameJson } from '../../base/same-json.ts';
import { requestUuid } from '../../base/uuid.ts';
import { tileJson } from '../../domain/tile-json.ts';
import type { SecureStore } from '../../platform/platform.ts';
import { readFormerCopies } from './former-copies.ts';

type Products = Map<number, JsonObject>;

/** A text with copies, packed. */
interface CopiesText {
  /** The long text's name; a short one has that of the long one beside which it counts. */
  readonly edition: string;
  readonly products: Products;
  readonly length: number;
}

interface StoredCopies extends CopiesText {
  /** Former texts that were to go when this one was written: the phone may have died before. */
  readonly formerKeys: readonly string[];
}

/** With more news than these the long text is written anew. */
const mostNews = 32;

/**
 * Offline copies of the products in one of the shopper's lists, as much of them as tiles show. A snapshot holds them, a delta
 * beside it what is new since: one change costs little, however long the list is, and a great many at once cost one snapshot.
 * The delta names its snapshot, so that it never counts for another one.
 */
export class ProductCopies {
  private readonly _store: SecureStore;
  private readonly _name: string;
  private readonly _pack: PackJson;
  private _wanted: ReadonlyMap<number, JsonObject> = new Map();
  /** What is on the phone and will stay there, as far as it was read or written in this run. */
  private readonly _kept: Products = new Map();
  /** What the long text holds; nothing when that is not certain. */
  private _long: CopiesText | undefined;
  /** What all the short texts beside this long one have cost. */
  private _spent = 0;
  /** Where the products lay before there was a long text. */
  private _formerKeys: readonly string[] = [];
  private readonly _passes = new PassLoop(() => this._tidy());

  constructor(store: SecureStore, name: string, pack: PackJson = packJson) {
    this._store = store;
    this._name = name;
    this._pack = pack;
  }

  /** Reads the copies of these products, and of others that lie beside them. */
  async read(ids: Iterable<number>): Promise<ReadonlyMap<number, JsonObject>> {
    const wanted = [...ids];
    if (wanted.length === 0) return new Map();
    const [long, news] = await Promise.all([this._read(this._name), this._read(this._newsKey)]);
    if (long) {
      this._long = long;
      this._formerKeys = long.formerKeys;
      this._learn(long.products);
      if (news?.edition === long.edition) {
        this._learn(news.products);
        this._spent = news.length;
      }
    } else {
      const { products, keys } = await readFormerCopies(this._store, this._name, wanted);
      this._formerKeys = keys;
      this._learn(byId(products));
    }
    return new Map(this._kept);
  }

  /** The phone has a copy that shows the same. */
  has(id: number, product: JsonObject): boolean {
    return holds(this._kept, id, product);
  }

  /**
   * From now on the phone keeps these products. Others leave when a text is written anew, at the latest when they are more
   * than these. Ends with whether the phone has all of them.
   */
  async keep(products: ReadonlyMap<number, JsonObject>): Promise<boolean> {
    this._wanted = products;
    if (this._isTidy && !this._passes.isRunning) return true;
    // Before anything is written: from here on nobody may rely on what will not be there.
    for (const id of [...this._kept.keys()]) {
      const product = products.get(id);
      if (!product || !this.has(id, product)) this._kept.delete(id);
    }
    await this._passes.request();
    return this._isTidy;
  }

  private get _isTidy(): boolean {
    const hasAll = [...this._wanted].every(([id, product]) => this.has(id, product));
    return hasAll && !this._isMostlyUnused && this._formerKeys.length === 0;
  }

  private get _isMostlyUnused(): boolean {
    return (this._long?.products.size ?? 0) > 2 * this._wanted.size;
  }

  private async _tidy(): Promise<void> {
    if (this._isTidy) return; // the pass before has written it all
    const wanted = new Map(this._wanted);
    try {
      if (wanted.size === 0) await this._clear();
      else await this._write(wanted);
      if (this._formerKeys.length > 0) await this._deleteFormer(wanted);
    } catch {
      return; // until the list changes again
    }
    // What has been wanted otherwise meanwhile is written by the next pass.
    for (const [id, product] of this._wanted) if (holds(wanted, id, product)) this._kept.set(id, product);
  }

  private async _write(wanted: Products): Promise<void> {
    const long = this._long;
    if (long && !this._isMostlyUnused && this._formerKeys.length === 0) {
      const news = new Map([...wanted].filter(([id, product]) => !holds(long.products, id, product)));
      const text = news.size > mostNews ? undefined : await this._pack(copiesOf(long.edition, news));
      // Of many changes that come one after another, each costs the short text, which grows.
      if (text && this._spent + text.length < long.length) {
        this._spent += text.length;
        return this._store.write(this._newsKey, text);
      }
    }
    const edition = requestUuid();
    const text = await this._pack(copiesOf(edition, wanted, this._formerKeys));
    this._long = undefined;
    await this._store.write(this._name, text);
    this._long = { edition, products: wanted, length: text.length };
    this._spent = 0;
  }

  private async _deleteFormer(wanted: Products): Promise<void> {
    for (const key of this._formerKeys) {
      await this._store.delete(key);
      this._formerKeys = this._formerKeys.slice(1);
    }
    if (!this._long) return;
    this._long = undefined; // it still names them
    await this._write(wanted);
  }

  private async _clear(): Promise<void> {
    this._long = undefined;
    await this._store.delete(this._name);
    await this._store.delete(this._newsKey);
  }

  private _learn(products: Products): void {
    for (const [id, product] of products) this._kept.set(id, product);
  }

  private get _newsKey(): string {
    return `${this._name}:news`;
  }

  /** Nothing when there is none that can be read. */
  private async _read(key: string): Promise<StoredCopies | undefined> {
    const text = await this._store.read(key);
    if (text === undefined) return undefined;
    const [edition, ...others] = await unpackJson(text);
    if (typeof edition !== 'string') return undefined;
    const formerKeys = others.flatMap((value) => (Array.isArray(value) ? value.map(String) : []));
    return { edition, formerKeys, products: byId(objectList(others)), length: text.length };
  }
}

/** Tiles are made one by one, as they are packed. */
function* copiesOf(
  edition: string,
  products: Products,
  formerKeys: readonly string[] = [],
): Iterable<JsonValue> {
  yield edition;
  if (formerKeys.length > 0) yield [...formerKeys];
  for (const product of products.values()) yield tileJson(product);
}

function byId(products: readonly JsonObject[]): Products {
  return new Map(products.map((product) => [intValue(product.id), product]));
}

/** Whether such a copy is among them that shows the same. */
function holds(copies: Products, id: number, product: JsonObject): boolean {
  const copy = copies.get(id);
  if (!copy || copy === product) return copy !== undefined;
  const isSame = sameJson(shownOf(copy), shownOf(product));
  if (isSame) copies.set(id, product); // so that the next look is a short one
  return isSame;
}

/** Without what nobody sees: who has told the copy, and whether it leaves out a member or names it as unknown. */
function shownOf(product: JsonObject): JsonObject {
  const members = Object.entries(tileJson(product));
  return Object.fromEntries(members.filter(([name, value]) => name !== 'told_by' && value !== null));
}
