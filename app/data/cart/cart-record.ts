import {
  intValue,
  isInteger,
  isJsonObject,
  type JsonObject,
  type JsonValue,
  objectList,
  objectMap,
} from '../../base/json.ts';
import { membersOf, type OrderedJson, plainJson } from '../../base/ordered-json.ts';
import type { Product } from '../../domain/product.ts';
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

/** A batch of edits that is sent, and repeated unchanged, until the shop has answered. */
export interface CartFlight {
  readonly operationId: string;
  readonly baseRevision: JsonValue;
  readonly items: readonly JsonObject[];
  readonly local: PendingEdits;
}

const mostItems = 40;

/** One owner's cart as this device knows it: what the shop last said, and what the shop has yet to hear. */
export class CartRecord {
  /** Rows of the shop, as they came and in their order. */
  items: readonly JsonObject[] = [];
  /** By product id, in the order in which the lines were first edited. */
  pending: PendingEdits = new Map();
  flight: CartFlight | undefined;
  /** Refused lines of the flight, as the shop sent them. Nothing more is sent until the shopper has decided. */
  conflicts: readonly JsonObject[] = [];
  revision: JsonValue = null;
  /** Product ids in the order in which their lines are shown. */
  displayOrder: readonly number[] | undefined;
  /** The account that a guest's cart is being moved to. */
  claimOwner: string | undefined;
  claimId: string | undefined;
  private _token: string | undefined;

  /** Whatever is missing or malformed counts as empty. */
  static read(value: OrderedJson): CartRecord {
    const members = membersOf(value);
    const plain = (name: string) => plainJson(members.get(name) ?? null) as JsonValue;
    const text = (name: string) => textOf(plain(name));
    const record = new CartRecord();
    record.items = objectList(plain('items'));
    record.pending = readEdits(members.get('pending'));
    record.flight = readFlight(members.get('flight'));
    record.conflicts = objectList(plain('conflicts'));
    // Former versions went on beside a refused batch: the shop names its conflicts anew.
    const refused = readFlight(members.get('refused_flight'));
    if (refused) {
      record._waitAgain(refused);
      record.conflicts = [];
    }
    record.revision = plain('revision');
    const order = plain('display_order');
    record.displayOrder = Array.isArray(order) ? order.filter(isInteger) : undefined;
    record._token = text('token');
    record.claimOwner = text('claim_owner');
    record.claimId = text('claim_id');
    return record;
  }

  /** The stored form; maps keep the order of their members. `shorten` leaves out of a row, or of an edit, what is kept elsewhere. */
  toJson(shorten: Shorten, shortenEdit: Shorten = shorten): object {
    const { flight, conflicts } = this;
    return {
      items: this.items.map(shorten),
      pending: editsJson(this.pending, shortenEdit),
      flight: flight && {
        operation_id: flight.operationId,
        base_revision: flight.baseRevision,
        items: flight.items,
        local: editsJson(flight.local, shortenEdit),
      },
      token: this._token,
      revision: this.revision ?? undefined,
      conflicts: conflicts.length > 0 ? conflicts : undefined,
      display_order: this.displayOrder,
      claim_owner: this.claimOwner,
      claim_id: this.claimId,
    };
  }

  /** Names this cart to the shop. */
  get token(): string | undefined {
    return this._token;
  }

  /** Something has yet to reach the shop. */
  get isWaiting(): boolean {
    return this.pending.size > 0 || this.flight !== undefined;
  }

  /** What this device will make of the shop's rows. */
  get edits(): PendingEdits {
    return new Map([...(this.flight?.local ?? []), ...this.pending]);
  }

  /** All lines, as edits that add them to another cart. */
  get additions(): PendingEdits {
    const rows = this.items.map((row) => ({
      id: rowId(row),
      quantity: intValue(row.quantity),
      product: objectMap(row.product),
    }));
    const lines = new Map([...rows, ...this.edits.values()].map((line) => [line.id, line]));
    return new Map(
      [...lines]
        .filter(([id, { quantity }]) => id > 0 && quantity > 0)
        .map(([id, line]) => [id, { ...line, base_quantity: 0 }]),
    );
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
    this.items = this.items.map(withProduct);
    this.pending = withProducts(this.pending);
    this.flight &&= { ...this.flight, local: withProducts(this.flight.local) };
  }

