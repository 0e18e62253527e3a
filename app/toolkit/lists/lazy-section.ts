import { ChangeNotifier } from '../../base/change-notifier.ts';
import { EvenLines, type Lines, UnevenLines } from './lines.ts';

export type ItemKey = string | number;

export interface SectionContent<T> {
  readonly items: readonly T[];
  readonly keyOf: (item: T, index: number) => ItemKey;
  readonly columns: number;
  /** Between lines, in points. */
  readonly gap: number;
  /** The height of every line, or of each item's own; for a measured section the height until it is known. */
  readonly height: number | ((item: T, index: number) => number);
  readonly measured: boolean;
}

/** One node of the page and the item that it shows at present. Unchanged slots stay the same object. */
export interface Slot<T> {
  readonly id: number;
  readonly key: ItemKey;
  readonly index: number;
  readonly item: T;
  readonly top: number;
  readonly height: number;
}

/** Part of the section, in points from its top. */
export interface Span {
  readonly from: number;
  readonly to: number;
}

/** A scroll anchor: the item at the upper edge of the view, by which the view finds its place again. */
export interface Place {
  readonly key: ItemKey;
  readonly index: number;
  /** The item after it: when the two have parted, this is another order and no place to keep. */
  readonly next: ItemKey | undefined;
}

/** The page is laid out and painted for each frame in which something was built: for two lines that costs little more. */
export const linesAtOnce = 2;

const nothing = {
  items: [],
  keyOf: () => 0,
  columns: 1,
  gap: 0,
  height: 0,
  measured: false,
};

/** The model of one virtual list: which of its items have a node, and where every one stands, built or not. */
export class LazySection<T> extends ChangeNotifier {
  private _content: SectionContent<T> = nothing;
  private _lines: Lines = new EvenLines(0, 0, 0);
  private _slots: readonly Slot<T>[] = [];
  private _nextId = 0;
  private _indexes: Map<ItemKey, number> | undefined;
  private readonly _heights = new Map<ItemKey, number>();
  /** The indexes that were wanted when last everything had its node. */
  private _filled: string | undefined;

  get slots(): readonly Slot<T>[] {
    return this._slots;
  }

  get count(): number {
    return this._content.items.length;
  }

  get columns(): number {
    return this._content.columns;
  }

  get gap(): number {
    return this._content.gap;
  }

  get extent(): number {
    return this._lines.extent;
  }

  /** Takes new content; call `fill` afterwards. True when items or heights have changed. */
  show(content: SectionContent<T>): boolean {
    const old = this._content;
    this._content = content;
    const sameLines =
      old.columns === content.columns &&
      old.gap === content.gap &&
      old.height === content.height &&
      old.measured === content.measured;
    if (sameLines && old.items === content.items) return false;
    this._indexes = undefined;
    this._filled = undefined;
    if (
      !sameLines ||
      content.measured ||
      typeof content.height !== 'number' ||
      old.items.length !== this.count
    )
      this._lines = this._makeLines();
    return true;
  }

  keyAt(index: number): ItemKey | undefined {
    const item = this._content.items[index];
    return item === undefined ? undefined : this._content.keyOf(item, index);
  }

  /** Where an item stands now; `hint` is where it was last seen. */
  indexOf(key: ItemKey, hint = -1): number | undefined {
    if (this.keyAt(hint) === key) return hint;
    this._indexes ??= new Map(
      this._content.items.map((item, index) => [this._content.keyOf(item, index), index]),
    );
    return this._indexes.get(key);
  }

  spanOf(index: number): Span {
    const line = Math.floor(index / this._content.columns);
    const from = this._lines.top(line);
    return { from, to: from + this._lines.height(line) };
  }

  placeAt(offset: number): Place | undefined {
    const index = this._lines.at(offset) * this._content.columns;
    const key = this.keyAt(index);
    return key === undefined ? undefined : { key, index, next: this.keyAt(index + 1) };
  }

  /** Where the item of a place stands now; nothing when the list has been put in another order. */
  findPlace(place: Place): number | undefined {
    const index = this.indexOf(place.key, place.index);
    if (index === undefined) return place.next === undefined ? undefined : this.indexOf(place.next);
    const next = place.next === undefined ? undefined : this.indexOf(place.next, index + 1);
    return next === undefined || next === index + 1 ? index : undefined;
  }

  isMeasured(key: ItemKey): boolean {
    return this._heights.has(key);
  }

  /** Takes the measured height of a built item; true when it moves others. Call `fill` afterwards. */
  measure(key: ItemKey, height: number): boolean {
    this._heights.set(key, height);
    const line = this.indexOf(key);
    if (line === undefined || !(this._lines instanceof UnevenLines)) return false;
    if (Math.abs(this._lines.height(line) - height) < 0.01) return false;
    this._lines.resize(line, height);
    this._filled = undefined;
    return true;
  }

