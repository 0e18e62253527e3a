import type { JsonObject } from '../../base/json.ts';
import { sameItems } from '../../base/same-items.ts';
import { sameJson } from '../../base/same-json.ts';
import { rowId, type StoredCart } from './cart-record.ts';

type ById<T> = ReadonlyMap<number, T>;

export interface CartChanges {
  /** The cart with only those rows and edits that have come, changed or gone; `CartRecord.read` adds the others. */
  readonly cart: object;
  /** How many those are. */
  readonly count: number;
}

/** What has become of a cart; nothing when lines have changed places, which changes do not tell. */
export function changesOf(before: StoredCart, cart: StoredCart): CartChanges | undefined {
  if (!sameJson(before.display_order, cart.display_order)) return undefined;
  const rows = changedEntries(byId(before.items), byId(cart.items));
  const pending = changedEntries(before.pending, cart.pending);
  if (!rows || !pending) return undefined;
  const items = [...rows].map(([id, row]) => row ?? { id, quantity: 0 });
  return { cart: { ...cart, items, pending, display_order: undefined }, count: rows.size + pending.size };
}

function changedEntries<T>(before: ById<T>, entries: ById<T>): ById<T | null> | undefined {
  const changes = new Map<number, T | null>();
  for (const id of before.keys()) if (!entries.has(id)) changes.set(id, null);
  for (const [id, entry] of entries) if (!sameJson(entry, before.get(id))) changes.set(id, entry);
  const order = new Set([...before.keys(), ...changes.keys()]);
  const isInPlace = sameItems(
    [...order].filter((id) => entries.has(id)),
    [...entries.keys()],
  );
  return isInPlace ? changes : undefined;
}

function byId(rows: readonly JsonObject[]): ById<JsonObject> {
  return new Map(rows.map((row) => [rowId(row), row]));
}
