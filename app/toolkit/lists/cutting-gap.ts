/** So much of an item is to be seen, and so much more of it to be missed, that it tells of more. */
const [seen, missed] = [28, 20];
const [narrowest, widest] = [3, 30];

/**
 * The gap between the items of a row, close to the usual one, at which the edge of the view goes through an item: a row
 * that ended between two of them would look finished. `room` is what the view shows of the row from its first item on.
 */
export function cuttingGap(widths: readonly number[], gap: number, room: number): number {
  let start = 0;
  for (const [before, width] of widths.entries()) {
    const end = start + width;
    if (end > room) {
      if (before === 0) return gap;
      const closer = gap - Math.max(0, seen - (room - start)) / before;
      if (closer < narrowest) {
        // The last item that is whole is pushed over the edge.
        const wider = gap + (room + missed - (start - gap)) / (before - 1);
        return before > 1 && wider <= widest ? wider : gap;
      }
      return closer < gap ? closer : gap + Math.max(0, missed - (end - room)) / before;
    }
    start = end + gap;
  }
  return gap;
}
