import { intValue, isJsonObject, type JsonObject } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { tileJson } from '../../domain/tile-json.ts';
import type { ProductCopies } from '../collections/product-copies.ts';
import { CartRecord, rowId } from './cart-record.ts';
import type { StoredCarts } from './stored-carts.ts';

/** The owner of a cart is the text of an account's id, or this. */
export const guest = 'guest';

/** Goes before every other message: what is not stored is lost with the next restart. */
export const notStoredMessage = 'ذخیره تغییرات سبد انجام نشد. دوباره تلاش کنید.';

/**
 * With more products than these, the carts are written again without them once they are stored beside. Of more edits at
 * once only the quantities are written at first: those must be safe at once, the products follow.
 */
const mostInText = 20;

/**
 * The carts of all owners on this device, and their storage. Edits are stored with their products; the shop's rows only
 * with their quantities, once `ProductCopies` has their products.
 */
export class CartRecords {
  private readonly _carts: StoredCarts;
  private readonly _copies: ProductCopies;
  private readonly _pause: () => Promise<void>;
  private readonly _writes = new SerialChain();
  private _nextWrite: Promise<void> | undefined;
  private _byOwner = new Map<string, CartRecord>();
  /** Products of a great many edits, which are written beside the text from the beginning. */
  private readonly _following = new Set<number>();
  private _stored = false;
  private _isBehind = false;

  /** `pause` comes before each write. */
  constructor(carts: StoredCarts, copies: ProductCopies, pause: () => Promise<void>) {
    this._carts = carts;
    this._copies = copies;
    this._pause = pause;
  }

  /** The last write has failed: the latest edits are in memory only. */
  get isBehind(): boolean {
    return this._isBehind;
  }

  /** The carts have been written in this run. */
  get stored(): boolean {
    return this._stored;
  }

  get all(): readonly CartRecord[] {
    return [...this._byOwner.values()];
  }

  /** Reads the stored carts; whether there were any. */
  async load(): Promise<boolean> {
    this._byOwner = await this._carts.read();
    await this._fetchProducts();
    return this._byOwner.size > 0;
  }

  find(owner: string): CartRecord | undefined {
    return this._byOwner.get(owner);
  }

  /** The owner's record; a new one when there is none. */
  of(owner: string): CartRecord {
    const known = this._byOwner.get(owner);
    if (known) return known;
    const record = new CartRecord();
    this._byOwner.set(owner, record);
    return record;
  }

  /** Begins the owner's cart anew. */
  reset(owner: string): void {
    this._byOwner.set(owner, new CartRecord());
  }

  /** Writes all carts after the writes before. Calls until that begins share one write. */
  save(): Promise<void> {
    this._nextWrite ??= this._writes.run(() => this._write());
    return this._nextWrite;
  }

  /** Repeats a write that has failed. A batch must be stored before it is sent. */
  async ensureSaved(): Promise<void> {
    if (this._isBehind) await this.save();
  }

  private async _write(): Promise<void> {
    await this._pause();
    this._nextWrite = undefined;
    const edited = this.all.flatMap(({ edits }) => [...edits.values()].flatMap(productOf));
    if (edited.length > mostInText) for (const [id] of edited) this._following.add(id);
    const rows = this.all.flatMap(({ items }) => items.flatMap(productOf));
    const products = new Map([...edited.filter(([id]) => this._following.has(id)), ...rows]);
    const fresh = [...products].filter(([id, product]) => !this._copies.has(id, product)); // go into the text
    if (edited.length === 0 && fresh.length === 0) this._following.clear();
    const carts = new Map(
      [...this._byOwner].map(([owner, record]) => [
        owner,
        record.toJson(
          (row) => this._shorten(row),
          (edit) => this._shortenEdit(edit),
        ),
      ]),
    );
    try {
      await this._carts.write(carts);
      this._stored = true;
      this._isBehind = false;
    } catch (error) {
      this._isBehind = true;
      throw error;
    }
    // Only now may copies go that the text before still needed.
    const keeping = this._copies.keep(products);
    if (fresh.length > mostInText) void keeping.then((hasAll) => this._shortenText(hasAll));
  }

  private async _shortenText(isPossible: boolean): Promise<void> {
    if (isPossible) await this.save().catch(() => undefined); // the long text says the same
  }

  /** A row without its product, when that is on the phone already. */
  private _shorten(row: JsonObject): JsonObject {
    const isKept = productOf(row).some(([id, product]) => this._copies.has(id, product));
    return isKept ? withoutProduct(row) : this._shortenEdit(row);
  }

  /** An edit is whole by itself, unless it is one of a great many. */
  private _shortenEdit(edit: JsonObject): JsonObject {
    const { product } = edit;
    if (!isJsonObject(product)) return edit;
    return this._following.has(rowId(edit)) ? withoutProduct(edit) : { ...edit, product: tileJson(product) };
  }

  private async _fetchProducts(): Promise<void> {
    const ids = this.all.flatMap(({ items, edits }) => [...items.map(rowId), ...edits.keys()]);
    const copies = await this._copies.read(ids);
    for (const record of this.all) record.complete((id) => copies.get(id));
  }
}

/** Some shops name a row by its product alone. */
function withoutProduct(row: JsonObject): JsonObject {
  const { product: _, ...rest } = row;
  return { id: rowId(row), ...rest };
}

/** The product of a row by its number; nothing when the row can't be told from it, or says nothing of it. */
function productOf(row: JsonObject): [number, JsonObject][] {
  const { product } = row;
  const id = rowId(row);
  return isJsonObject(product) && id > 0 && intValue(product.id) === id ? [[id, product]] : [];
}
