const markWidth = 636;
const markHeight = 146;
const tilePixels = 480;
/** 29 degrees against the clock. */
const turn = -0.5061454830783556;
const visibility = 28 / 255;

/**
 * The pattern of the shop's mark: one square tile, 0.3 of a photo wide, which joins with its neighbours to
 * rows 0.15 of the photo's width apart, every other one moved by half a step. Nothing for any other picture
 * than the shop's mark.
 */
export async function diagonalMarkTile(markUrl: string): Promise<Blob | undefined> {
  const mark = new Image();
  mark.src = markUrl;
  await mark.decode();
  if (mark.naturalWidth !== markWidth || mark.naturalHeight !== markHeight) return undefined;
  const tile = new OffscreenCanvas(tilePixels, tilePixels);
  const context = tile.getContext('2d');
  if (!context) return undefined;
  const width = (0.225 / 0.3) * tilePixels;
  const height = (width * markHeight) / markWidth;
  context.globalAlpha = visibility;
  context.imageSmoothingQuality = 'medium';
  // Two marks, each drawn on both edges that it crosses.
  for (const [x, y] of [
    [0.5, 0],
    [0.5, 1],
    [0, 0.5],
    [1, 0.5],
  ] as const) {
    context.resetTransform();
    context.translate(x * tilePixels, y * tilePixels);
    context.rotate(turn);
    context.drawImage(mark, -width / 2, -height / 2, width, height);
  }
  return tile.convertToBlob();
}
