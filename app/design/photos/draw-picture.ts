import type { DecodedPicture } from '../../data/images/decoded-picture.ts';
import { OpenedPicture } from '../../data/images/open-picture.ts';

/** How a photo fills its box: whole, or to its edges. */
export type PhotoFit = 'contain' | 'cover';

interface Size {
  readonly width: number;
  readonly height: number;
}

/** The pixels that a box of this size (in points) can show of a picture; never more than it has. */
export function pixelsInBox(picture: Size, box: Size, fit: PhotoFit, pixelRatio: number): Size {
  const scales = [box.width / picture.width, box.height / picture.height];
  const scale = (fit === 'cover' ? Math.max(...scales) : Math.min(...scales)) * pixelRatio;
  if (!(scale > 0 && scale < 1)) return picture;
  return { width: Math.ceil(picture.width * scale), height: Math.ceil(picture.height * scale) };
}

/** Puts a picture on a canvas that fills its box; on white, as the shop photographs, unless it is a drawing. */
export function drawPicture(
  canvas: HTMLCanvasElement,
  picture: DecodedPicture,
  size: Size,
  isTransparent: boolean,
): void {
  // A picture that was let go meanwhile is followed by another drawing.
  if (picture.released) return;
  canvas.width = size.width;
  canvas.height = size.height;
  // Kept in ordinary memory: drawn once, it costs no layer of its own and outlives a lost graphics context.
  const context = canvas.getContext('2d', { alpha: isTransparent, willReadFrequently: true });
  if (!context) return;
  if (!isTransparent) {
    context.fillStyle = '#fff';
    context.fillRect(0, 0, size.width, size.height);
  }
  context.imageSmoothingQuality = 'medium';
  const { source } = picture;
  const pixels = source instanceof OpenedPicture ? source.image : (source as ImageBitmap);
  context.drawImage(pixels, 0, 0, size.width, size.height);
}
