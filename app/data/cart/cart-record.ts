import { FormatError } from '../../base/errors.ts';
import {
  intValue,
  isInteger,
  isJsonObject,
  type JsonObject,
  type JsonValue,
  objectList,
  objectMap,
} from '../../base/json.ts';
import { type OrderedJson, plainJson } from '../../base/ordered-json.ts';
import type { Product } from '../../domain/product.ts';
import { BatchSize } from '../batch-size.ts';
import { mostPieces } from '../cart-line.ts';

/** One edit of a line: from which quantity to which; 0 removes the line. */
export interface CartEdit {
  readonly product: Product;
  readonly quantity: number;
  readonly baseQuantity: number;
}

/** An edit that waits to be sent, in its stored form. */
type PendingEdit = {
  readonly id: number;
  readonly quantity: number;
  /** What the shopper saw before the first edit that has not been sent. */
  readonly base_quantity: number;
  readonly product: JsonObject;
};

type Shorten = (row: JsonObject) => JsonObject;
type PendingEdits = ReadonlyMap<number, PendingEdit>;

/** A batch that was sent, or is about to be, and has no answer yet. It is repeated exactly as it is. */
export interface CartFlight {
  readonly operationId: string;
  readonly baseRevision: JsonValue;
  readonly items: readonly JsonObject[];
  readonly local: PendingEdits;
}

/** What the shop has refused, and the shopper has to decide. */
interface CartDispute {
  /** The lines on which both disagree, as the shop sent them. */
  readonly conflicts: readonly JsonObject[];
  /** All refused batches together. */
  readonly refused: CartFlight;
}

const mostItems = 40;

/** A cart in its stored form; maps keep the order of their members. */
export interface StoredCart {
  readonly items: readonly JsonObject[];
  readonly pending: ReadonlyMap<number, JsonObject>;
  readonly display_order: readonly number[] | undefined;
  readonly [member: string]: unknown;
}

/** One owner's cart as this device knows it: what the shop last said, and what the shop has yet to hear. */
export class CartRecord {
  /** Rows of the shop, as they came and in their order. */
  items: readonly JsonObject[] = [];
  /** By product id, in the order in which the lines were first edited. */
  pending: PendingEdits = new Map();
  flight: CartFlight | undefined;
  revision: JsonValue = null;
  /** Product ids in the order in which their lines are shown. */
  displayOrder: readonly number[] | undefined;
  /** The account that a guest's cart is being moved to. */
  claimOwner: string | undefined;
  claimId: string | undefined;
  private readonly _batch = new BatchSize(mostItems);
  private _dispute: CartDispute | undefined;
  private _token: string | undefined;
  private _version: string | undefined;
  /** The very rows of that version, also where a newer copy of a product is known. */
  private _said: readonly JsonObject[] = [];

  /** Whatever is missing or malformed counts as empty. Changes are read together with the cart that has changed. */
  static read(value: OrderedJson, before?: CartRecord): CartRecord {
    const members = value instanceof Map ? value : new Map<string, OrderedJson>();
    const plain = (name: string) => plainJson(members.get(name) ?? null) as JsonValue;
    const text = (name: string) => textOf(plain(name));
    const record = new CartRecord();
    const items = objectList(plain('items'));
    record.items = before ? withChanges(before.items, items) : items;
    record.pending = readEdits(members.get('pending'), before?.pending);
    record.flight = readFlight(members.get('flight'));
    record.revision = plain('revision');
    const conflicts = objectList(plain('conflicts'));
    const refused = readFlight(members.get('refused_flight'));
    if (conflicts.length > 0) {
      record._dispute = { conflicts, refused: refused ?? record.flight ?? noFlight };
      if (!refused) record.flight = undefined;
    }
    const order = plain('display_order');
    record.displayOrder = Array.isArray(order) ? order.filter(isInteger) : before?.displayOrder;
    record._token = text('token');
    record.claimOwner = text('claim_owner');
    record.claimId = text('claim_id');
    return record;
  }

  /** The stored form. `shorten` leaves out of a row, or of an edit, what is kept elsewhere. */
  toJson(shorten: Shorten, shortenEdit: Shorten = shorten): StoredCart {
    const { flight, _dispute: dispute } = this;
    return {
      items: this.items.map(shorten),
      pending: editsJson(this.pending, shortenEdit),
      flight: flightJson(flight ?? dispute?.refused, shortenEdit),
      refused_flight: flightJson(flight && dispute?.refused, shortenEdit),
      token: this._token,
      revision: this.revision ?? undefined,
      conflicts: dispute?.conflicts,
      display_order: this.displayOrder,
      claim_owner: this.claimOwner,
      claim_id: this.claimId,
    };
  }

