import { onTestFinished } from 'vitest';
import { cdp, type Locator } from 'vitest/browser';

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
    // A browser goes back when a finger comes in from its edge, and the tests with it.
    if (!document.elementFromPoint(x, y)) throw new Error(`The finger misses the page at ${x}, ${y}`);
    this._x = x;
    this._y = y;
    this._isDown = send('touchStart', [{ x, y }]);
    // Also when the test fails meanwhile: the browser takes no other finger before.
    onTestFinished(() => this._isDown && send('touchCancel', []));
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
    this._isDown = undefined;
    await send('touchEnd', []);
    // The click, if there is one, comes with the next frame.
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}

/** A tap of a finger, which carries its time along: a busy machine does not make a long press of it. */
export async function tap(x: number, y: number, at = performance.now()): Promise<void> {
  const since1970 = performance.timeOrigin + at;
  await Promise.all([send('touchStart', [{ x, y }], since1970), send('touchEnd', [], since1970 + 20)]);
}

/** Two taps that belong together. */
export async function doubleTap(x: number, y: number): Promise<void> {
  const at = performance.now();
  await Promise.all([tap(x, y, at), tap(x, y, at + 120)]);
}

/**
 * A finger that taps when the test says, however long the page takes in between: its taps carry their time along.
 * All times are those of the page, as in `performance.now()`.
 */
export class HastyFinger {
  /** Also of the fingers before, whose taps lay ahead of the clock: the page may still be judging by them. */
  private static _last = 0;
  private _spot = { x: 0, y: 0 };

  /** Taps in the middle of a thing, or so far from its edge. It has had a look before, unless `at` says when it taps. */
  async tap(thing: Element | Locator, { x, at }: { x?: number; at?: number } = {}): Promise<void> {
    const { left, top, width, height } = await restingPlace(thing);
    this._spot = { x: left + (x ?? width / 2), y: top + height / 2 };
    await this._tapAt(at ?? Math.max(HastyFinger._last, performance.now()) + 1000);
  }

  /** Taps on the same spot, whatever has come there, so long after its last tap. */
  again(after: number): Promise<void> {
    return this._tapAt(HastyFinger._last + after);
  }

  private async _tapAt(time: number): Promise<void> {
    HastyFinger._last = time;
    const { x, y } = this._spot;
    const isOff = document.elementFromPoint(x, y)?.closest(':disabled');
    // What the browser makes of a tap, the click included, comes at once with the last of these.
    const heard = new Promise((resolve) => {
      window.addEventListener(isOff ? 'pointerup' : 'mouseup', resolve, { capture: true, once: true });
    });
    await Promise.all([tap(x, y, time), heard]);
    await rest(0);
  }
}

/**
 * Where a thing lies once it has come to rest, and a finger reaches it: a page that is coming in takes none. What a
 * locator names may be drawn anew meanwhile.
 */
export async function restingPlace(thing: Element | Locator): Promise<DOMRect> {
  for (let before: DOMRect | undefined, stays = 0; ; ) {
    await new Promise(requestAnimationFrame);
    if (thing instanceof Element && !thing.isConnected) throw new Error('What was to be tapped has gone');
    const elements = thing instanceof Element ? [thing] : thing.elements();
    const place = elements.find(isInReach)?.getBoundingClientRect();
    stays = place && place.x === before?.x && place.y === before.y ? stays + 1 : 0;
    if (place && stays === 3) return place;
    before = place;
  }
}

function isInReach(element: Element): boolean {
  const { x, y, width, height } = element.getBoundingClientRect();
  return element.contains(document.elementFromPoint(x + width / 2, y + height / 2));
}

function send(type: string, touchPoints: readonly object[], time?: number): Promise<void> {
  return (cdp() as unknown as Touches).send('Input.dispatchTouchEvent', {
    type,
    touchPoints,
    ...(time !== undefined && { timestamp: time / 1000 }),
  });
}

export const rest = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
