import { intValue, type JsonObject, objectList, objectMap } from '../../app/base/json.ts';

/**
 * What must never happen: an edit that the phone had stored is gone; something counted twice; the phones and
 * the shop end with different carts; a session stays open that nobody holds; they never come to rest; the code
 * itself breaks.
 */
export type FaultKind = 'lost' | 'doubled' | 'apart' | 'forgotten' | 'stuck' | 'broken';

export interface FoundFault {
  readonly kind: FaultKind;
  readonly text: string;
}

/** One edit of the shopper, from the tap to its end. */
interface Edit {
  readonly id: number;
  readonly phone: string;
  readonly product: number;
  readonly quantity: number;
  /** From which quantity to which the phone has stored it, with what was merged into it. */
  before: number;
  wanted: number;
  /** "made" until the phone has stored it; "over" when it has counted, or a later decision took its place. */
  state: 'made' | 'stored' | 'over';
  /** The batch in which it travels. */
  operation: string | undefined;
  countedIn: string | undefined;
}

/** An edit as a phone has stored it. */
interface Waiting {
  readonly operation: string | undefined;
  readonly before: number;
  readonly quantity: number;
}

export type Quantities = ReadonlyMap<number, number>;

/** Keeps its own books beside phones and shop, and compares. It knows what must hold, not how it is done. */
export class Ledger {
  fault: FoundFault | undefined;
  private readonly _edits: Edit[] = [];
  private _numbers = 0;
  /** Batches that some phone would remember if it were killed now. */
  private readonly _storedBatches = new Set<string>();
  private readonly _countedBatches = new Set<string>();
  private readonly _refusedBatches = new Set<string>();

  /** The edits so far. */
  get count(): number {
    return this._edits.length;
  }

  report(kind: FaultKind, text: string): void {
    this.fault ??= { kind, text };
  }

  /** A number for the next edit; it becomes the product's name, by which the edit is found again. */
  nextEdit(): number {
    return ++this._numbers;
  }

  edited(edit: Pick<Edit, 'id' | 'phone' | 'product' | 'before' | 'quantity'>): void {
    this._edits.push({
      ...edit,
      wanted: edit.quantity,
      state: 'made',
      operation: undefined,
      countedIn: undefined,
    });
  }

  /** The phone has stored its carts: nothing may be missing that it had stored before. */
  stored(phone: string, text: string): void {
    const waiting = this._readWaiting(text);
    const edits = this._edits.filter((edit) => edit.phone === phone);
    for (const edit of edits) {
      const entry = waiting.get(edit.id);
      if (!entry) continue;
      edit.operation = entry.operation;
      edit.before = entry.before;
      edit.wanted = entry.quantity;
      if (edit.state === 'made') edit.state = 'stored';
      if (edit.countedIn !== undefined && edit.countedIn !== edit.operation) {
        this.report('doubled', `edit ${edit.id} has counted and waits to be sent again`);
      }
    }
    const carts = readCarts(text);
    for (const edit of edits) {
      if (waiting.has(edit.id) || edit.state === 'over') continue;
      // After a refusal only what the cart does not have yet is sent again.
      const isThere = Math.max(0, ...carts.map((cart) => cart.get(edit.product) ?? 0)) === edit.wanted;
      // A guest's edit that moves into the account becomes one with the edit of the same line that waits there.
      const isMerged = edits.some(
        ({ id, product, quantity, wanted }) =>
          product === edit.product && waiting.has(id) && wanted !== quantity,
      );
      const isSettled = edit.countedIn !== undefined || this._isReplaced(edit) || this._isUndone(edit);
      if (isSettled || isThere || isMerged) edit.state = 'over';
      else if (edit.state === 'stored') this.report('lost', `edit ${edit.id} is gone from the phone`);
    }
  }

  /** What had not been stored may be gone. */
  killed(phone: string): void {
    for (const edit of this._edits) if (edit.phone === phone && edit.state === 'made') edit.state = 'over';
  }

  /** The shopper takes the account's quantities in the place of a refused batch. */
  givenUp(phone: string): void {
    for (const edit of this._edits) {
      if (edit.phone === phone && this._refusedBatches.has(edit.operation ?? '')) edit.state = 'over';
    }
  }

