/**
 * The room that a list gives each of its tiles. The list knows it beforehand, so that no tile has to be measured, and
 * none asks the browser how wide it is, while hundreds of them run past. In points.
 */
export interface TileRoom {
  readonly width: number;
  /** The size in which a text of `points` is shown. */
  readonly scaleText: (points: number) => number;
}

/** What the border takes of a tile's width. */
const border = 2;

export const innerWidth = ({ width }: TileRoom): number => width - border;

/**
 * The size of a text that would not find room in its own of `points`: it is `ems` sizes wide, and has `width`. Nothing
 * for one that fits.
 */
export function shrunkText(
  { scaleText }: TileRoom,
  { points, ems, width }: { points: number; ems: number; width: number },
): number | undefined {
  const size = width / ems;
  return size < scaleText(points) ? size : undefined;
}

/**
 * The size of a part number. Its end tells products apart: large letters become ordinary ones before it is cut off.
 */
export function partNumberSize(room: TileRoom, label: string, width: number): number | undefined {
  const size = shrunkText(room, { points: 13, ems: label.length * 0.6, width });
  return size && Math.max(size, Math.min(13, room.scaleText(13)));
}
