/*
 * Checks the decoder with pictures drawn on canvases, so it needs a real browser. One test covers
 * sizes, pixels and refusals on the page and in the worker; the other tells cut-off files from
 * complete ones in three formats.
 */
import { expect, test } from 'vitest';
import { WorkerPictureDecoder } from './picture-decoder.ts';

async function png(width: number, height: number): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  context?.fillRect(0, 0, width, height);
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

test('decodes at the wanted width, never enlarges, and refuses what is no picture', async () => {
  const decoder = new WorkerPictureDecoder();
  const photo = await png(800, 600);
  const pictures = await Promise.all(
    [400, 800, 1200, undefined].map((width) => decoder.decode(photo, width)),
  );
  expect(pictures.map(({ width, height }) => [width, height])).toEqual([
    [400, 300],
    [800, 600],
    [800, 600],
    [800, 600],
  ]);
  expect(photo.length).toBeGreaterThan(0); // the caller keeps its bytes
  const canvas = document.createElement('canvas');
  canvas.getContext('2d')?.drawImage(pictures[0] as ImageBitmap, 0, 0);
  // Opaque black is the default fill; a canvas on which nothing was drawn would read 0, 0, 0, 0.
  expect(canvas.getContext('2d')?.getImageData(9, 9, 1, 1).data).toEqual(
    new Uint8ClampedArray([0, 0, 0, 255]),
  );
  // The first pictures are decoded elsewhere than the later ones.
  for (let picture = 0; picture < 20; picture++) {
    // Width 400 above used one of the 12 shrinks done on the page, so rounds 0 to 10 run there and
    // the last 9 in the worker; `<svg/>` fails on opening and uses none.
    const [small] = await Promise.all([
      decoder.decode(photo, 40),
      expect(decoder.decode(new TextEncoder().encode('<svg/>'), 9)).rejects.toThrow('Not a picture'),
    ]);
    expect(small.width).toBe(40);
  }
});

test.each(['image/png', 'image/webp', 'image/jpeg'])(
  'refuses a picture that was cut short, not one with something behind its end: %s',
  async (type) => {
    const canvas = new OffscreenCanvas(90, 60);
    canvas.getContext('2d')?.fillRect(0, 0, 40, 40);
    const whole = new Uint8Array(await (await canvas.convertToBlob({ type })).arrayBuffer());
    const decoder = new WorkerPictureDecoder();
    const withMore = new Uint8Array([...whole, 13, 10]);
    for (const file of [whole, withMore]) {
      expect(await decoder.decode(file)).toMatchObject({ width: 90, height: 60 });
    }
    // Losing 20 bytes costs a PNG its 12-byte IEND chunk and a JPEG its end mark, and leaves a
    // WebP shorter than its RIFF header says.
    await expect(decoder.decode(whole.slice(0, -20))).rejects.toThrow('The picture has no end');
  },
);
