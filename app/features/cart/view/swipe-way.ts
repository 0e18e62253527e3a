/*
 * How far a row of the cart is pushed aside, in points towards the side where lines of text begin. Speeds are
 * points a second in that direction.
 */

/** How far a row stands aside when it rests open: there the words behind it have room. `letters` is 13 as it is shown. */
export function actionWidth(rowWidth: number, letters: number): number {
  return Math.min(0.48 * rowWidth, Math.min(Math.max(letters * 8 + 18, 116), 192));
}

/** Threshold of the swipe: a row that is pushed so far is removed. */
export function removeAt(rowWidth: number): number {
  return 0.72 * rowWidth;
}

/** Flung back faster than this, a row closes. */
const flungBack = -550;

/** What becomes of a row that the finger has let go. */
export function settleSwipe(
  extent: number,
  speed: number,
  rowWidth: number,
  openWidth: number,
): 'removed' | 'open' | 'closed' {
  if (extent >= removeAt(rowWidth)) return 'removed';
  return extent >= 0.45 * openWidth && speed > flungBack ? 'open' : 'closed';
}

/** How much farther a removed row goes: all the way out when a finger has pushed it there, else a little. */
export function exitWay(extent: number, rowWidth: number): number {
  return extent >= removeAt(rowWidth) ? Math.max(0, rowWidth - extent) : Math.min(0.18 * rowWidth, 68);
}
