import type { CartLine } from '../../../data/cart-line.ts';

/** Rows that leave the list together, and for how long they have been leaving. */
export interface RowExit {
  /** On the page's own clock, as animations count. */
  readonly startedAt: number;
}

/** A line as the list shows it, also for a while after it has left the cart. Stays the same object while nothing changes. */
export interface CartRow {
  readonly line: CartLine;
  /** Whose cart it was when the row was made; another number for every shopper. */
  readonly owner: number;
  readonly exit: RowExit | undefined;
}

export const rowExitMs = 320;

interface Shown {
  readonly lines: ReadonlyMap<number, CartLine>;
  readonly exits: ReadonlyMap<number, RowExit>;
  readonly owner: number;
}

/** The rows after those that were shown before. As long as some are leaving, the others keep their places. */
export function arrangeRows(before: readonly CartRow[], { lines, exits, owner }: Shown): readonly CartRow[] {
  const known = new Map(before.map((row) => [row.line.product.id, row]));
  const ids = exits.size === 0 ? lines.keys() : new Set([...known.keys(), ...lines.keys()]);
  const rows: CartRow[] = [];
  for (const id of ids) {
    const old = known.get(id);
    const exit = exits.get(id);
    const line = exit ? old?.line : lines.get(id);
    if (!line) continue;
    const isSame = old?.line === line && old.owner === owner && old.exit === exit;
    rows.push(isSame ? old : { line, owner, exit });
  }
  return rows;
}
