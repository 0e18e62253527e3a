import type { JsonObject } from '../../app/base/json.ts';
import { entityTag } from '../http/tagged.ts';
import type { CartDocument } from './carts.ts';

/** By product, what its row said. */
type Rows = ReadonlyMap<number, string>;

const mostVersions = 200;

/** Tells whoever names an earlier version of a cart only which rows have changed since. */
export class CartVersions {
  private readonly _known = new Map<string, Rows>();

  /** The document, or its changes: rows in their new state, and without pieces those that are gone. */
  answer(document: CartDocument, known: string): JsonObject {
    const { items } = document;
    const version = entityTag(JSON.stringify(document));
    const rows: Rows = new Map(items.map((row) => [row.id, entityTag(JSON.stringify(row))]));
    const before = this._known.get(known);
    this._remember(version, rows);
    const kept = [...(before?.keys() ?? [])].filter((id) => rows.has(id));
    const isInPlace = kept.every((id, place) => items[place]?.id === id);
    if (!before || !isInPlace) return { ...document, version };
    const gone = [...before.keys()].filter((id) => !rows.has(id)).map((id) => ({ id, quantity: 0 }));
    const changed = items.filter(({ id }) => rows.get(id) !== before.get(id));
    return { ...document, items: [...gone, ...changed], version, changes_since: known };
  }

  private _remember(version: string, rows: Rows): void {
    this._known.delete(version);
    this._known.set(version, rows);
    const [oldest = ''] = this._known.keys();
    if (this._known.size > mostVersions) this._known.delete(oldest);
  }
}
