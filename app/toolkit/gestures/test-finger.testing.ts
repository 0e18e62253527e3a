import { cdp } from 'vitest/browser';

interface Touches {
  send(method: 'Input.dispatchTouchEvent', argument: object): Promise<void>;
}

/** A finger on the glass, with everything that a browser makes of it: scrolls, clicks, lost pointers. For tests. */
export class TestFinger {
  private _x = 0;
  private _y = 0;
  private _isDown: Promise<void> | undefined;

  /** Does not wait for the page: on a busy machine the finger would rest until it goes on, and press long. */
  async down(x: number, y: number): Promise<void> {
    this._x = x;
    this._y = y;
    this._isDown = send('touchStart', [{ x, y }]);
  }

  /** Stays where it is for so long, and not less because the page heard late that it is down. */
  async rest(ms: number): Promise<void> {
    await this._isDown;
    await rest(ms);
  }

  /** Goes `x` and `y` points further, in small steps. */
  async move(x: number, y: number, steps = 8): Promise<void> {
    const [fromX, fromY] = [this._x, this._y];
    for (let step = 1; step <= steps; step++) {
      this._x = fromX + (x * step) / steps;
      this._y = fromY + (y * step) / steps;
      await send('touchMove', [{ x: this._x, y: this._y }]);
    }
    await this._isDown;
  }

  async up(): Promise<void> {
    await this._isDown;
    await send('touchEnd', []);
    // The click, if there is one, comes with the next frame.
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

/** A tap that does not wait for the page: on a busy machine the finger would rest, and press long. */
export async function tap(x: number, y: number): Promise<void> {
  await Promise.all([send('touchStart', [{ x, y }]), send('touchEnd', [])]);
}

/** Two taps that belong together: they must not come too far apart either. */
export async function doubleTap(x: number, y: number): Promise<void> {
  await Promise.all([tap(x, y), tap(x, y)]);
}

function send(type: string, touchPoints: readonly object[]): Promise<void> {
  return (cdp() as unknown as Touches).send('Input.dispatchTouchEvent', { type, touchPoints });
}

export const rest = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
