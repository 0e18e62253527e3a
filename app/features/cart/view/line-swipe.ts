import { ChangeNotifier, type ValueNotifier } from '../../../base/change-notifier.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { PressNews } from '../../../toolkit/gestures/press.ts';
import { RowSlide, startSign } from '../../../toolkit/gestures/row-slide.ts';
import type { RowExit } from './cart-rows.ts';
import { playRowExit } from './play-row-exit.ts';
import { actionWidth, exitWay, removeAt, settleSwipe } from './swipe-way.ts';

export interface LineSwipeParts {
  readonly productId: number;
  /** The one row of the list that stands open. */
  readonly openRow: ValueNotifier<number | undefined>;
  /** Without it the row does not move. */
  readonly onRemove: (() => void) | undefined;
  /** When one of these changes, the row closes: it has another owner, or another quantity. */
  readonly resetKey: readonly [owner: number, quantity: number];
  /** The line has left the cart, and its row leaves the list. */
  readonly exit: RowExit | undefined;
}

const restMs = 175;

/**
 * How far a row of the cart stands aside. The finger moves the row itself, which is not drawn anew; there is
 * news only when it uncovers what lies behind it, or covers it again.
 */
export class LineSwipe extends ChangeNotifier {
  private readonly _slide = new RowSlide(restMs, 'var(--ease-out)');
  private _parts: LineSwipeParts;
  /** 13 points as the shopper reads them. */
  private _letters = 13;
  private _row: HTMLElement | undefined;
  private _card: HTMLElement | undefined;
  private _action: HTMLElement | undefined;
  /** Where a finger has pushed the row, and how far it had gone then. */
  private _drag: { readonly extent: number; readonly along: number } | undefined;
  private _stopExit: (() => void) | undefined;
  private _isAside = false;

  constructor(parts: LineSwipeParts) {
    super();
    // A row may come into view while it leaves: `update` lets it go on.
    this._parts = { ...parts, exit: undefined };
  }

  /** What lies behind the row can be seen. */
  get isAside(): boolean {
    return this._isAside;
  }

  get isEnabled(): boolean {
    return this._parts.onRemove !== undefined && this._parts.exit === undefined;
  }

  get isOpen(): boolean {
    return this.isEnabled && this._parts.openRow.value === this._parts.productId;
  }

  // The elements of the row; each returns the function that lets go of it.

  readonly attachRow = (row: HTMLElement) => {
    this._row = row;
    return () => {
      this._row = undefined;
    };
  };

  readonly attachCard = (card: HTMLDivElement) => {
    this._card = card;
    return this._slide.attach(card);
  };

  readonly attachAction = (action: HTMLButtonElement) => {
    this._action = action;
    this._showAction();
    return () => {
      this._action = undefined;
    };
  };

  /** The row has been drawn with these. */
  update(next: LineSwipeParts, letters: number): void {
    const old = this._parts;
    this._parts = next;
    this._letters = letters;
    const isSameLine = next.resetKey.every((part, at) => part === old.resetKey[at]);
    if (!isSameLine || !this.isEnabled) {
      this._drag = undefined;
      this._close();
    }
    if (next.productId !== old.productId) {
      // The row has been given another line, which has not been pushed.
      this._drag = undefined;
      this._slide.place(0);
      this._showAside(false);
    }
    if (next.exit !== old.exit) this._leave(next.exit);
    this._rest();
  }

  readonly follow = (news: PressNews): void => {
    const { productId, openRow } = this._parts;
    switch (news.type) {
      case 'swipe start':
        this._drag = { extent: this.isOpen ? this._openWidth : 0, along: 0 };
        openRow.value = undefined;
        break;
      case 'swipe move':
        this._move(news.along);
        break;
      case 'swipe end': {
        if (!this._drag) return;
        const { extent } = this._drag;
        this._drag = undefined;
        const end = settleSwipe(extent, this._sign * news.speed, this._width, this._openWidth);
        if (end === 'removed') this._remove();
        else {
          openRow.value = end === 'open' ? productId : undefined;
          this._rest();
        }
        break;
      }
      case 'swipe cancel':
        this._drag = undefined;
        this._close();
        this._rest();
        break;
      case 'tap':
        if (this.isOpen) this._close();
        break;
    }
  };

  /** The shopper has touched what lies behind the row. */
  readonly act = (): void => {
    if (this.isOpen && !this._drag) this._remove();
  };

  private _move(along: number): void {
    if (!this._drag) return;
    const way = this._drag.extent + this._sign * (along - this._drag.along);
    const extent = Math.min(Math.max(way, 0), this._width);
    this._drag = { extent, along };
    this._slide.place(this._sign * extent);
    this._showAside(true);
    this._showAction();
  }

  private _remove(): void {
    this._close();
    this._parts.onRemove?.();
    // When the removal was refused, the row comes back.
    afterFrame(() => this._rest());
  }

  private _close(): void {
    const { productId, openRow } = this._parts;
    if (openRow.value === productId) openRow.value = undefined;
  }

  private _rest(): void {
    if (this._drag || this._parts.exit || !this._row) return;
    const extent = this.isOpen ? this._openWidth : 0;
    if (this._extent === extent) return;
    this._slide.slideTo(this._sign * extent);
    this._showAction();
    void this._cover();
  }

  /** Forgets what lies behind the row once the row lies over it again. */
  private async _cover(): Promise<void> {
    await Promise.allSettled(this._card?.getAnimations().map(({ finished }) => finished) ?? []);
    if (this._extent === 0) this._showAside(false);
  }

  private _leave(exit: RowExit | undefined): void {
    this._stopExit?.();
    this._stopExit = undefined;
    if (!exit) this._slide.place(0);
    else if (this._row) {
      const way = this._sign * exitWay(this._extent, this._width);
      this._stopExit = playRowExit(this._row, way, exit);
    }
  }

  private _showAside(isAside: boolean): void {
    if (isAside === this._isAside) return;
    this._isAside = isAside;
    this.notifyListeners();
  }

  private _showAction(): void {
    if (!this._action) return;
    this._action.style.inlineSize = `${Math.max(this._openWidth, this._extent)}px`;
    this._action.toggleAttribute('data-armed', this._extent >= removeAt(this._width));
  }

  private get _extent(): number {
    return Math.abs(this._slide.offset);
  }

  private get _width(): number {
    return this._row?.clientWidth ?? 0;
  }

  private get _openWidth(): number {
    return actionWidth(this._width, this._letters);
  }

  private get _sign(): 1 | -1 {
    return this._row ? startSign(this._row) : 1;
  }
}