  /** Names this cart to the shop. */
  get token(): string | undefined {
    return this._token;
  }

  /** The shop's name for what it has last said of this cart, if it gives one: it need not say that again. */
  get version(): string | undefined {
    return this._version;
  }

  /** What the shopper has to decide before anything more is sent: only once all that she has changed is at the shop. */
  get conflicts(): readonly JsonObject[] {
    return (this.flight ? undefined : this._dispute?.conflicts) ?? [];
  }

  /** Something has yet to reach the shop. */
  get isWaiting(): boolean {
    return this.pending.size > 0 || this.flight !== undefined || this._dispute !== undefined;
  }

  isWaitingFor(productId: number): boolean {
    return this.edits.has(productId);
  }

  /** What this device will make of the shop's rows. */
  get edits(): PendingEdits {
    return new Map([...(this._dispute?.refused.local ?? []), ...(this.flight?.local ?? []), ...this.pending]);
  }

  change(...edits: readonly CartEdit[]): void {
    const pending = new Map(this.pending);
    for (const { product, quantity, baseQuantity } of edits) {
      const { id, json } = product;
      const base = pending.get(id)?.base_quantity ?? baseQuantity;
      pending.set(id, { id, quantity, base_quantity: base, product: json });
    }
    this.pending = pending;
  }

  /** Puts products back that were kept elsewhere. */
  complete(find: (id: number) => JsonObject | undefined): void {
    const withProduct = <Row extends JsonObject>(row: Row): Row => {
      const isShort = Object.keys(objectMap(row.product)).length === 0;
      const product = isShort ? find(rowId(row)) : undefined;
      return product ? { ...row, product } : row;
    };
    const withProducts = (edits: PendingEdits) =>
      new Map([...edits].map(([id, edit]) => [id, withProduct(edit)]));
    const whole = (flight: CartFlight) => ({ ...flight, local: withProducts(flight.local) });
    this.items = this.items.map(withProduct);
    this.pending = withProducts(this.pending);
    this.flight &&= whole(this.flight);
    this._dispute &&= { ...this._dispute, refused: whole(this._dispute.refused) };
  }

  /** Takes an edit of a shopper who could not see this cart yet: what it added or took away counts. */
  changeUnseen({ product, quantity, baseQuantity }: CartEdit): void {
    const row = this.items.find((item) => rowId(item) === product.id);
    const known = this.edits.get(product.id)?.quantity ?? intValue(row?.quantity);
    const wanted = Math.min(Math.max(known + quantity - baseQuantity, 0), mostPieces);
    this.change({ product, quantity: wanted, baseQuantity: known });
  }

  /** Takes what the shop says of this cart, and gives the rows in it; members that it leaves out stay as they were. */
  accept(reply: JsonObject, asNewest: (row: JsonObject) => JsonObject): readonly JsonObject[] {
    const { cart_token: token, revision, items, version, changes_since: since } = reply;
    if (since !== undefined && since !== this._version) {
      this._version = undefined; // the next answer is a whole one
      throw new FormatError('Changes of another cart');
    }
    if (typeof token === 'string' && token !== '' && token !== this._token) {
      this._token = token;
      this.claimId = undefined; // it was for the move of another cart
    }
    this.revision = revision ?? this.revision;
    if (!Array.isArray(items)) return [];
    const rows = objectList(items);
    this._said = since === undefined ? rows : withChanges(this._said, rows);
    this._version = textOf(version);
    this.items = this._said.map(asNewest);
    return this.items;
  }

  /**
   * Puts the oldest edits into a batch, which must be stored before it is sent; false when there are none. Those of lines
   * in dispute wait for the shopper's decision.
   */
  depart(operationId: string): boolean {
    const free = [...this.pending].filter(([id]) => !this._dispute?.refused.local.has(id));
    const local = new Map(free.slice(0, this._batch.size));
    if (local.size === 0) return false;
    this.pending = new Map([...this.pending].filter(([id]) => !local.has(id)));
    this.flight = {
      operationId,
      baseRevision: this.revision,
      items: [...local.values()].map(({ id, quantity, base_quantity }) => ({ id, quantity, base_quantity })),
      local,
    };
    return true;
  }

