import type { PressWishes } from './press.ts';

/** Gestures that an inner view looks for in a press; those around it leave them to it. */
const claims = new WeakMap<Event, PressWishes>();

/**
 * The gesture arena, when a press begins: leaves to the caller what no view further inside has claimed. `down` is the
 * event that begins the press.
 */
export function claimPress(down: Event, wishes: PressWishes): PressWishes {
  const taken = claims.get(down) ?? {};
  const granted: PressWishes = {
    longPressMs: taken.longPressMs === undefined ? wishes.longPressMs : undefined,
    doubleTap: wishes.doubleTap ?? false,
    swipe: wishes.swipe === true && !taken.swipe,
    pinch: wishes.pinch === true && !taken.pinch,
  };
  claims.set(down, {
    longPressMs: taken.longPressMs ?? wishes.longPressMs,
    swipe: taken.swipe || wishes.swipe === true,
    pinch: taken.pinch || wishes.pinch === true,
  });
  return granted;
}

const contenders = new Set<() => void>();

/**
 * A member of the gesture arena: of several views that follow the same press, the first that recognises a gesture
 * wins it. `lose` tells the rest.
 */
export class PressContender {
  private readonly _lose: () => void;

  constructor(lose: () => void) {
    this._lose = lose;
  }

  join(): void {
    contenders.add(this._lose);
  }

  leave(): void {
    contenders.delete(this._lose);
  }

  win(): void {
    this.leave();
    for (const lose of contenders) lose();
  }
}
