export interface Box {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface BesidePlace {
  readonly x: number;
  readonly y: number;
  /** What fits; what is higher scrolls. */
  readonly maxHeight: number;
  /** The corner or side that stays next to the anchor, as a transform origin. */
  readonly origin: string;
}

const margin = 8;
const gapToAnchor = 4;

/**
 * Puts a panel below its anchor, or above when there is more room, with their start edges in line, or the
 * end edges when it would not fit otherwise. A point is an anchor without size. All in one coordinate system.
 */
export function placeBeside(
  anchor: Box,
  panel: { readonly width: number; readonly height: number },
  room: Box,
  { rightToLeft }: { readonly rightToLeft: boolean },
): BesidePlace {
  const gap = anchor.height === 0 ? 0 : gapToAnchor;
  const [left, right] = [room.x + margin, room.x + room.width - margin];
  const [top, bottom] = [room.y + margin, room.y + room.height - margin];

  const growsRight = anchor.x;
  const growsLeft = anchor.x + anchor.width - panel.width;
  const fitsRight = growsRight + panel.width <= right;
  const fitsLeft = growsLeft >= left;
  const toLeft = rightToLeft ? fitsLeft || !fitsRight : fitsLeft && !fitsRight;
  const x = Math.max(left, Math.min(toLeft ? growsLeft : growsRight, right - panel.width));

  const below = bottom - (anchor.y + anchor.height + gap);
  const above = anchor.y - gap - top;
  const isPoint = anchor.height === 0;
  const goesUp = panel.height > below && above > below;
  // At a point, a panel that fits on neither side may lie over it.
  const maxHeight = isPoint ? bottom - top : Math.max(0, goesUp ? above : below);
  const height = Math.min(panel.height, maxHeight);
  const wanted = goesUp ? anchor.y - gap - height : anchor.y + anchor.height + gap;
  const y = Math.max(top, Math.min(wanted, bottom - height));
  return { x, y, maxHeight, origin: `${toLeft ? 'right' : 'left'} ${goesUp ? 'bottom' : 'top'}` };
}
