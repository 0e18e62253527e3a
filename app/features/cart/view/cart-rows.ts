import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { Clock } from '../../../base/clock.ts';
import { sameItems } from '../../../base/same-items.ts';
import type { CartLine } from '../../../data/cart-line.ts';

/** Rows that leave the list together. */
export interface RowExit {
  /** On the page's own clock, as animations count. */
  readonly startedAt: number;
}

/** A line as the list shows it, also for a while after it has left the cart. */
export interface CartRow {
  readonly line: CartLine;
  /** Whose cart it was when the row was made; another number for every shopper. */
  readonly owner: number;
  readonly exit: RowExit | undefined;
}

export const rowExitMs = 320;

/** The rows of the list, with those that play their exit. Unchanged rows stay the same objects. */
export class CartRows extends ChangeNotifier {
  private readonly _clock: Clock;
  private _shown: readonly CartRow[] = [];
  private _exits: ReadonlyMap<number, RowExit> = new Map();

  constructor(clock: Clock) {
    super();
    this._clock = clock;
  }

  /** The lines of the cart, and those that are just leaving. */
  get shown(): readonly CartRow[] {
    return this._shown;
  }

  /** Brings the rows in line with the cart. As long as some are leaving, the others keep their places. */
  update(lines: ReadonlyMap<number, CartLine>, owner: number): void {
    // What is in the cart again has not left.
    const exits = new Map([...this._exits].filter(([id]) => !lines.has(id)));
    const known = new Map(this._shown.map((row) => [row.line.product.id, row]));
    const rows: CartRow[] = [];
    for (const id of exits.size === 0 ? lines.keys() : new Set([...known.keys(), ...lines.keys()])) {
      const old = known.get(id);
      const exit = exits.get(id);
      const line = exit ? old?.line : lines.get(id);
      if (!line) continue;
      const isSame = old?.line === line && old.owner === owner && old.exit === exit;
      rows.push(isSame ? old : { line, owner, exit });
    }
    this._exits = exits;
    this._show(rows);
  }

  /** Begins the exit of lines that are about to be removed. Where that is refused, `update` keeps their rows. */
  leave(ids: Iterable<number>): void {
    const exit: RowExit = { startedAt: this._clock.monotonic() };
    this._exits = new Map([...this._exits, ...[...ids].map((id) => [id, exit] as const)]);
    this._clock.after(rowExitMs, () => {
      this._exits = new Map([...this._exits].filter(([, other]) => other !== exit));
      this._show(this._shown.filter((row) => row.exit !== exit));
    });
  }

  /** Removes rows that play their exit at once. */
  endExits(): void {
    if (this._exits.size === 0) return;
    this._exits = new Map();
    this._show(this._shown.filter(({ exit }) => !exit));
  }

  private _show(rows: readonly CartRow[]): void {
    if (sameItems(rows, this._shown)) return;
    this._shown = rows;
    this.notifyListeners();
  }
}
