import { isFilledObject, type JsonObject } from '../../base/json.ts';
import type { Product } from '../../domain/product.ts';
import type { CartLine } from '../cart-line.ts';
import { type CartRecord, rowId } from './cart-record.ts';

interface Snapshot {
  readonly generation: number;
  readonly product: JsonObject;
}

/** Cache of the products in carts: the newest copy wins, in whichever order the answers of catalog and cart arrive. */
export class CartSnapshots {
  private readonly _newest = new Map<number, Snapshot>();
  private _generation = 0;
  /** In which generation a product has changed since all of them have. */
  private readonly _changedIn = new Map<number, number>();
  private _allChangedIn = 0;

  /** Rises when the catalog changes. */
  get generation(): number {
    return this._generation;
  }

  /** Marks copies of these products as stale, or of all when none are named; gives the generation before. */
  invalidate(ids?: ReadonlySet<number>): number {
    const before = this._generation++;
    for (const id of ids ?? []) this._changedIn.set(id, this._generation);
    if (!ids) {
      this._changedIn.clear();
      this._allChangedIn = this._generation;
    }
    return before;
  }

  /** Whether the product has changed since something was asked in the given generation. */
  hasChanged(id: number, askedIn: number): boolean {
    return (this._changedIn.get(id) ?? this._allChangedIn) > askedIn;
  }

  /** Puts fresh products of the catalog in the place of older copies, where the lines or a record have them. */
  project(
    products: Iterable<Product>,
    lines: ReadonlyMap<number, CartLine>,
    records: readonly CartRecord[],
  ): void {
    const inRows = new Set(records.flatMap((record) => record.items.map((row) => rowId(row))));
    const fresh = new Map<number, JsonObject>();
    for (const product of products) {
      const { id, json } = product;
      if (!lines.has(id) && !inRows.has(id)) continue;
      this._newest.set(id, { generation: this._generation, product: json });
      fresh.set(id, json);
    }
    if (fresh.size === 0) return;
    for (const record of records) {
      record.items = record.items.map((row) => {
        const product = fresh.get(rowId(row));
        return product ? { ...row, product } : row;
      });
    }
  }

  /** A row of an answer to a question that was asked in the given generation. */
  catalogRow(row: JsonObject, askedIn: number): JsonObject {
    const id = rowId(row);
    const newest = this._newest.get(id);
    if (newest && newest.generation > askedIn) return { ...row, product: newest.product };
    const { product } = row;
    if (isFilledObject(product)) {
      this._newest.set(id, { generation: askedIn, product });
    }
    return row;
  }
}
