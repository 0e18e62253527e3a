/*
 * Checks which addresses tell a width, which decoded picture stands in for another and when it is
 * released, and how the warm-up spaces its loads. The cache tests share `setUp`, whose pictures
 * log their closing, so that ownership is tested along with the lookup. The warm-up gets its
 * frames, loads and view from the test, which fires and ends them by hand.
 */
import { expect, test } from 'vitest';
import { DecodedPicture } from './decoded-picture.ts';
import { ImageWarmup } from './image-warmup.ts';
import { PublicImagePreviews } from './public-image-previews.ts';

const photo = `https://media.zelvora.example/zv-product-media/12/${'a'.repeat(64)}/1/`;

function setUp() {
  const previews = new PublicImagePreviews();
  const released: string[] = [];
  const remember = (url: string, width: number, height = 10) =>
    previews.remember(
      url,
      DecodedPicture.of({ width, height, close: () => void released.push(`${url.slice(-8)} ${width}`) }),
    );
  const nearest = (urls: string[], width: number) => {
    const picture = previews.nearest(urls, width);
    // `nearest` hands out a handle of its own; left open, it would keep the picture from closing
    // when the cache drops it.
    picture?.release();
    return picture?.width;
  };
  return { previews, released, remember, nearest };
}

test('only a picture of the shop’s own server tells its width by its name', () => {
  expect(PublicImagePreviews.managedWidth(`${photo}600.webp`)).toBe(600);
  expect(PublicImagePreviews.managedWidth(`${photo.replace('/zv', '/public-media/zv')}150.jpg`)).toBe(150);
  // Each address breaks one condition: a listed width, no query, https, a known host, no user, the
  // default port.
  for (const url of [
    `${photo}601.webp`,
    `${photo}600.webp?v=1`,
    `${photo.replace('https', 'http')}600.webp`,
    `${photo.replace('media.', 'elsewhere.')}600.webp`,
    `${photo.replace('//', '//me@')}600.webp`,
    `${photo.replace('example/', 'example:444/')}600.webp`,
  ]) {
    expect(PublicImagePreviews.managedWidth(url)).toBeUndefined();
  }
});

test('the nearest size of the same photo stands in, the wider of two equals', () => {
  const { remember, nearest } = setUp();
  remember(`${photo}300.webp`, 300);
  remember(`${photo}600.webp`, 500);
  remember('https://media/other.webp', 400);
  // The decoded width counts, not the 600 in the name: 300 and 500 are both 100 away, so the wider
  // wins. At 390 the distances are 90 and 110.
  expect(nearest([`${photo}1200.webp`], 400)).toBe(500);
  expect(nearest([`${photo}1200.webp`], 390)).toBe(300);
  expect(nearest(['https://media/other.webp'], 9)).toBe(400);
  expect(nearest(['https://media/unknown.webp'], 400)).toBeUndefined();
});

test('24 pictures and 16 MiB at most, every one released once', () => {
  const { remember, released, nearest } = setUp();
  remember('https://m/0', 5);
  remember('https://m/0', 5);
  expect(released).toHaveLength(1);
  for (let number = 1; number <= 24; number++) remember(`https://m/${number}`, 5);
  // The 25th entry pushes out the oldest.
  expect(released).toHaveLength(2);
  remember('https://m/huge', 2049, 2048);
  // Too big for the whole cache, so it is released at once and displaces nothing.
  expect(released).toHaveLength(3);
  remember('https://m/large', 2048, 2048);
  // This one fills the limit exactly, so all 24 others go: 3 + 24.
  expect(released).toHaveLength(27);
  expect(nearest(['https://m/large'], 1)).toBe(2048);
});

test('warms up 48 thumbnails, four at a time, after a frame and only while the view is there', async () => {
  const frames: (() => void)[] = [];
  const loads: { url: string; end: () => void }[] = [];
  let mounted = false;
  const warmup = new ImageWarmup(
    {
      publicImageProvider: (url) => ({
        url,
        available: () => undefined,
        evict: () => undefined,
        load: () => new Promise((_, reject) => loads.push({ url, end: () => reject(new Error('gone')) })),
      }),
    },
    () => mounted,
    (action) => frames.push(action),
  );
  const urls = Array.from({ length: 60 }, (_, number) => `https://m/${number}`);
  warmup.enqueue(['http://m/x', 'https://me@m/x', 'not an address', ...urls]);
  warmup.enqueue(urls);
  expect(frames).toHaveLength(1);
  frames.pop()?.();
  expect(loads).toHaveLength(0);
  mounted = true;
  warmup.enqueue([]);
  frames.pop()?.();
  expect(loads).toHaveLength(4);
  for (let ended = 0; ended < 48; ended++) {
    loads[ended]?.end();
    await new Promise((resolve) => setTimeout(resolve, 0));
    // Each end lets one more begin, so four stay under way until all 48 have begun.
    expect(loads).toHaveLength(Math.min(48, ended + 5));
  }
  warmup.dispose();
  warmup.enqueue(['https://m/late']);
  expect(frames).toHaveLength(0);
});
