import type { ItemKey, Place, Span } from './lazy-section.ts';
import { type AnySection, ListFiller, type PlacedSection } from './list-filler.ts';
import { ScrollPosition } from './scroll-position.ts';

/**
 * Where in the view an item is brought; `nearest` moves no further than it takes to show it whole. A number stands for
 * so many points below the upper edge.
 */
export type Align = 'start' | 'center' | 'end' | 'nearest' | number;

export interface ScrollToKeyOptions {
  readonly align?: Align;
  /** Leaves the list alone while the item is wholly in view. */
  readonly unlessVisible?: boolean;
  /** Milliseconds of the movement; 0 jumps. */
  readonly animate?: number;
}

/** The item at the edge of the view that keeps its place, and how far below that edge it begins. */
interface ShownPlace extends Place {
  /** None when the view has been left since. */
  readonly section: AnySection | undefined;
  readonly below: number;
}

interface Goal {
  readonly key: ItemKey;
  readonly align: Align;
}

/** Where each named list was left. */
export const scrollMemory = new Map<
  string,
  { readonly offset: number; readonly place: ShownPlace | undefined }
>();

/** A list that has not moved for so long stands still. */
const restMs = 150;
/** Movements come no closer: what seems to be one is part of the other. */
const shortestStepMs = 8;

/** The scroll controller of a lazy scroller. It knows where every item stands, also those that have no node. */
export class ListPosition extends ScrollPosition {
  /** The list begins at its end and stays there when it grows, as a conversation does. */
  readonly fromEnd: boolean;
  private readonly _name: string | undefined;
  private readonly _sections = new Map<AnySection, PlacedSection>();
  private readonly _filler = new ListFiller(this._sections, () => this._watchRest());
  private _header: HTMLElement | null = null;
  private _watchContent: ((isWatched: boolean) => void) | undefined;
  private _isMeasuring = false;
  private _height = 0;
  private _inset = 0;
  private _place: ShownPlace | undefined;
  private _goal: Goal | undefined;
  /** An offset to come back to that the content does not reach yet. */
  private _pending: number | undefined;
  private _atEnd: boolean;
  private _isKeepingPlace = false;
  private _movedAt = 0;
  private _pace = 0;
  private _rest: ReturnType<typeof setTimeout> | undefined;

  /** With a `name` the list comes back where it was left, as long as the application runs. */
  constructor({ name, fromEnd = false }: { name?: string; fromEnd?: boolean } = {}) {
    const left = name === undefined ? undefined : scrollMemory.get(name);
    super('vertical', left?.offset ?? 0);
    this._name = name;
    this.fromEnd = fromEnd;
    this._atEnd = fromEnd && !left;
    this._place = left?.place;
  }

  /** Binds the scroller, the element around its content, and the header that covers its upper edge. */
  attachList(scroller: HTMLElement, content: HTMLElement, header: HTMLElement | null): () => void {
    const detach = this.attach(scroller);
    const observer = new ResizeObserver(() => this.layoutChanged());
    for (const element of [scroller, header]) if (element) observer.observe(element);
    this._watchContent = (isWatched) => (isWatched ? observer.observe(content) : observer.unobserve(content));
    this._watchContent(true);
    this._header = header;
    // A list that begins at its top waits for the observer, which tells once the page is laid out.
    if (this.offset > 0 || this._place || this._atEnd) this.layoutChanged();
    // The focus is about to move, perhaps faster than the view comes to rest.
    const arrange = ({ key }: KeyboardEvent) => {
      if (key === 'Tab') this._filler.order();
    };
    scroller.addEventListener('keydown', arrange);
    return () => {
      scroller.removeEventListener('keydown', arrange);
      observer.disconnect();
      detach();
      this._watchContent = undefined;
      this._header = null;
      clearTimeout(this._rest);
      this._rest = undefined;
      this._filler.stop();
    };
  }

  /** The view is about to appear at its top, where the first line of a list may be seen at once. */
  get beginsAtTop(): boolean {
    return this.element === undefined && this.offset === 0 && !this.fromEnd;
  }

  /** How fast the view was last moved downwards, in points a millisecond. One jump is no pace yet. */
  get pace(): number {
    return Math.max(0, this._pace);
  }

  addSection(section: AnySection, element: HTMLElement): () => void {
    this._sections.set(section, { element, top: 0 });
    element.style.height = `${section.extent}px`;
    return () => void this._sections.delete(section);
  }

