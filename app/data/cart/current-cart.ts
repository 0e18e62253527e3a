import { Generation, type Run } from '../../base/generation.ts';
import { intValue, type JsonObject, objectMap } from '../../base/json.ts';
import { sameItems } from '../../base/same-items.ts';
import { sameJson } from '../../base/same-json.ts';
import { Product } from '../../domain/product.ts';
import { CartLine, type CartWish } from '../cart-line.ts';
import { type CartRecord, rowId } from './cart-record.ts';
import { type CartRecords, guest } from './cart-records.ts';
import type { ProductIndex } from './product-index.ts';

/** By product id, in the order in which they are shown. */
type Lines = ReadonlyMap<number, CartLine>;

/** The cart on the screen: the present owner's record, and the lines made from it, which only this class changes. */
export class CurrentCart {
  readonly productIndex: ProductIndex;
  readonly notify: () => void;
  /** A failure or a state that the shopper reads, in Persian. */
  message: string | undefined;
  private readonly _records: CartRecords;
  private readonly _owners = new Generation();
  private _owner = guest;
  private _lines: Lines;

  constructor(
    records: CartRecords,
    options: { formerLines: readonly CartLine[]; productIndex: ProductIndex; notify: () => void },
  ) {
    this.productIndex = options.productIndex;
    this.notify = options.notify;
    this._records = records;
    this._lines = new Map(options.formerLines.map((line) => [line.product.id, line]));
  }

  get owner(): string {
    return this._owner;
  }

  set owner(owner: string) {
    if (owner === this._owner) return;
    this._owner = owner;
    this._owners.end();
  }

  /** Stale once another account uses the cart. */
  joinOwner(): Run {
    return this._owners.join();
  }

  get record(): CartRecord {
    return this._records.of(this._owner);
  }

  /** The record whose conflicts are shown: the guest's, too, while it is merged into the account. */
  get disputed(): CartRecord {
    const { _guests: guests } = this;
    return guests && guests.conflicts.length > 0 ? guests : this.record;
  }

  /** An account's cart of which the shop has told nothing yet, or into which a guest's lines have yet to move. */
  get isIncomplete(): boolean {
    if (this._owner === guest || this.conflicts.length > 0) return false;
    return this.record.token === undefined || (this._guests?.additions.size ?? 0) > 0;
  }

  get conflicts(): readonly JsonObject[] {
    return this.disputed.conflicts;
  }

  /** Replaced, never changed in place. */
  get lines(): Lines {
    return this._lines;
  }

  /** Rebuilds the lines: the shop's rows with the pending edits on top. */
  showLines(): void {
    const { record } = this;
    const lines = new Map<number, CartLine>();
    for (const row of record.items) {
      const id = rowId(row);
      const quantity = intValue(row.quantity);
      if (id > 0 && quantity > 0) lines.set(id, new CartLine(this._productOf(row), quantity));
    }
    for (const [id, edit] of record.edits) {
      if (edit.quantity <= 0) {
        lines.delete(id);
        continue;
      }
      const product = lines.get(id)?.product ?? this._newest(id, edit.product);
      if (product.id > 0) lines.set(id, new CartLine(product, edit.quantity));
    }
    this._show(inOrder(lines, record.displayOrder ?? []));
  }

  setLines(wishes: Iterable<CartWish>): void {
    const lines = new Map(this._lines);
    for (const { product, quantity } of wishes) {
      if (quantity > 0) lines.set(product.id, new CartLine(product, quantity));
      else lines.delete(product.id);
    }
    this._show(lines);
  }

  removeLines(ids: ReadonlySet<number>): void {
    this._show(new Map([...this._lines].filter(([id]) => !ids.has(id))));
  }

  /** Puts removed lines back, and keeps this order from now on. */
  restoreLines(restored: readonly CartLine[], order: readonly number[]): void {
    const lines = new Map(this._lines);
    for (const line of restored) lines.set(line.product.id, line);
    this.record.displayOrder = order.filter((id) => lines.has(id));
    this._show(inOrder(lines, this.record.displayOrder));
  }

  /** Shows newer copies of products. */
  updateProducts(products: Iterable<Product>): void {
    let lines: Map<number, CartLine> | undefined;
    for (const product of products) {
      const line = this._lines.get(product.id);
      if (!line || line.product === product) continue;
      lines ??= new Map(this._lines);
      lines.set(product.id, new CartLine(product, line.quantity));
    }
    if (lines) this._show(lines);
  }

  /** The guest's record, unless it is on its way to another account. */
  private get _guests(): CartRecord | undefined {
    const guests = this._records.find(guest);
    return guests?.claimOwner === undefined || guests.claimOwner === this._owner ? guests : undefined;
  }

  private _productOf(row: JsonObject): Product {
    const id = rowId(row);
    const json = objectMap(row.product);
    return Object.keys(json).length === 0 ? new Product(unavailableProduct(id)) : this._newest(id, json);
  }

  /**
   * What everybody shows of the product. Until the shop speaks of it that is the cart's own copy: a kept page of the
   * catalog may be from a time with another price.
   */
  private _newest(id: number, json: JsonObject): Product {
    const { productIndex } = this;
    const known = productIndex.get(id);
    if (known && !productIndex.isRecalled(id)) return known;
    const product = new Product(json);
    if (product.id !== id) return known ?? product;
    productIndex.recall([product], { renewed: true });
    return productIndex.get(id) ?? product;
  }

  /** Lines in which nothing changes stay the same objects, and so does a map of nothing but such lines. */
  private _show(next: Lines): void {
    const lines = new Map([...next].map(([id, line]) => [id, unchanged(this._lines.get(id), line)]));
    if (!sameItems([...this._lines.values()], [...lines.values()])) this._lines = lines;
  }
}

function unchanged(shown: CartLine | undefined, next: CartLine): CartLine {
  const isSame = shown?.quantity === next.quantity && sameJson(shown.product.json, next.product.json);
  return isSame ? shown : next;
}

/** These first, then all others as they are. */
function inOrder(lines: Lines, ids: readonly number[]): Lines {
  const placed = new Map<number, CartLine>();
  for (const id of [...ids, ...lines.keys()]) {
    const line = lines.get(id);
    if (line) placed.set(id, line);
  }
  return placed;
}

function unavailableProduct(id: number): JsonObject {
  return { id, name: 'کالای خارج از دسترس', is_in_stock: false, is_purchasable: false };
}
