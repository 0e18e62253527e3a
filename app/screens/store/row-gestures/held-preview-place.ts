interface Point {
  readonly x: number;
  readonly y: number;
}

export interface HeldPreviewPlace {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  /** Above the finger, which then comes to the actions from below. */
  readonly isAbove: boolean;
}

const widest = 390;
const highest = 248;
/** To the edges of the screen, and to the finger. */
const sideMargin = 12;
const endMargin = 10;
const fingerGap = 18;

/** Where the preview of a held product stands; nowhere when there is no room for its actions. */
export function placeHeldPreview(
  finger: Point,
  screen: { readonly width: number; readonly height: number },
  { top: safeTop, bottom: safeBottom }: { readonly top: number; readonly bottom: number },
): HeldPreviewPlace | undefined {
  const above = finger.y - safeTop - endMargin;
  const below = screen.height - safeBottom - endMargin - finger.y;
  const isAbove = above >= below;
  const available = Math.max(above, below) - fingerGap;
  const width = Math.min(widest, screen.width - 2 * sideMargin);
  if (available < 58 || width < 100) return undefined;
  const height = Math.min(highest, available);
  const mostLeft = screen.width - width - sideMargin;
  return {
    left: Math.min(mostLeft, Math.max(sideMargin, finger.x - width / 2)),
    top: isAbove ? finger.y - height - fingerGap : finger.y + fingerGap,
    width,
    height,
    isAbove,
  };
}
