/*
 * Builds an image source whose server answers from a script, so photo states can be shown without
 * a network. It paints a board in two sizes, registers one answer per name, and hands the server's
 * platform to `PublicImages` together with the clock that the server uses too.
 */
import { FakeClock } from '../base/fake-clock.testing.ts';
import { WorkerPictureDecoder } from '../data/images/picture-decoder.ts';
import { PublicImages } from '../data/images/public-images.ts';
import type { ScriptedAnswer } from '../data/images/scripted-http.testing.ts';
import { ScriptedPhotoServer } from '../design/photos/scripted-photo-server.testing.ts';

/** A small board on white, as a shop would photograph it. */
async function paint(width: number, height: number): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (!context) return new Uint8Array();
  // The drawing is laid out 300 units wide, so both sizes show the same picture; at 1200 pixels
  // each unit covers 4.
  context.scale(width / 300, width / 300);
  // Half the height in drawing units: 225 / 300 * 150 = 112.5. `box` measures `y` from here, so
  // negative values lie above the centre.
  const middle = (height / width) * 150;
  const box = (color: string, x: number, y: number, w: number, h: number) => {
    context.fillStyle = color;
    context.fillRect(x, middle + y, w, h);
  };
  box('#fff', 0, -middle, 300, 2 * middle);
  box('#1c6fb8', 40, -60, 220, 120);
  box('#d5dbe1', 30, -44, 42, 34);
  box('#20262c', 120, -18, 110, 30);
  // Two rows of 14 pads. The last starts at 92 + 13 * 11 = 235 and ends at 241, inside the board's
  // right edge at 260.
  for (let pin = 0; pin < 14; pin++) {
    box('#e7c65b', 92 + pin * 11, -54, 6, 6);
    box('#e7c65b', 92 + pin * 11, 48, 6, 6);
  }
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

/** Photos in every state that a shopper can meet, each of which lasts: their time stands still. */
export async function paintedPhotos(): Promise<PublicImages> {
  const clock = new FakeClock();
  const server = new ScriptedPhotoServer(clock);
  const [small, large] = await Promise.all([paint(300, 225), paint(1200, 900)]);
  // A view on the first half of the bytes, not a copy. An odd length is rounded down, so 1001
  // bytes give 500.
  const half = large.subarray(0, large.length / 2);
  // 'halfway' announces the full length but sends half the bytes and then hangs, so its progress
  // can be known and stays near 50%.
  const lengthOf = (photo: Uint8Array) => ({ 'content-length': String(photo.length) });
  const answers: Readonly<Record<string, ScriptedAnswer>> = {
    small: { chunks: [small] },
    large: { chunks: [large] },
    waiting: { headAfter: 1 },
    preparing: {
      status: 202,
      headers: {
        'retry-after': '10',
        'x-zelvora-media-state': 'generating',
        'x-zelvora-media-event': 'preview.generating',
      },
    },
    halfway: { headers: lengthOf(large), chunks: [half], hangs: true },
    'refused-404': { status: 404 },
    'refused-503': { status: 503, reason: 'Picture store is being repaired', headers: { server: 'nginx' } },
  };
  for (const [name, answer] of Object.entries(answers)) server.answer(`https://photos/${name}`, answer);
  return new PublicImages(server.platform, new WorkerPictureDecoder(), clock);
}
