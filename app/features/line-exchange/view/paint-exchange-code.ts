import type { Bitmap2D } from 'lean-qr';

/** Modules that must stay empty around a code, on both sides together. */
const quietZones = 8;

/** Paints a code into a square of `side` points, each module on whole pixels: a blurred edge costs the camera time. */
export function paintExchangeCode(
  canvas: HTMLCanvasElement,
  symbol: Pick<Bitmap2D, 'size' | 'get'>,
  side: number,
  density: number,
): void {
  const pixels = Math.floor(side * density);
  canvas.width = pixels;
  canvas.height = pixels;
  canvas.style.inlineSize = `${pixels / density}px`;
  const brush = canvas.getContext('2d');
  if (!brush) return;
  brush.fillStyle = '#fff';
  brush.fillRect(0, 0, pixels, pixels);
  const { size } = symbol;
  const module = Math.floor(pixels / (size + quietZones));
  if (module === 0) return;
  const offset = Math.floor((pixels - size * module) / 2);
  brush.fillStyle = '#000';
  for (let row = 0; row < size; row++) {
    for (let column = 0; column < size; column++) {
      if (!symbol.get(column, row)) continue;
      brush.fillRect(offset + column * module, offset + row * module, module, module);
    }
  }
}
