import { intValue, type JsonObject, objectList, parseJson } from '../../base/json.ts';
import { PassLoop } from '../../base/pass-loop.ts';
import { sameJson } from '../../base/same-json.ts';
import { tileJson } from '../../domain/tile-json.ts';
import type { SecureStore } from '../../platform/platform.ts';

type Products = ReadonlyMap<number, JsonObject>;

/** Of a list of a thousand products four lie in each. */
const drawers = 256;
/** A phone that has kept its lists for long has them in so few, until they have moved. */
const formerDrawers = 64;

/**
 * What tiles show of the products in one of the shopper's lists, kept for a time without the network. The products
 * lie in many small texts, by their ids: a change costs one of them, however long the list is.
 */
export class ProductCopies {
  private readonly _store: SecureStore;
  private readonly _name: string;
  private _wanted: Products = new Map();
  /** What is on the phone and will stay there, as far as it was read or written in this run. */
  private readonly _kept = new Map<number, JsonObject>();
  /** Drawers that hold something else than they should. */
  private readonly _untidy = new Set<number>();
  private readonly _passes = new PassLoop(() => this._tidy());

  constructor(store: SecureStore, name: string) {
    this._store = store;
    this._name = name;
  }

  /** Reads the copies of these products, and of others that lie beside them. */
  async read(ids: Iterable<number>): Promise<Products> {
    const places = new Set([...ids].map(drawerOf).flatMap((drawer) => [drawer, drawer % formerDrawers]));
    const texts = [...places].map(
      async (drawer) => [drawer, await this._store.read(this._key(drawer))] as const,
    );
    const misplaced = new Map<number, JsonObject>();
    for (const [drawer, text] of await Promise.all(texts)) {
      for (const product of objectList(parseJson(text ?? ''))) {
        const id = intValue(product.id);
        if (drawerOf(id) !== drawer) {
          misplaced.set(id, product);
          this._untidy.add(drawer);
        } else if (!this._kept.has(id)) this._kept.set(id, product);
      }
    }
    return new Map([...misplaced, ...this._kept]);
  }

  /** The phone has a copy that shows the same. */
  has(id: number, product: JsonObject): boolean {
    const kept = this._kept.get(id);
    if (!kept || kept === product) return kept !== undefined;
    const isSame = sameJson(shownOf(kept), shownOf(product));
    if (isSame) this._kept.set(id, product); // so that the next look is a short one
    return isSame;
  }

  /**
   * From now on the phone keeps these products. Others leave when their drawer is written for another one, or when nothing
   * in it is wanted any more. Ends with whether the phone has all of them.
   */
  async keep(products: Products): Promise<boolean> {
    this._wanted = products;
    const used = new Set([...products.keys()].map(drawerOf));
    const missing = [...products].filter(([id, product]) => !this.has(id, product)).map(([id]) => id);
    const unused = [...this._kept.keys()].filter((id) => !used.has(drawerOf(id)));
    for (const id of [...missing, ...unused]) this._untidy.add(drawerOf(id));
    // Before their drawers are written: from here on nobody may rely on them.
    for (const id of missing) this._kept.delete(id);
    for (const id of this._kept.keys()) {
      if (!products.has(id) && this._untidy.has(drawerOf(id))) this._kept.delete(id);
    }
    if (this._untidy.size > 0) await this._passes.request();
    return this._untidy.size === 0;
  }

  private async _tidy(): Promise<void> {
    // One after another, so that a long list holds nobody up; last those that still hold what belongs into the others.
    const needed = new Set<number>();
    for (const drawer of [...this._untidy].sort((a, b) => b - a)) {
      if (needed.has(drawer)) continue;
      this._untidy.delete(drawer);
      const contents = [...this._wanted].filter(([id]) => drawerOf(id) === drawer);
      try {
        await this._write(drawer, contents);
        for (const [id, product] of contents) {
          if (this._wanted.get(id) === product) this._kept.set(id, product);
        }
      } catch {
        this._untidy.add(drawer); // until the list changes again
        needed.add(drawer % formerDrawers); // its contents may still lie there alone
      }
    }
  }

  private _write(drawer: number, contents: readonly (readonly [number, JsonObject])[]): Promise<void> {
    if (contents.length === 0) return this._store.delete(this._key(drawer));
    const tiles = contents.map(([, product]) => tileJson(product));
    return this._store.write(this._key(drawer), JSON.stringify(tiles));
  }

  private _key(drawer: number): string {
    return `${this._name}:${drawer}`;
  }
}

/** Without what nobody sees: who has told the copy, and whether it leaves out a member or names it as unknown. */
function shownOf(product: JsonObject): JsonObject {
  const members = Object.entries(tileJson(product));
  return Object.fromEntries(members.filter(([name, value]) => name !== 'told_by' && value !== null));
}

function drawerOf(id: number): number {
  return id % drawers;
}