  /** Adds the lines of another cart, except for products that this one holds: those may have come from there. */
  addMissing(lines: PendingEdits): void {
    const held = new Set([...this.items.map(rowId), ...this.edits.keys()]);
    this.pending = new Map([...this.pending, ...[...lines].filter(([id]) => !held.has(id))]);
  }

  /** Takes an edit that was made before this cart was on the screen: the difference counts, not the quantity. */
  changeUnseen({ product, quantity, baseQuantity }: CartEdit): void {
    const row = this.items.find((item) => rowId(item) === product.id);
    const known = this.edits.get(product.id)?.quantity ?? intValue(row?.quantity);
    const wanted = Math.min(Math.max(known + quantity - baseQuantity, 0), mostPieces);
    this.change({ product, quantity: wanted, baseQuantity: known });
  }

  /** Takes what the shop says of this cart, and gives the rows in it; members that it leaves out stay as they were. */
  accept(reply: JsonObject, asNewest: (row: JsonObject) => JsonObject): readonly JsonObject[] {
    const { cart_token: token, revision, items } = reply;
    if (typeof token === 'string' && token !== '' && token !== this._token) {
      this._token = token;
      // An empty one is another cart, with a move of its own. Some shops only name the same cart anew with each answer.
      if (objectList(items).length === 0) this.claimId = undefined;
    }
    this.revision = revision ?? this.revision;
    if (!Array.isArray(items)) return [];
    this.items = objectList(items).map(asNewest);
    return this.items;
  }

  /** Puts the oldest edits into a batch, if there are any. It must be stored before it is sent. */
  depart(operationId: string): void {
    const local = new Map([...this.pending].slice(0, mostItems));
    if (local.size === 0) return;
    this.pending = new Map([...this.pending].slice(mostItems));
    this.flight = {
      operationId,
      baseRevision: this.revision,
      items: [...local.values()].map(({ id, quantity, base_quantity }) => ({ id, quantity, base_quantity })),
      local,
    };
  }

  /**
   * The shop has rejected the whole batch: its edits wait again, behind the others. So a line that the shop never takes
   * holds up no other, and is out of the way once the shopper has undone it.
   */
  returned(): void {
    if (this.flight) this._waitAgain(this.flight);
    this.flight = undefined;
  }

  /** Another device has caused conflicts: the account no longer has the quantity from which the shopper began. */
  get isChangedElsewhere(): boolean {
    return this.conflicts.some(({ id, current_quantity: current }) => {
      const edit = this.flight?.local.get(intValue(id));
      return intValue(current) !== edit?.base_quantity;
    });
  }

  /** Ends the conflicts for this device's quantities or the account's. Edits made since the refused batch stay. */
  settle(keepLocal: boolean): void {
    const { pending } = this;
    const kept = new Map([...pending, ...((keepLocal && this.flight?.local) || []), ...pending]);
    const known = new Map(this.items.map((row) => [rowId(row), intValue(row.quantity)]));
    this.pending = new Map(
      [...kept].map(([id, edit]) => [id, { ...edit, base_quantity: known.get(id) ?? 0 }]),
    );
    this.flight = undefined;
    this.conflicts = [];
  }

  private _waitAgain({ local }: CartFlight): void {
    const pending = new Map(this.pending);
    for (const [id, edit] of local) {
      const { base_quantity } = edit;
      const younger = pending.get(id) ?? edit;
      pending.delete(id);
      if (younger.quantity !== base_quantity) pending.set(id, { ...younger, base_quantity });
    }
    this.pending = pending;
  }
}

/** The product of a row of the shop. */
export function rowId(row: JsonObject): number {
  return intValue(row.id ?? (isJsonObject(row.product) ? row.product.id : 0));
}

function editsJson(edits: PendingEdits, shorten: Shorten): ReadonlyMap<number, JsonObject> {
  return new Map([...edits].map(([id, edit]) => [id, shorten(edit)]));
}

function readEdits(value: OrderedJson | undefined): PendingEdits {
  const edits = new Map<number, PendingEdit>();
  for (const member of membersOf(value).values()) {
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
