/** How far a row slides aside to show what lies behind it. In points. */
const openWidth = 76;
const farEnough = openWidth * 0.45;
/** Points a second */
const fast = 460;

/** How far the row stands aside while a finger moves it. */
export function dragRow(offset: number, by: number): number {
  return Math.min(openWidth, Math.max(-openWidth, offset + by));
}

/** Where the row comes to rest once the finger has let go, with the speed that it had. */
export function settleRow(offset: number, speed: number): number {
  const isFast = Math.abs(speed) > fast;
  const direction = Math.sign(isFast ? speed : offset);
  const opens = direction === Math.sign(offset) && (isFast || Math.abs(offset) > farEnough);
  return opens ? direction * openWidth : 0;
}
