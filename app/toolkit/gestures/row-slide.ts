import { ChangeNotifier } from '../../base/change-notifier.ts';

/**
 * The offset of a row that is swiped aside, in points to the right. The row is moved without a redraw: views that
 * show more or less with it select what they need, such as the side it is on.
 */
export class RowSlide extends ChangeNotifier {
  private readonly _durationMs: number;
  private readonly _easing: string;
  private _element: HTMLElement | undefined;
  private _offset = 0;

  /** `durationMs` is the time it takes to come to rest. */
  constructor(durationMs: number, easing = 'ease-out') {
    super();
    this._durationMs = durationMs;
    this._easing = easing;
  }

  get offset(): number {
    return this._offset;
  }

  /** Binds the element that slides. Returns the function that lets go of it. */
  attach(element: HTMLElement): () => void {
    this._element = element;
    this._show(0);
    return () => {
      if (this._element === element) this._element = undefined;
    };
  }

  /** Stands there at once, as a row does that a finger holds. */
  place(offset: number): void {
    this._set(offset, 0);
  }

  /** Slides there and rests. */
  slideTo(offset: number): void {
    this._set(offset, this._durationMs);
  }

  private _set(offset: number, durationMs: number): void {
    if (offset === this._offset) return;
    this._offset = offset;
    this._show(durationMs);
    this.notifyListeners();
  }

  private _show(durationMs: number): void {
    if (!this._element) return;
    const { style } = this._element;
    style.transition = `translate ${durationMs}ms ${this._easing}`;
    style.translate = this._offset === 0 ? '' : `${this._offset}px`;
  }
}

/** The sign of a movement towards the side where lines begin: to the right when they run from there. */
export function startSign(element: Element): 1 | -1 {
  return getComputedStyle(element).direction === 'rtl' ? 1 : -1;
}
