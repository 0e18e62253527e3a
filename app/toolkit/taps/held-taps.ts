/** What a tap is meant for. */
export const control = 'button, a, input, [data-product]';

interface HeldTap {
  /** From the touched element to the control that holds it: what lies inside may be drawn anew meanwhile. */
  readonly path: readonly Element[];
  readonly x: number;
  readonly y: number;
}

/** Keeps the last tap that comes before the application can act, and replays it once it can. */
export class HeldTaps {
  private readonly _stop = new AbortController();
  private _tap: HeldTap | undefined;

  constructor(page: HTMLElement) {
    page.addEventListener('click', (event) => this._hold(event), {
      capture: true,
      signal: this._stop.signal,
    });
  }

  /** The application can act: does what was held, and holds nothing any more. */
  release(): void {
    this._stop.abort();
    const tap = this._tap;
    this._tap = undefined;
    if (!tap) return;
    const { path, x, y } = tap;
    const touched = path.find((element) => element.isConnected);
    if (!touched || touched.closest('[inert]')) return;
    // While the store is closed, a tap reaches only what holds it.
    const under = document.elementFromPoint(x, y);
    const target = under && touched.contains(under) ? under : touched;
    target.dispatchEvent(
      new MouseEvent('click', { bubbles: true, cancelable: true, composed: true, clientX: x, clientY: y }),
    );
  }

  private _hold(event: MouseEvent): void {
    event.preventDefault();
    event.stopImmediatePropagation();
    const { target, clientX: x, clientY: y } = event;
    if (!(target instanceof Element)) return;
    const around = event.composedPath().filter((element) => element instanceof Element);
    const holder = target.closest(control);
    this._tap = { path: around.slice(0, holder ? around.indexOf(holder) + 1 : 1), x, y };
  }
}
