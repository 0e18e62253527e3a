/*
 * Moves from one list of wanted pictures to the next and checks what stays asked for, with a
 * provider that records requests and counts open pictures.
 */
import { expect, test } from 'vitest';
import { DecodedPicture } from './decoded-picture.ts';
import { PicturesAhead } from './pictures-ahead.ts';
import type { ImageLoadOptions } from './public-images.ts';

test('asks for each picture once, lets go of it when it is there, and gives up what is no longer next', async () => {
  let alive = 0;
  const loads: { url: string; width: number | undefined; signal: AbortSignal | undefined }[] = [];
  const ahead = new PicturesAhead(
    {
      publicImageProvider: (url) => ({
        url,
        available: () => undefined,
        evict: () => undefined,
        load: async (width?: number, { signal }: ImageLoadOptions = {}) => {
          loads.push({ url, width, signal });
          if (url === 'broken') throw new Error('gone');
          alive++;
          return DecodedPicture.of({ width: 1, height: 1, close: () => void alive-- });
        },
      }),
    },
    480,
  );
  ahead.want(['a', 'broken']);
  ahead.want(['broken', 'c']);
  await new Promise((resolve) => setTimeout(resolve, 0));
  // `broken` stands in both lists yet is asked for once. The signals are read only now, so `a`
  // shows the abort by the second call.
  expect(loads.map(({ url, width, signal }) => [url, width, signal?.aborted])).toEqual([
    ['a', 480, true],
    ['broken', 480, false],
    ['c', 480, false],
  ]);
  // This provider ignores the signal, so the aborted `a` was opened too and must be released like
  // `c`.
  expect(alive).toBe(0);
});
