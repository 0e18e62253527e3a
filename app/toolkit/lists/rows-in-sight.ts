import { afterFrame } from '../frames.ts';
import type { ItemKey } from './lazy-section.ts';
import type { ListPosition } from './list-position.ts';

/** Who has just come to a list, or back to it, wants to see what is new, and has no finger on a row yet. */
const arrivalMs = 3000;

interface RowInSight {
  readonly key: ItemKey;
  /** In points below the upper edge of the view. */
  readonly top: number;
}

/**
 * Keeps rows that are in view where they are while others arrive: new ones come to stand above, where a shopper finds
 * them who scrolls up, and a row that would come first stays and shows its news there. The list begins anew when she
 * asks for it.
 */
export class RowsInSight<T> {
  private readonly _list: ListPosition;
  private _items: readonly T[] = [];
  private _rows: readonly T[] = [];
  private _isAwaited = true;
  private _cameAt = 0;
  /** The first row that was in view before the present change. */
  private _anchor: RowInSight | undefined;

  constructor(list: ListPosition) {
    this._list = list;
  }

  /** The list comes into sight. */
  come(): void {
    this._cameAt = performance.now();
  }

  touch(): void {
    this._cameAt = Number.NEGATIVE_INFINITY;
  }

  /** The rows in the order in which they are drawn. With `isAwaited` the shopper waits for them. */
  arrange(items: readonly T[], keyOf: (item: T, index: number) => ItemKey, isAwaited: boolean): readonly T[] {
    const wasAwaited = this._isAwaited;
    this._isAwaited = isAwaited;
    if (items === this._items) return this._rows;
    this._items = items;
    const isNew = wasAwaited || performance.now() - this._cameAt < arrivalMs;
    const seen = isNew ? [] : this._rowsInSight(keyOf);
    const all = new Map(items.map((item, index) => [keyOf(item, index), item]));
    const kept = seen.filter(({ key }) => all.has(key));
    this._anchor = kept[0];
    this._rows = keepTogether(
      all,
      kept.map(({ key }) => key),
    );
    return this._rows;
  }

  /** The rows have been drawn: those that were in view go back to where they stood. */
  settle(): void {
    const anchor = this._anchor;
    this._anchor = undefined;
    // Who writes above the rows, as in a search, keeps the field.
    if (!anchor || document.activeElement?.matches('input, textarea')) return;
    const list = this._list;
    list.layoutChanged();
    const offset = (list.spanOf(anchor.key)?.from ?? 0) - anchor.top;
    if (offset - list.offset < 0.5) return;
    const fitRoom = giveRoom(list, offset);
    list.scrollToKey(anchor.key, { align: anchor.top });
    afterFrame(fitRoom);
  }

  private _rowsInSight(keyOf: (item: T, index: number) => ItemKey): readonly RowInSight[] {
    const { offset, viewport } = this._list;
    const seen: RowInSight[] = [];
    for (const [index, row] of this._rows.entries()) {
      const key = keyOf(row, index);
      const span = this._list.spanOf(key);
      if (!span || span.from >= offset + viewport) break;
      if (span.to > offset) seen.push({ key, top: span.from - offset });
    }
    return seen;
  }
}

/** All items in their order, but for those `together`, which stand one after another as they are named. */
function keepTogether<T>(all: ReadonlyMap<ItemKey, T>, together: readonly ItemKey[]): readonly T[] {
  const keys = [...all.keys()];
  const last = keys.findLastIndex((key) => together.includes(key));
  const others = (some: readonly ItemKey[]) => some.filter((key) => !together.includes(key));
  const order = [...others(keys.slice(0, last + 1)), ...together, ...others(keys.slice(last + 1))];
  return order.map((key) => all.get(key) as T);
}

/**
 * Lets the list stand at `offset` although too little lies below. The room for that goes again as the shopper scrolls
 * back, once the returned function has been called: new rows may turn out higher than they were taken for.
 */
function giveRoom(list: ListPosition, offset: number): () => void {
  const content = list.element?.lastElementChild;
  const nothing = () => undefined;
  if (!(content instanceof HTMLElement)) return nothing;
  const roomFor = (offset: number) => {
    const given = Number.parseFloat(content.style.paddingBlockEnd) || 0;
    return Math.max(0, offset - (list.maxOffset - given));
  };
  const give = (room: number) => {
    content.style.paddingBlockEnd = room > 0 ? `${room}px` : '';
  };
  const room = roomFor(offset);
  if (room === 0) return nothing;
  give(room + list.viewport);
  const refit = () => {
    const room = roomFor(list.offset);
    give(room);
    if (room === 0) list.removeListener(refit);
  };
  return () => {
    refit();
    list.addListener(refit);
  };
}