  /** The shop has taken the batch. */
  arrived(): void {
    this.flight = undefined;
    this._batch.taken();
  }

  /** The shop refuses the batch because of some lines, about which the shopper is asked. */
  dispute({ items, local, ...flight }: CartFlight, conflicts: readonly JsonObject[]): void {
    const { conflicts: others, refused } = this._dispute ?? { conflicts: [], refused: noFlight };
    this._dispute = {
      conflicts: [...others, ...conflicts],
      refused: {
        ...flight,
        items: [...refused.items, ...items],
        local: new Map([...refused.local, ...local]),
      },
    };
    this.flight = undefined;
  }

  /** The shop will never take the batch. Gives the edit that it does not want once that is clear; all others stay. */
  refused({ local }: CartFlight): PendingEdit | undefined {
    const isClear = this._batch.refused(local.size);
    const younger = [...this.pending].map(([id, edit]): [number, PendingEdit] => [
      id,
      { ...edit, base_quantity: local.get(id)?.base_quantity ?? edit.base_quantity },
    ]);
    this.pending = new Map([...(isClear ? [] : local), ...younger]);
    this.flight = undefined;
    return isClear ? [...local.values()][0] : undefined;
  }

  /**
   * Ends the dispute. Edits that are younger than the refused batches stay, whoever wins. This device gets no more of a
   * product than there are `left`.
   */
  settle(keepLocal: boolean, left: ReadonlyMap<number, number>): void {
    const known = new Map(this.items.map((row) => [rowId(row), intValue(row.quantity)]));
    const kept = new Map(this.pending);
    if (keepLocal) {
      for (const [id, edit] of this._dispute?.refused.local ?? []) if (!kept.has(id)) kept.set(id, edit);
    }
    this.pending = new Map(
      [...kept].map(([id, edit]) => {
        const quantity = keepLocal ? Math.min(edit.quantity, left.get(id) ?? edit.quantity) : edit.quantity;
        return [id, { ...edit, quantity, base_quantity: known.get(id) ?? 0 }];
      }),
    );
    this._dispute = undefined;
  }
}

const noFlight: CartFlight = { operationId: '', baseRevision: null, items: [], local: new Map() };

/** The product of a row of the shop. */
export function rowId(row: JsonObject): number {
  return intValue(row.id ?? (isJsonObject(row.product) ? row.product.id : 0));
}

/** Rows with others in the place of those of the same product, or behind them; one without pieces takes it out. */
export function withChanges(
  rows: readonly JsonObject[],
  changes: readonly JsonObject[],
): readonly JsonObject[] {
  const changed = new Map([...rows, ...changes].map((row) => [rowId(row), row]));
  return [...changed.values()].filter(({ quantity }) => intValue(quantity) > 0);
}

function flightJson(flight: CartFlight | undefined, shorten: Shorten) {
  return (
    flight && {
      operation_id: flight.operationId,
      base_revision: flight.baseRevision,
      items: flight.items,
      local: editsJson(flight.local, shorten),
    }
  );
}

function editsJson(edits: PendingEdits, shorten: Shorten): ReadonlyMap<number, JsonObject> {
  return new Map([...edits].map(([id, edit]) => [id, shorten(edit)]));
}

/** In the place of an edit that is no longer in `before` stands nothing. */
function readEdits(value: OrderedJson | undefined, before: PendingEdits = new Map()): PendingEdits {
  const edits = new Map(before);
  if (!(value instanceof Map)) return edits;
  for (const [key, member] of value) {
    if (member === null) edits.delete(Number(key));
    const edit = objectMap(plainJson(member));
    const id = intValue(edit.id);
    if (id < 1) continue;
    edits.set(id, {
      id,
      quantity: intValue(edit.quantity),
      base_quantity: intValue(edit.base_quantity),
      product: objectMap(edit.product),
    });
  }
  return edits;
}

function readFlight(value: OrderedJson | undefined): CartFlight | undefined {
  if (!(value instanceof Map)) return undefined;
  const { operation_id: id, base_revision: revision, items } = objectMap(plainJson(value));
  const operationId = textOf(id);
  if (operationId === undefined) return undefined;
  return {
    operationId,
    baseRevision: revision ?? null,
    items: objectList(items),
    local: readEdits(value.get('local')),
  };
}

function textOf(value: JsonValue | undefined): string | undefined {
  return typeof value === 'string' ? value : undefined;
}
