/** For each press of a finger that has not seen yet what its last tap has done: all that this tap was on. */
const before = new WeakMap<Event, readonly EventTarget[]>();

/** For whoever judges taps. */
export function noteBlindPress(press: Event, lastTap: readonly EventTarget[]): void {
  before.set(press, lastTap);
}

/**
 * Whether a press was meant for something else, which has given way to the element that hears of it now. Clicks of
 * that kind never come; whoever follows the pointers asks here, and takes no tap from them.
 */
export function isBlindPress(press: Event): boolean {
  const { currentTarget } = press;
  return currentTarget !== null && before.get(press)?.includes(currentTarget) === false;
}
