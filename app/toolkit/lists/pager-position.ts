import { afterFrame } from '../frames.ts';
import { ScrollPosition } from './scroll-position.ts';

/** A drag of the pages by another hand than the pager's own. */
export interface PageDrag {
  /** Moves the pages with a pointer that went `points` to the right. */
  by(points: number): void;
  /** Lets go: the pages move to the nearest one, unless they are sent elsewhere at once. */
  end(): void;
  /** Goes back to where the drag began. */
  cancel(): void;
}

/** Pages that have not moved for so long stand still. */
const restMs = 120;

/**
 * The scroll controller of a pager, which can be made before it: which page is in view, between two pages as a
 * fraction. Listeners are told of every movement, without a redraw.
 */
export class PagerPosition extends ScrollPosition {
  private _page: number;
  private _home: number;
  private _width = 0;
  private _rest: ReturnType<typeof setTimeout> | undefined;
  private _drag: (() => void) | undefined;

  constructor(page = 0) {
    super('horizontal');
    this._page = page;
    this._home = page;
  }

  get page(): number {
    return this._page;
  }

  /** The page nearest to the middle of the view. */
  get nearest(): number {
    return Math.round(this._page);
  }

  /** Where the last movement has ended. A finger turns no more than one page from here. */
  get home(): number {
    return this._home;
  }

  override attach(element: HTMLElement): () => void {
    const detach = super.attach(element);
    // A pager that changes its width, or appears, stays at its page.
    const observer = new ResizeObserver(() => this.fit());
    observer.observe(element);
    this.fit();
    return () => {
      observer.disconnect();
      detach();
      clearTimeout(this._rest);
      this._width = 0;
    };
  }

  /** Puts the page in view that should be: one that is on its way has then arrived. */
  fit(): void {
    const { viewport } = this;
    if (viewport === 0 || viewport === this._width) return;
    const page = this.moving ? this._home : this.nearest;
    if (this.moving) this.stop();
    this._width = viewport;
    this.place(page * viewport);
  }

  /** Other pages have come beside the one in view: a browser that then snaps anew must not go to one of them. */
  neighboursChanged(): void {
    const isAtRest = !this.moving && !this._drag && Math.abs(this.offset - this._home * this._width) < 1;
    if (isAtRest) afterFrame(this.unsnap());
  }

  jumpToPage(page: number): void {
    this.stop();
    this._page = page;
    this._home = page;
    // The page may not be there yet: until it is, another one would draw the view to itself.
    const snapAgain = this.unsnap();
    this.place(page * this._width);
    queueMicrotask(snapAgain);
  }

  animateToPage(page: number, durationMs = 250): Promise<boolean> {
    // A far page comes as if it were the next one.
    if (Math.abs(page - this._page) > 2) this.jumpToPage(page - Math.sign(page - this._page));
    this._home = page;
    return this.animateTo(page * this._width, durationMs);
  }

  /** Takes the pages in hand. `cancelled` is called when something else moves them before the drag has ended. */
  drag(cancelled?: () => void): PageDrag {
    this.stop();
    const from = this.offset;
    const sign = this.rightToLeft ? 1 : -1;
    const free = this.unsnap();
    let isHeld = true;
    const letGo = () => {
      isHeld = false;
      this._drag = undefined;
      free();
    };
    this._drag = () => {
      letGo();
      cancelled?.();
    };
    return {
      by: (points) => {
        if (isHeld) this.place(this.offset + sign * points);
      },
      end: () => {
        if (!isHeld) return;
        isHeld = false;
        this._drag = undefined;
        void this.animateToPage(this.nearest, 190);
        free();
      },
      cancel: () => {
        if (!isHeld) return;
        letGo();
        this.jumpTo(from);
      },
    };
  }

  override stop(): void {
    this._drag?.();
    super.stop();
  }

  protected override moved(from: number): void {
    // A view that has become narrower has moved its pages by itself, before it tells its new width.
    if (this._width > 0 && !this.moving && this.viewport !== this._width) {
      this.fit();
      return;
    }
    if (this._width > 0) this._page = this.offset / this._width;
    clearTimeout(this._rest);
    this._rest = setTimeout(() => this._settle(), restMs);
    super.moved(from);
  }

  private _settle(): void {
    if (this.nearest === this._home) return;
    this._home = this.nearest;
    this.notifyListeners();
  }
}
