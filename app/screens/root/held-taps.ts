interface HeldTap {
  readonly target: Element;
  readonly x: number;
  readonly y: number;
}

/**
 * Keeps taps that come before the application can act on them, and does them once it can. Of several the last one
 * counts, as with a light switch that hesitates.
 */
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
    const { x, y } = tap;
    // While the store is closed, a tap reaches only what holds it.
    const under = document.elementFromPoint(x, y);
    const target = under && tap.target.contains(under) ? under : tap.target;
    if (!target.isConnected || target.closest('[inert]')) return;
    target.dispatchEvent(
      new MouseEvent('click', { bubbles: true, cancelable: true, composed: true, clientX: x, clientY: y }),
    );
  }

  private _hold(event: MouseEvent): void {
    event.preventDefault();
    event.stopImmediatePropagation();
    const { target, clientX: x, clientY: y } = event;
    if (target instanceof Element) this._tap = { target, x, y };
  }
}
