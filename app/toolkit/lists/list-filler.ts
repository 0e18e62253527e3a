import { whenIdle } from '../frames.ts';
import { callOff, putOff } from '../spare-work.ts';
import { type LazySection, linesAtOnce } from './lazy-section.ts';
import { orderNodes } from './order-nodes.ts';

// biome-ignore lint/suspicious/noExplicitAny: what the items are is the business of each section
export type AnySection = LazySection<any>;

export interface PlacedSection {
  readonly element: HTMLElement;
  /** Offset in the content of the scroller. */
  top: number;
}

/** What is built beyond the view, in heights of the view: where it moves to, more when it is fast, and behind it. */
const ahead = 1;
const farthestAhead = 2;
const behind = 0.3;
/** A fast view is filled this far ahead at once, since the screen moves on before the next frame is ready. */
const longestLead = 0.75;
/** A node that is moved is laid out anew: all at once would hold up the finger that comes next. */
const movesAtOnce = 1;
const latestOrderMs = 500;

/** Builds the rows of a virtual list while it moves: those in view at once, the overscan two lines at a time. */
export class ListFiller {
  private readonly _sections: ReadonlyMap<AnySection, PlacedSection>;
  private readonly _filled: () => void;
  private _offset = 0;
  private _height = 0;
  /** How far the last frame moved; its sign stays when the view rests. */
  private _travel = 0;
  /** What moved into view has got its nodes since the last frame, which now has enough to lay out and paint. */
  private _isBusy = false;
  private _frame: number | undefined;
  private _ordering: (() => void) | undefined;

  /** `filled` is told whenever nodes may have been given to other items: `settle` is due again after that. */
  constructor(sections: ReadonlyMap<AnySection, PlacedSection>, filled: () => void) {
    this._sections = sections;
    this._filled = filled;
  }

  /** The shopper has moved the view; a view that only keeps its place has not. */
  moved(travel: number): void {
    this._travel = travel;
    this.pause();
  }

  /** What can wait until the view stands still holds up nobody now. */
  pause(): void {
    this._ordering?.();
    this._ordering = undefined;
  }

  fill(offset: number, height: number): void {
    this._offset = offset;
    this._height = height;
    this._fill(0);
  }

  /** Puts the nodes where their items stand now, and builds nothing before the next frame. */
  moveNodes(offset: number, height: number): void {
    this._offset = offset;
    this._height = height;
    for (const section of this._sections.keys()) section.moveSlots();
    this._fillLater();
  }

  /** The view stands still: the keyboard and screen readers soon find the nodes in the order of their items. */
  settle(): void {
    this._travel = Math.sign(this._travel);
    this._ordering ??= whenIdle(
      () => {
        this._ordering = undefined;
        if (!this.order(movesAtOnce)) this.settle();
      },
      { timeout: latestOrderMs },
    );
  }

  /** Puts the nodes into the order of their items, all of them or at most so many. True when all are in order. */
  order(most?: number): boolean {
    let isDone = true;
    for (const [section, { element }] of this._sections) {
      const ranks = new Map(section.slots.map((slot) => [String(slot.id), slot.index]));
      const rankOf = (node: Element) => ranks.get((node as HTMLElement).dataset.slot ?? '') ?? -1;
      if (!orderNodes(element, rankOf, most)) isDone = false;
    }
    return isDone;
  }

  stop(): void {
    callOff(this._fillLater);
    this.pause();
    if (this._frame !== undefined) cancelAnimationFrame(this._frame);
    this._frame = undefined;
  }

  private _fill(spareLines: number): void {
    const height = this._height;
    // A jump tells nothing about the next frame.
    const pace = Math.abs(this._travel) < 2 * height ? Math.abs(this._travel) : 0;
    const lead = Math.min(pace * 1.5, height * longestLead);
    const reach = Math.min(Math.max(pace * 3, height * ahead), height * farthestAhead);
    const down = this._travel >= 0;
    let complete = true;
    this._isBusy = false;
    for (const [section, { element, top }] of this._sections) {
      const { slots } = section;
      const from = this._offset - top;
      const to = from + height;
      const view = down ? { from, to: to + lead } : { from: from - lead, to };
      const near = {
        from: from - (down ? height * behind : reach),
        to: to + (down ? reach : height * behind),
      };
      if (!section.fill(view, near, spareLines, () => heldSlot(element))) complete = false;
      if (spareLines === 0 && section.slots !== slots) this._isBusy = true;
    }
    this._filled();
    if (!complete && !putOff(this._fillLater)) this._fillLater();
  }

  private readonly _fillLater = (): void => {
    this._frame ??= requestAnimationFrame(() => {
      this._frame = undefined;
      this._fill(this._isBusy ? 0 : linesAtOnce);
    });
  };
}

/** The node that holds the focus must not be given to another item. */
function heldSlot(section: HTMLElement): number | undefined {
  const focused = document.activeElement;
  if (!focused || !section.contains(focused)) return undefined;
  const slot = focused.closest<HTMLElement>('[data-slot]')?.dataset.slot;
  return slot === undefined ? undefined : Number(slot);
}
