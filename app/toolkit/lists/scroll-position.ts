import { ChangeNotifier } from '../../base/change-notifier.ts';
import { noteMovement } from '../spare-moment.ts';

export type ScrollAxis = 'vertical' | 'horizontal';

/** Views that have been bound before: all others stand at their start. */
const boundBefore = new WeakSet<HTMLElement>();

export const easeOutCubic = (part: number) => 1 - (1 - part) ** 3;

/**
 * The scroll controller of a view: its offset in points from the start edge (the right one of a right-to-left row).
 * It can be made before the view and outlives it. Listeners are told of every move, without a redraw.
 */
export class ScrollPosition extends ChangeNotifier {
  readonly axis: ScrollAxis;
  private _element: HTMLElement | undefined;
  private _offset = 0;
  private _direction: 1 | -1 | undefined;
  private _stopMotion: (() => void) | undefined;
  /** How many movements keep the view from snapping. */
  private _holds = 0;

  constructor(axis: ScrollAxis = 'vertical', offset = 0) {
    super();
    this.axis = axis;
    this._offset = offset;
  }

  get element(): HTMLElement | undefined {
    return this._element;
  }

  get offset(): number {
    return this._offset;
  }

  /** What the view shows at once; 0 while it is hidden. */
  get viewport(): number {
    const element = this._element;
    if (!element) return 0;
    return this.axis === 'vertical' ? element.clientHeight : element.clientWidth;
  }

  get maxOffset(): number {
    const element = this._element;
    if (!element) return 0;
    const content = this.axis === 'vertical' ? element.scrollHeight : element.scrollWidth;
    return Math.max(0, content - this.viewport);
  }

  /** What lies beyond the far edge of the view. */
  get remaining(): number {
    return Math.max(0, this.maxOffset - this._offset);
  }

  /** Whether the row begins at the right. */
  get rightToLeft(): boolean {
    return this._sign === -1;
  }

  /** Whether the view moves by itself, towards a place that was asked for. */
  get moving(): boolean {
    return this._stopMotion !== undefined;
  }

  /** Binds the view, which takes the offset kept here. Returns the function that lets go of it. */
  attach(element: HTMLElement): () => void {
    this._element = element;
    this._direction = undefined;
    // Moving a view has the whole page laid out, which is about to happen anyway.
    if (this._offset !== 0 || boundBefore.has(element)) this._write(this._offset);
    boundBefore.add(element);
    const read = () => this.read();
    const touched = () => this.stop();
    element.addEventListener('scroll', read, { passive: true });
    element.addEventListener('pointerdown', touched, { passive: true });
    element.addEventListener('wheel', touched, { passive: true });
    return () => {
      this.stop();
      element.removeEventListener('scroll', read);
      element.removeEventListener('pointerdown', touched);
      element.removeEventListener('wheel', touched);
      if (this._element === element) this._element = undefined;
    };
  }

  jumpTo(offset: number): void {
    this.stop();
    this.place(offset);
  }

  /** Moves there in `durationMs`; at once for a shopper who wants no motion. True when it got there undisturbed. */
  animateTo(offset: number, durationMs = 250): Promise<boolean> {
    // Held before a movement under way lets go, the view does not snap to where that has come.
    const snapAgain = this.unsnap();
    this.stop();
    const element = this._element;
    const from = this._offset;
    const to = Math.max(0, Math.min(offset, this.maxOffset));
    if (!element || durationMs <= 0 || Math.abs(to - from) < 0.5 || motionless()) {
      this.place(to);
      snapAgain();
      return Promise.resolve(element !== undefined);
    }
    return new Promise((resolve) => {
      let frame = 0;
      let began: number | undefined;
      const end = (arrived: boolean) => {
        cancelAnimationFrame(frame);
        this._stopMotion = undefined;
        snapAgain();
        resolve(arrived);
      };
      const step = (now: number) => {
        began ??= now;
        const part = Math.min(1, (now - began) / durationMs);
        this.place(from + (to - from) * easeOutCubic(part));
        if (part < 1) frame = requestAnimationFrame(step);
        else end(true);
      };
      this._stopMotion = () => end(false);
      frame = requestAnimationFrame(step);
    });
  }

  stop(): void {
    this._stopMotion?.();
  }

  /** Snapping would pull every small step back to where it came from. */
  protected unsnap(): () => void {
    const style = this._element?.style;
    this._holds++;
    if (style) style.scrollSnapType = 'none';
    return () => {
      this._holds--;
      if (style && this._holds === 0) style.scrollSnapType = '';
    };
  }

  /** Sets the offset without ending a motion under way. */
  protected place(offset: number): void {
    this._write(offset);
    this.read();
  }

  /** The view has moved, by whatever hand. */
  protected moved(_from: number): void {
    this.notifyListeners();
  }

  /** Takes over where the view stands now. */
  protected read(): void {
    const element = this._element;
    // A view that is not displayed stands at 0: it comes back to the offset kept here.
    if (!element || this.viewport === 0) return;
    const offset = this.axis === 'vertical' ? element.scrollTop : element.scrollLeft * this._sign;
    const from = this._offset;
    if (offset === from) return;
    this._offset = offset;
    noteMovement();
    this.moved(from);
  }

  private _write(offset: number): void {
    const element = this._element;
    if (!element) return;
    if (this.axis === 'vertical') element.scrollTop = offset;
    else element.scrollLeft = offset * this._sign;
  }

  /** Which way a row scrolls. */
  private get _sign(): 1 | -1 {
    const element = this.axis === 'horizontal' ? this._element : undefined;
    this._direction ??= element && getComputedStyle(element).direction === 'rtl' ? -1 : 1;
    return this._direction;
  }
}

export function motionless(): boolean {
  return document.hidden || document.documentElement.hasAttribute('data-reduced-motion');
}
