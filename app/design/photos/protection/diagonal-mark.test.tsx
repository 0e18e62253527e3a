/*
 * Paints the pattern mark by mark, lays the tile of diagonalMarkTile over a second canvas, and
 * compares the two by their alpha. A second test gives it a picture of the wrong size.
 */
import { expect, test } from 'vitest';
import markUrl from '../../branding/zelvora-watermark.png';
import { diagonalMarkTile } from './diagonal-mark.ts';

/** The whole pattern as it is meant: five marks a row, rows 0.15 of the photo's width apart. */
function paintMarks(
  context: OffscreenCanvasRenderingContext2D,
  mark: HTMLImageElement,
  w: number,
  h: number,
) {
  context.globalAlpha = 28 / 255;
  context.imageSmoothingQuality = 'medium';
  const width = 0.225 * w;
  const height = (width * mark.naturalHeight) / mark.naturalWidth;
  for (let row = 0; row <= Math.ceil(h / (0.15 * w)); row++) {
    for (let column = 0; column < 5; column++) {
      // Translation and rotation add up, so each mark starts from a clean transform.
      context.resetTransform();
      // Even rows have centres at 0.15 to 1.35 of the width, odd ones at 0 to 1.2, so the fifth
      // mark already lies past the right edge.
      context.translate((column + (row % 2 === 0 ? 0.5 : 0)) * 0.3 * w, row * 0.15 * w);
      context.rotate((-29 * Math.PI) / 180);
      context.drawImage(mark, -width / 2, -height / 2, width, height);
    }
  }
}

test('one tile, laid side by side, gives the pattern of the marks over the whole photo', async () => {
  const [w, h] = [1600, 1200]; // the tile is drawn at this size
  const mark = new Image();
  mark.src = markUrl;
  await mark.decode();
  const canvas = () => new OffscreenCanvas(w, h).getContext('2d') as OffscreenCanvasRenderingContext2D;
  const [meant, tiled] = [canvas(), canvas()];
  paintMarks(meant, mark, w, h);
  const tile = await createImageBitmap((await diagonalMarkTile(markUrl)) ?? new Blob());
  tiled.fillStyle = tiled.createPattern(tile, 'repeat') as CanvasPattern;
  tiled.fillRect(0, 0, w, h);

  const pixels = [meant, tiled].map((context) => context.getImageData(0, 0, w, h).data);
  let marked = 0;
  let different = 0;
  // Starts at the fourth byte of RGBA, the alpha.
  for (let at = 3; at < w * h * 4; at += 4) {
    const [a = 0, b = 0] = pixels.map((data) => data[at]);
    if (a > 0) marked++;
    if (Math.abs(a - b) > 8) different++;
  }
  // At least 96,000 of the 1,920,000 pixels must be marked, so two empty canvases cannot pass.
  expect(marked).toBeGreaterThan(w * h * 0.05);
  expect(different / marked).toBeLessThan(0.01);
});

test('a picture that is not the mark gives no pattern', async () => {
  // One pixel higher than the mark; the width agrees.
  const other = await new OffscreenCanvas(636, 147).getContext('2d')?.canvas.convertToBlob();
  expect(await diagonalMarkTile(URL.createObjectURL(other ?? new Blob()))).toBeUndefined();
});
