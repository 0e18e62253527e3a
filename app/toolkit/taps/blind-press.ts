/** For each press of a finger that has not seen yet what its last tap has done: all that this tap was on. */
const before = new WeakMap<Event, readonly EventTarget[]>();

/** Marks a press that comes too soon after the last tap, with all that this tap was on. */
export function noteBlindPress(press: Event, lastTap: readonly EventTarget[]): void {
  before.set(press, lastTap);
}

/**
 * Whether a press was aimed at something else, which has given way to the element that hears of it now. Clicks of
 * that kind are dropped; whoever follows pointer events asks here.
 */
export function isBlindPress(press: Event): boolean {
  const { currentTarget } = press;
  return currentTarget !== null && before.get(press)?.includes(currentTarget) === false;
}
