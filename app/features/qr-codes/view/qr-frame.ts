/*
 * Draws one moment of the frame around a code, from sizes, colours and a progress that the caller
 * supplies; nothing is kept between calls. Everything is clipped to a ring along the edge, so the
 * code inside stays uncovered: first a faint tint, then a thin line and the corner brackets, and
 * last the shine while the entrance runs.
 */
import type { PageLook } from '../../../design/theme/page-look.ts';

export interface QrFrame extends Pick<PageLook, 'brightness' | 'primary'> {
  readonly width: number;
  readonly height: number;
  /** How far the entrance has come, from 0 to 1. */
  readonly progress: number;
  readonly rightToLeft: boolean;
}

const storeBlue = 0xff1769e8;
const ring = 6;
const radius = 16;
const shine: readonly (readonly [at: number, opacity: number])[] = [
  [0, 0],
  [0.28, 0x52 / 255],
  [0.36, 0x0a / 255],
  [0.61, 0xef / 255],
  [1, 0],
];

/** Paints a tinted ring with brackets that grow into its corners, and a shine that passes over it once. */
export function paintQrFrame(canvas: CanvasRenderingContext2D, frame: QrFrame): void {
  const { width, height, progress } = frame;
  canvas.clearRect(0, 0, width, height);
  const side = Math.min(width, height);
  // The ring would leave no inside. The canvas is already cleared, so no older frame remains.
  if (side <= 2 * ring) return;
  canvas.save();
  clipToRing(canvas, width, height);
  const paint = tintOf(canvas, frame);
  canvas.fillStyle = paint;
  canvas.globalAlpha = 0x39 / 255;
  canvas.fillRect(0, 0, width, height);
  canvas.globalAlpha = 1;

  // Fast at first, then slowing: a progress of 0.2 gives about 0.86, and from 1 / 2.4, about 0.42,
  // the brackets are full grown.
  const growth = 1 - (1 - Math.min(1, 2.4 * progress)) ** 3;
  canvas.strokeStyle = paint;
  canvas.lineWidth = 1 + 1.4 * growth;
  canvas.beginPath();
  canvas.roundRect(3, 3, width - 6, height - 6, radius - 3);
  canvas.stroke();
  canvas.lineWidth = 4.5;
  canvas.lineCap = 'round';
  // For a side of 280 the arms grow from 16 to 44 units.
  const arm = radius + 0.1 * side * growth;
  for (const [x, towardsX] of [
    [0, 1],
    [width, -1],
  ] as const) {
    for (const [y, towardsY] of [
      [0, 1],
      [height, -1],
    ] as const) {
      // Measures inwards from whichever corner is being drawn, so one path serves all four.
      const at = (distance: number, depth: number) =>
        [x + distance * towardsX, y + depth * towardsY] as const;
      canvas.beginPath();
      canvas.moveTo(...at(3, arm));
      canvas.lineTo(...at(3, radius));
      canvas.arcTo(...at(3, 3), ...at(radius, 3), radius - 3);
      canvas.lineTo(...at(arm, 3));
      canvas.stroke();
    }
  }
  if (progress > 0 && progress < 1) paintShine(canvas, frame);
  canvas.restore();
}

function clipToRing(canvas: CanvasRenderingContext2D, width: number, height: number): void {
  // Under the even-odd rule the inner rectangle is cut out of the outer one, which leaves a band 6
  // units wide.
  canvas.beginPath();
  canvas.roundRect(0, 0, width, height, radius);
  canvas.rect(ring, ring, width - 2 * ring, height - 2 * ring);
  canvas.clip('evenodd');
}

function tintOf(
  canvas: CanvasRenderingContext2D,
  { width, height, brightness, primary }: QrFrame,
): CanvasGradient {
  // `primary` carries an alpha byte, so the store's blue matches only when it is opaque.
  const isStoreBlue = brightness === 'light' && primary === storeBlue;
  const tint = isStoreBlue
    ? canvas.createLinearGradient(0, 0, width, height)
    : canvas.createLinearGradient(width, 0, 0, height);
  tint.addColorStop(0, cssColor(isStoreBlue ? 0x0fa7eb : primary));
  tint.addColorStop(1, cssColor(isStoreBlue ? 0x1169d8 : mixed(primary, brightness === 'dark' ? 255 : 0)));
  return tint;
}

function paintShine(
  canvas: CanvasRenderingContext2D,
  { width, height, progress, rightToLeft }: QrFrame,
): void {
  const way = rightToLeft ? -1 : 1;
  // The centre runs from 0.45 widths before one edge to 0.45 beyond the other. `way` turns both
  // the path and the gradient around for right-to-left pages.
  const x = width / 2 + (progress - 0.5) * width * 1.9 * way;
  const y = height / 2;
  const across = 0.21 * width * way;
  const down = 0.075 * height;
  const light = canvas.createLinearGradient(x - across, y - down, x + across, y + down);
  for (const [at, opacity] of shine) light.addColorStop(at, `rgb(255 255 255 / ${opacity})`);
  canvas.fillStyle = light;
  canvas.fillRect(0, 0, width, height);
}

/** The colour, 23 parts in a hundred of it replaced by black (0) or white (255). */
function mixed(color: number, other: number): number {
  // A channel of 100 becomes 77 towards black and 136 towards white. The alpha byte is dropped.
  const part = (shift: number) => Math.round(((color >>> shift) & 255) * 0.77 + other * 0.23) << shift;
  return part(16) | part(8) | part(0);
}

function cssColor(color: number): string {
  // Without the padding 0x0fa7eb would lose its leading zero and give five digits.
  return `#${(color & 0xffffff).toString(16).padStart(6, '0')}`;
}