  /**
   * Gives a node to every item in `view`, and to those of `spareLines` lines in `near`, the longer side of it
   * first. Nodes that have gone out of `near` are used again, except the one `held`. True when all is there.
   */
  fill(view: Span, near: Span, spareLines: number, held?: () => number | undefined): boolean {
    const seen = this._indexesIn(view);
    const close = this._roundUp(this._indexesIn(near));
    const wanted = [seen.from, seen.to, close.from, close.to].join();
    if (wanted === this._filled) return true;

    const next = new Map<number, Slot<T>>();
    const built = new Set<number>();
    const free: { readonly id: number; readonly distance: number }[] = [];
    const heldId = held?.();
    for (const slot of this._slots) {
      const index = this.indexOf(slot.key, slot.index);
      if (index === undefined) {
        free.push({ id: slot.id, distance: Number.POSITIVE_INFINITY });
        continue;
      }
      next.set(slot.id, this._slot(slot.id, index, slot));
      built.add(index);
      const distance = Math.max(close.from - index, index - close.to + 1);
      if (distance > 0 && slot.id !== heldId) free.push({ id: slot.id, distance });
    }
    // Among equals the first node takes the first item: what comes in the place of others stands where they stood.
    free.sort((a, b) => a.distance - b.distance || b.id - a.id);

    const inView = range(seen.from, seen.to);
    const below = range(Math.max(seen.to, close.from), close.to);
    const above = range(close.from, Math.min(seen.from, close.to)).reverse();
    const downwards = near.to - view.to >= view.from - near.from;
    const outOfView = downwards ? [...below, ...above] : [...above, ...below];
    const isMissing = (index: number) => !built.has(index);
    const spare = outOfView.filter(isMissing);
    const spareNow = spare.slice(0, spareLines * this._content.columns);
    for (const index of [...inView.filter(isMissing), ...spareNow]) {
      const id = free.pop()?.id ?? this._nextId++;
      next.set(id, this._slot(id, index));
    }

    const complete = spareNow.length === spare.length;
    this._filled = complete ? wanted : undefined;
    this._take([...next.values()].sort((a, b) => a.id - b.id));
    return complete;
  }

  /** Puts the nodes where their items stand now. */
  moveSlots(): void {
    this._take(
      this._slots.map((slot) => this._slot(slot.id, this.indexOf(slot.key, slot.index) ?? slot.index, slot)),
    );
  }

  private _take(slots: readonly Slot<T>[]): void {
    if (slots.length === this._slots.length && slots.every((slot, at) => slot === this._slots[at])) return;
    this._slots = slots;
    this.notifyListeners();
  }

  private _slot(id: number, index: number, old?: Slot<T>): Slot<T> {
    const item = this._content.items[index] as T;
    const { from: top, to } = this.spanOf(index);
    const height = to - top;
    if (old && old.index === index && old.item === item && old.top === top && old.height === height)
      return old;
    return { id, key: this._content.keyOf(item, index), index, item, top, height };
  }

  private _indexesIn(span: Span): Span {
    const { columns } = this._content;
    if (this.count === 0 || span.to <= 0 || span.from >= this.extent) {
      const index = span.to <= 0 ? 0 : this.count;
      return { from: index, to: index };
    }
    return {
      from: this._lines.at(span.from) * columns,
      to: Math.min(this.count, (this._lines.at(span.to) + 1) * columns),
    };
  }

  /** Whole groups of lines, so that a list on its way builds all of a group at once. */
  private _roundUp({ from, to }: Span): Span {
    if (from === to) return { from, to };
    const group = linesAtOnce * this._content.columns;
    return { from: from - (from % group), to: Math.min(this.count, Math.ceil(to / group) * group) };
  }

  private _makeLines(): Lines {
    const { items, keyOf, columns, gap, height, measured } = this._content;
    const count = Math.ceil(items.length / columns);
    if (typeof height === 'number' && !measured) return new EvenLines(count, height, gap);
    const heightAt = (index: number) => {
      const item = items[index];
      if (item === undefined) return 0;
      const known = measured ? this._heights.get(keyOf(item, index)) : undefined;
      return known ?? (typeof height === 'number' ? height : height(item, index));
    };
    return new UnevenLines(
      count,
      (line) => {
        let tallest = 0;
        for (let column = 0; column < columns; column++)
          tallest = Math.max(tallest, heightAt(line * columns + column));
        return tallest;
      },
      gap,
    );
  }
}

function range(from: number, to: number): number[] {
  return Array.from({ length: Math.max(0, to - from) }, (_, at) => from + at);
}
