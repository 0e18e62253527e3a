import { isBlindPress } from '../../../toolkit/taps/blind-press.ts';

/** Two taps within this time are one gesture. */
const pairMs = 250;
/** A finger that moves less stays where it is. */
const slack = 10;
const pairDistance = 40;
/** So many points of a drag are one step of the zoom. */
const zoomDrag = 120;

interface Spot {
  readonly x: number;
  readonly y: number;
}

/** What a tap leads to. Positions are those of pointer events. */
export interface TapActions {
  tap(spot: Spot): void;
  doubleTap(spot: Spot): void;
  /** A finger that stays down after the second tap zooms; `steps` counts from where it went down. */
  beginZoom(): void;
  zoom(steps: number): void;
  endZoom(): void;
}

/**
 * Gesture recognizer for tap, double tap, and double tap with a drag. The map below never hears of the second press, or
 * it would drag along.
 */
export class TapGestures {
  private readonly _actions: TapActions;
  private readonly _element: HTMLElement;
  private readonly _ending = new AbortController();
  /** The first press, as long as it may become a tap. */
  private _press: Spot | undefined;
  /** The tap that waits for a second one. */
  private _tap: { readonly spot: Spot; readonly timer: ReturnType<typeof setTimeout> } | undefined;
  private _second: { readonly spot: Spot; zooms: boolean } | undefined;
  private _pointers = 0;

  constructor(element: HTMLElement, actions: TapActions) {
    this._element = element;
    this._actions = actions;
    const options = { capture: true, signal: this._ending.signal };
    element.addEventListener('pointerdown', (event) => this._down(event), options);
    element.addEventListener('pointermove', (event) => this._move(event), options);
    element.addEventListener('pointerup', (event) => this._up(event), options);
    element.addEventListener('pointercancel', () => this._cancel(), options);
    for (const type of ['touchstart', 'mousedown'] as const) {
      const keep = (event: Event) => {
        if (!this._second) return;
        event.stopPropagation();
        // A double click selects words, also those beside the map.
        if (type === 'mousedown') event.preventDefault();
      };
      element.addEventListener(type, keep, options);
    }
  }

  dispose(): void {
    this._ending.abort();
    clearTimeout(this._tap?.timer);
  }

  private _down(event: PointerEvent): void {
    this._pointers = event.isPrimary ? 1 : this._pointers + 1;
    const spot = spotOf(event);
    const tap = this._tap;
    clearTimeout(tap?.timer);
    this._tap = undefined;
    if (this._pointers > 1 || event.button !== 0 || isBlindPress(event)) {
      this._press = undefined;
      return;
    }
    if (tap && distance(tap.spot, spot) < pairDistance) {
      this._second = { spot, zooms: false };
      this._element.setPointerCapture(event.pointerId);
      return;
    }
    this._press = spot;
  }

  private _move(event: PointerEvent): void {
    const { _press: press, _second: second } = this;
    const spot = spotOf(event);
    if (press && distance(press, spot) > slack) this._press = undefined;
    if (!second || !event.isPrimary) return;
    if (!second.zooms && distance(second.spot, spot) > slack) {
      second.zooms = true;
      this._actions.beginZoom();
    }
    if (second.zooms) this._actions.zoom((spot.y - second.spot.y) / zoomDrag);
  }

  private _up(event: PointerEvent): void {
    if (!event.isPrimary) return;
    const { _press: press, _second: second } = this;
    this._cancel();
    if (second && !second.zooms) this._actions.doubleTap(second.spot);
    if (!press) return;
    const timer = setTimeout(() => {
      this._tap = undefined;
      this._actions.tap(press);
    }, pairMs);
    this._tap = { spot: press, timer };
  }

  private _cancel(): void {
    if (this._second?.zooms) this._actions.endZoom();
    this._press = undefined;
    this._second = undefined;
  }
}

function spotOf({ clientX, clientY }: PointerEvent): Spot {
  return { x: clientX, y: clientY };
}

function distance(a: Spot, b: Spot): number {
  return Math.hypot(a.x - b.x, a.y - b.y);
}