  /** A batch has been answered, or asked for once more: it counts with its first good answer and never again. */
  batch(body: JsonObject, status: number, before: Quantities, after: Quantities): void {
    const id = String(body.operation_id);
    const isNew = !this._countedBatches.has(id);
    if (!this._storedBatches.has(id)) this.report('doubled', `batch ${id} was sent before it was stored`);
    const wanted = new Map(before);
    if (status === 200 && isNew) {
      for (const item of objectList(body.items)) wanted.set(intValue(item.id), intValue(item.quantity));
    }
    if (!isSame(wanted, after)) {
      const kind = isNew ? 'lost' : 'doubled';
      this.report(kind, `batch ${id} (${status}): ${textOf(wanted)} wanted, ${textOf(after)} in the cart`);
    }
    if (status === 409) this._refusedBatches.add(id);
    if (status !== 200) return;
    this._countedBatches.add(id);
    for (const edit of this._edits) if (edit.operation === id) edit.countedIn ??= id;
  }

  /** A guest's cart has moved into the account, as a whole and once. */
  claim(guest: Quantities, before: Quantities, after: Quantities, stock: (id: number) => number): void {
    const wanted = new Map(before);
    for (const [id, quantity] of guest) {
      const own = before.get(id) ?? 0;
      // One piece of what has run out stays, so that the shopper sees it.
      wanted.set(id, Math.max(own, Math.min(own + quantity, Math.max(1, stock(id)))));
    }
    if (isSame(wanted, after)) return;
    const kind = guest.size > 0 ? 'lost' : 'doubled';
    this.report(kind, `claim: ${textOf(wanted)} wanted, ${textOf(after)} in the cart`);
  }

  /** Every edit has come to its end. */
  finish(): void {
    const open = new Map<string, Edit[]>();
    for (const edit of this._edits) {
      if (edit.state === 'stored') this.report('lost', `edit ${edit.id} of ${edit.phone} was never settled`);
      if (edit.state !== 'made') continue;
      const line = `${edit.phone} ${edit.product}`;
      open.set(line, [...(open.get(line) ?? []), edit]);
    }
    for (const [line, edits] of open) {
      // What was put in and taken out again before the very first start had ended leaves no trace.
      const isVoid = edits[0]?.before === edits.at(-1)?.quantity;
      if (!isVoid) this.report('lost', `edits of ${line} were never stored`);
    }
  }

  /** A later edit of the same line is stored: the shopper wants that one. */
  private _isReplaced({ id, phone, product }: Edit): boolean {
    return this._edits.some(
      (other) =>
        other.id > id && other.phone === phone && other.product === product && other.state !== 'made',
    );
  }

  /** It, or a later edit, brings the line back to what it was before, and the shop has heard of nothing in between. */
  private _isUndone({ id, phone, product }: Edit): boolean {
    const line = this._edits.filter((edit) => edit.phone === phone && edit.product === product);
    return line.some(
      (first) =>
        first.id <= id &&
        first.countedIn === undefined &&
        line.some((last) => last.id >= id && last.wanted === first.before),
    );
  }

  /** Every edit in the stored carts, with the batch in which it travels. */
  private _readWaiting(text: string): Map<number, Waiting> {
    const waiting = new Map<number, Waiting>();
    const add = (entry: unknown, operation?: string) => {
      const { base_quantity: before, quantity } = objectMap(entry);
      waiting.set(editId(entry), { operation, before: intValue(before), quantity: intValue(quantity) });
    };
    for (const record of Object.values(objectMap(objectMap(JSON.parse(text)).accounts))) {
      const { pending, flight } = objectMap(record);
      for (const edit of Object.values(objectMap(pending))) add(edit);
      const { operation_id: operation, local } = objectMap(flight);
      if (typeof operation !== 'string') continue;
      this._storedBatches.add(operation);
      for (const edit of Object.values(objectMap(local))) add(edit, operation);
    }
    return waiting;
  }
}

/** What the shop has said last of each cart on the phone. */
function readCarts(text: string): Quantities[] {
  return Object.values(objectMap(objectMap(JSON.parse(text)).accounts)).map(
    (record) =>
      new Map(
        objectList(objectMap(record).items).map(({ id, quantity }) => [intValue(id), intValue(quantity)]),
      ),
  );
}

function editId(entry: unknown): number {
  const edit = intValue(objectMap(objectMap(entry).product).name);
  if (edit < 1) throw new Error('An edit without a number');
  return edit;
}

export function isSame(one: Quantities, other: Quantities): boolean {
  return textOf(one) === textOf(other);
}

/** Lines of quantity 0 are none. */
export function textOf(quantities: Quantities): string {
  const lines = [...quantities].filter(([, quantity]) => quantity !== 0).sort(([a], [b]) => a - b);
  return `[${lines.map(([id, quantity]) => `${id}×${quantity}`).join(' ')}]`;
}