  /** Something has changed its height or its items: finds the place again and fills the view. */
  layoutChanged(): void {
    const scroller = this.element;
    if (!scroller) return;
    // Before anything is measured: a new section without its height would throw the view back to the top.
    for (const [section, { element }] of this._sections) element.style.height = `${section.extent}px`;
    if (scroller.clientHeight === 0) {
      this._height = 0;
      return;
    }
    // A view that appears, for the first time or again, goes back to where it stood.
    if (this._height === 0) this._pending = this.offset;
    this._height = scroller.clientHeight;
    this._inset = this._header?.offsetHeight ?? 0;
    // What takes the focus must not hide below the header.
    scroller.style.scrollPaddingBlockStart = `${this._inset}px`;
    const outer = scroller.getBoundingClientRect();
    // A page that is being shown or left may be drawn smaller than it is.
    const scale = outer.height / scroller.offsetHeight || 1;
    for (const placed of this._sections.values()) {
      placed.top = (placed.element.getBoundingClientRect().top - outer.top) / scale + scroller.scrollTop;
    }
    const wanted = this._wantedOffset();
    this._isKeepingPlace = true;
    if (wanted !== undefined && Math.abs(wanted - scroller.scrollTop) >= 0.5) this.place(wanted);
    else this.read();
    this._isKeepingPlace = false;
    if (this._pending !== undefined && this.offset >= this._pending - 0.5) this._pending = undefined;
    this._fill();
    // What is too little to move the view adds up over many rows.
    const missing = (wanted ?? this.offset) - this.offset;
    this._note(Math.abs(missing) < 1 ? missing : 0);
  }

  /**
   * A section shows other items, mostly more of them. What the shopper sees stays where it is then, and nobody is
   * asked for sizes: the page tells of them once it is laid out, which a flung list must not be twice in a frame.
   */
  itemsChanged(section: AnySection): void {
    const placed = this._sections.get(section);
    const isSeen = this._height > 0 && this._place?.section !== undefined && !this._atEnd;
    const wanted = isSeen ? this._wantedOffset() : undefined;
    if (!placed || wanted === undefined || Math.abs(wanted - this.offset) >= 0.5) {
      this.layoutChanged();
      return;
    }
    placed.element.style.height = `${section.extent}px`;
    this._fill();
  }

  /**
   * Rows have turned out higher or lower than they were taken for: moves what lies below them, before it is
   * painted. Nothing may be built, or grow unasked, while the browser reports heights: that waits for the next frame.
   */
  rowsMeasured(isReported: boolean): void {
    this._isMeasuring = isReported;
    this._watchContent?.(false);
    this.layoutChanged();
    this._isMeasuring = false;
    requestAnimationFrame(() => this._watchContent?.(true));
  }

  /** Brings an item into view, whether it is built or not. False when there is none or nothing had to move. */
  scrollToKey(key: ItemKey, options: ScrollToKeyOptions = {}): boolean {
    const { align = 'nearest', unlessVisible = false, animate = 0 } = options;
    const goal = { key, align };
    const span = this.spanOf(key);
    if (!span || !this.element) return false;
    if (
      unlessVisible &&
      span.from >= this.offset + this._inset - 0.5 &&
      span.to <= this.offset + this._height + 0.5
    )
      return false;
    const wanted = this._offsetFor(span, align);
    if (Math.abs(wanted - this.offset) < 0.5) return false;
    this.stop();
    if (animate > 0) {
      // Only the last stretch of a long way is run through: the rest would be built for nothing.
      const stretch = 2 * this._height;
      if (Math.abs(wanted - this.offset) > stretch)
        this.place(wanted - Math.sign(wanted - this.offset) * stretch);
      void this.animateTo(wanted, animate).then((arrived) => {
        if (arrived) this._reach(goal);
      });
    } else {
      this._reach(goal);
    }
    return true;
  }

  /** Where an item stands on the screen, or would stand, in the coordinates of the window. */
  rectOf(key: ItemKey): DOMRect | undefined {
    for (const [section, { element }] of this._sections) {
      const index = section.indexOf(key);
      if (index === undefined) continue;
      const outer = element.getBoundingClientRect();
      const { from, to } = section.spanOf(index);
      const step = (outer.width + section.gap) / section.columns;
      const width = step - section.gap;
      const start = (index % section.columns) * step;
      const rightToLeft = getComputedStyle(element).direction === 'rtl';
      const left = rightToLeft ? outer.right - start - width : outer.left + start;
      return new DOMRect(left, outer.top + from, width, to - from);
    }
    return undefined;
  }

  /** Where an item stands in what is scrolled, as it was last laid out. */
  spanOf(key: ItemKey): Span | undefined {
    for (const [section, { top }] of this._sections) {
      const index = section.indexOf(key);
      if (index === undefined) continue;
      const { from, to } = section.spanOf(index);
      return { from: top + from, to: top + to };
    }
    return undefined;
  }

