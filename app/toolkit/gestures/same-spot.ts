type Tap = Pick<MouseEvent, 'clientX' | 'clientY'>;

/** Whether a tap went where the one before it did. Farther away, it was aimed anew, however soon it came. */
export function isSameSpot(tap: Tap, before: Tap): boolean {
  return Math.hypot(tap.clientX - before.clientX, tap.clientY - before.clientY) <= 24;
}
