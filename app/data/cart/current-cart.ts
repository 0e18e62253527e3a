import { Generation, type Run } from '../../base/generation.ts';
import { intValue, type JsonObject, objectMap } from '../../base/json.ts';
import { Product } from '../../domain/product.ts';
import { CartLine } from '../cart-line.ts';
import { type CartRecord, rowId } from './cart-record.ts';
import { type CartRecords, guest } from './cart-records.ts';

interface SharedCart {
  readonly lines: Map<number, CartLine>;
  readonly productIndex: Map<number, Product>;
  readonly notify: () => void;
}

/** The cart of whoever uses the application now: one owner's record, and the lines that everybody sees of it. */
export class CurrentCart {
  readonly lines: Map<number, CartLine>;
  readonly productIndex: Map<number, Product>;
  readonly notify: () => void;
  /** What the shopper should know about the state of the cart. */
  message: string | undefined;
  private readonly _records: CartRecords;
  private readonly _owners = new Generation();
  private _owner = guest;

  constructor(records: CartRecords, { lines, productIndex, notify }: SharedCart) {
    this.lines = lines;
    this.productIndex = productIndex;
    this.notify = notify;
    this._records = records;
  }

  get owner(): string {
    return this._owner;
  }

  set owner(owner: string) {
    if (owner === this._owner) return;
    this._owner = owner;
    this._owners.end();
  }

  /** Stale as soon as somebody else uses the cart. */
  joinOwner(): Run {
    return this._owners.join();
  }

  get record(): CartRecord {
    return this._records.of(this._owner);
  }

  /** The record that may wait for the shopper's decision: also the guest's, on its way into the account. */
  get disputed(): CartRecord {
    const guests = this._records.find(guest);
    const isOurs = guests?.claimOwner === undefined || guests.claimOwner === this._owner;
    return guests && guests.conflicts.length > 0 && isOurs ? guests : this.record;
  }

  get conflicts(): readonly JsonObject[] {
    return this.disputed.conflicts;
  }

  /** Makes the lines anew from what the shop said and what the shopper has done since. */
  showLines(): void {
    const { record, productIndex } = this;
    const lines = new Map<number, CartLine>();
    for (const row of record.items) {
      const id = rowId(row);
      const quantity = intValue(row.quantity);
      if (id <= 0 || quantity <= 0) continue;
      const json = objectMap(row.product);
      const product = new Product(Object.keys(json).length > 0 ? json : unavailableProduct(id));
      lines.set(id, new CartLine(product, quantity));
      productIndex.set(id, product);
    }
    for (const [id, edit] of record.edits) {
      if (edit.quantity <= 0) {
        lines.delete(id);
        continue;
      }
      const product = productIndex.get(id) ?? new Product(edit.product);
      if (product.id >= 1) lines.set(id, new CartLine(product, edit.quantity));
    }
    this._replaceLines(lines);
    if (record.displayOrder) this._placeItems(record.displayOrder);
  }

  /** From now on these lines come first, in this order. */
  keepOrder(ids: readonly number[]): void {
    this.record.displayOrder = ids;
    this._placeItems(ids);
  }

  private _placeItems(ids: readonly number[]): void {
    const placed = new Map<number, CartLine>();
    for (const id of [...ids, ...this.lines.keys()]) {
      const line = this.lines.get(id);
      if (line) placed.set(id, line);
    }
    this._replaceLines(placed);
  }

  private _replaceLines(lines: ReadonlyMap<number, CartLine>): void {
    this.lines.clear();
    for (const [id, line] of lines) this.lines.set(id, line);
  }
}

function unavailableProduct(id: number): JsonObject {
  return { id, name: 'کالای خارج از دسترس', is_in_stock: false, is_purchasable: false };
}