  override stop(): void {
    super.stop();
    this._goal = undefined;
    this._pending = undefined;
    // Mostly a finger that is about to move the view.
    this._filler.pause();
    if (this.element) this._watchRest();
  }

  protected override moved(from: number): void {
    if (!this._isKeepingPlace) this._filler.moved(this.offset - from);
    const now = performance.now();
    const passed = now - this._movedAt;
    this._pace = passed < restMs ? (this.offset - from) / Math.max(passed, shortestStepMs) : 0;
    this._movedAt = now;
    this._fill();
    this._note();
    super.moved(from);
  }

  private _reach(goal: Goal): void {
    const span = this.spanOf(goal.key);
    if (!span) return;
    this.place(this._offsetFor(span, goal.align));
    // Heights that are measured on arrival move the item once more.
    this._goal = goal;
  }

  private _offsetFor({ from, to }: Span, align: Align): number {
    const start = from - this._inset;
    const end = to - this._height;
    // An item that is higher than the view shows its beginning.
    const nearest = this.offset > start || start < end ? start : Math.max(this.offset, end);
    const offset =
      typeof align === 'number' ? from - align : { start, center: (start + end) / 2, end, nearest }[align];
    return Math.max(0, Math.min(offset, this.maxOffset));
  }

  /**
   * Where the view must stand after a change, to show what it showed or was asked for: `_goal` before `_atEnd`, `_place`
   * and `_pending`.
   */
  private _wantedOffset(): number | undefined {
    if (this._goal) {
      const span = this.spanOf(this._goal.key);
      return span && this._offsetFor(span, this._goal.align);
    }
    if (this.moving) return undefined;
    if (this._atEnd) return this.maxOffset;
    const place = this._place;
    if (!place) return this._pending;
    // The items may have moved into a section of another shape, where a shorter one must not slip out of view.
    const isRebuilt = place.section !== undefined && !this._sections.has(place.section);
    const below = isRebuilt ? Math.max(place.below, this._inset) : place.below;
    for (const [section, { top }] of this._sections) {
      if (place.section && !isRebuilt && place.section !== section) continue;
      const index = section.findPlace(place);
      if (index !== undefined)
        return top + section.spanOf(index).from - below - (this.fromEnd ? this._height : 0);
    }
    return this._pending;
  }

  /** The edge of the view that keeps its place, in points from the top: a conversation holds on to its lower one. */
  private get _held(): number {
    return this.offset + (this.fromEnd ? this._height : 0);
  }

  /** Remembers what the view shows, or would show if it stood where it should. */
  private _note(missing = 0): void {
    // Before the list is measured nobody knows what stands there.
    if (this._height === 0) return;
    this._atEnd = this.fromEnd && this.remaining < 1;
    const edge = this.fromEnd ? this._held : this.offset + this._inset;
    this._place = undefined;
    // At the very top there is nothing to keep: what comes in above is to be seen. Not so in a conversation, which
    // is read upwards: older lines come in, and grow, above what is in view.
    if (this.offset > 0 || this.fromEnd) {
      for (const [section, { top }] of this._sections) {
        const end = top + section.extent;
        if (this.fromEnd ? section.extent === 0 : top > edge || end <= edge) continue;
        const line = Math.max(top, Math.min(edge, end - 1));
        // An item of which only the gap below it is in view does not count.
        const place = section.placeAt(line - top + section.gap);
        if (place)
          this._place = {
            ...place,
            section,
            below: top + section.spanOf(place.index).from - this._held - missing,
          };
      }
    }
    // Between other content the browser itself keeps the place.
    if (this.element) this.element.style.overflowAnchor = this._place || this._atEnd ? 'none' : '';
    if (this._name === undefined) return;
    const place = this._place && { ...this._place, section: undefined };
    scrollMemory.set(this._name, { offset: this._pending ?? this.offset, place });
  }

  private _fill(): void {
    if (this._height === 0) return;
    if (this._isMeasuring) this._filler.moveNodes(this.offset, this._height);
    else this._filler.fill(this.offset, this._height);
  }

  private _watchRest(): void {
    this._rest ??= setTimeout(() => this._awaitRest(), restMs);
  }

  private _awaitRest(): void {
    const left = this._movedAt + restMs - performance.now();
    this._rest = left > 1 ? setTimeout(() => this._awaitRest(), left) : undefined;
    if (this._rest !== undefined) return;
    this._goal = undefined;
    this._filler.settle();
  }
}
