/*
 * Checks PublicImages from address to pixels, against a local HTTP server that the test platform
 * reaches as the host "media". setUp builds server, platform and clock for a test and notes each
 * request that arrives. Requests take real time, so the tests poll for their effects, while the
 * age of a picture and the wait before asking again follow the fake clock. A call of restart gives
 * an instance with the same disk but nothing decoded in memory.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, expect, test, vi } from 'vitest';
import { createTestPlatform } from '../../../host/test-platform.testing.ts';
import { FormatError } from '../../base/errors.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { PictureDecoder } from './picture-decoder.ts';
import { PublicImages } from './public-images.ts';

const ends: (() => unknown)[] = [];
afterEach(async () => {
  // Last begun, first ended: the platform is disposed of before its server closes. Emptying the
  // list leaves nothing for the next test to end twice.
  for (const end of ends.splice(0).reverse()) await end();
});

/** A picture is a text such as "600x450". Counts the pictures that are still in memory. */
class TextDecoderOfPictures implements PictureDecoder {
  alive = 0;
  decoded = 0;

  async decode(bytes: Uint8Array, limit = Number.POSITIVE_INFINITY) {
    const [width = 0, height = 0] = new TextDecoder().decode(bytes).split('x').map(Number);
    // For "<html>" the width is NaN and the height the default 0. NaN fails each comparison, so
    // the negated test catches it too.
    if (!(width > 0 && height > 0)) throw new FormatError('Not a picture');
    this.alive++;
    this.decoded++;
    // For "600x450" a limit of 300 gives 300 / 600 = 0.5, so 300x225. A limit of 900 gives 1.5,
    // which is cut to 1: never enlarged.
    const scale = Math.min(1, limit / width);
    return { width: width * scale, height: height * scale, close: () => void this.alive-- };
  }
}

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

async function setUp(answer: Answer = (_, response) => response.end('600x450')) {
  const asked: IncomingMessage[] = [];
  const server = createServer((request, response) => {
    // Noted before the answer is made, so asked.length inside an answer counts the current request
    // too.
    asked.push(request);
    answer(request, response);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  const { platform, host, dispose } = createTestPlatform({ names: { media: port } });
  ends.push(() => server.close(), dispose);
  const clock = new FakeClock(Date.now());
  const decoder = new TextDecoderOfPictures();
  /** Begins anew on the same disk, as the next start of the application does. */
  const restart = () => new PublicImages(platform, decoder, clock);
  const stored = async () => {
    const entries = await platform.files.list(`${platform.files.directories.cache}/images`);
    return entries.filter((entry) => entry.name !== 'usage.json').length;
  };
  return { images: restart(), restart, stored, asked, clock, decoder, host, platform };
}

const url = 'https://media/a.webp';

async function show(images: PublicImages, address = url, width?: number) {
  const picture = await images.publicImageProvider(address).load(width);
  const size = `${picture.width}x${picture.height}`;
  // The handle goes back at once, so afterwards only the instance's own store keeps the pixels.
  picture.release();
  return size;
}

test('a picture comes from the network once, then from the disk, with the network off too', async () => {
  const { images, restart, stored, asked, host } = await setUp();
  // Three widths are three decodings with keys of their own, yet they must share one download.
  expect(await Promise.all([show(images), show(images, url, 300), show(images, url, 900)])).toEqual([
    '600x450',
    '300x225',
    '600x450',
  ]);
  expect(asked).toHaveLength(1);
  // The copy may reach the disk after the picture is shown. Without this wait the restarted
  // instance could find neither file nor network.
  await expect.poll(() => stored()).toBe(1);
  host.network.online = false;
  expect(await show(restart())).toBe('600x450');
  await expect(show(restart(), 'https://media/b.webp')).rejects.toThrow();
});

test('a picture past its time is shown at once and renewed behind it', async () => {
  let size = '600x450';
  const { images, restart, stored, asked, clock } = await setUp((request, response) => {
    const etag = `"${size}"`;
    const unchanged = request.headers['if-none-match'] === etag;
    response.writeHead(unchanged ? 304 : 200, { etag, 'cache-control': 'max-age=60' });
    response.end(unchanged ? undefined : size);
  });
  await show(images);
  await expect.poll(() => stored()).toBe(1);
  // One second past the max-age of 60. The etag still matches, so the renewal is answered with
  // 304.
  clock.setWallClock(clock.now() + 61_000);
  const before = images.transfers.state(url);
  expect(await show(restart())).toBe('600x450');
  await expect.poll(() => asked).toHaveLength(2);
  expect(images.transfers.state(url)).toBe(before);

  size = '80x60';
  clock.setWallClock(clock.now() + 122_000);
  expect(await show(restart())).toBe('600x450');
  // Each look needs a restart: an instance that has decoded 600x450 would go on giving it from
  // memory.
  await expect.poll(() => show(restart())).toBe('80x60');
});

test('after a week away, a new picture does not wait for the renewal of the old ones', async () => {
  let silent = false;
  const { images, restart, stored, clock } = await setUp((request, response) => {
    if (!silent || request.url === '/new') response.end('600x450');
  });
  // Twelve are more than the ten downloads that run at once, so renewals that never end could take
  // up every place and keep the new picture out.
  const old = Array.from({ length: 12 }, (_, number) => `https://media/${number}`);
  await Promise.all(old.map((address) => show(images, address)));
  await expect.poll(() => stored()).toBe(12);
  silent = true;
  clock.setWallClock(clock.now() + 8 * 24 * 3_600_000);
  const later = restart();
  await Promise.all(old.map((address) => show(later, address)));
  expect(await show(later, 'https://media/new')).toBe('600x450');
});

test('bytes that are no picture are not kept', async () => {
  const bodies = ['<html>', '600x450'];
  const { images, asked } = await setUp((_, response) => response.end(bodies.shift()));
  // A failed decoding removes the bytes from the cache before the caller hears of it. Were they
  // kept, the second load would read "<html>" again instead of asking.
  await expect(show(images)).rejects.toThrow(FormatError);
  expect(await show(images)).toBe('600x450');
  expect(asked).toHaveLength(2);
});

test('a full disk costs nothing but the copy', async () => {
  const { platform, decoder, clock } = await setUp();
  const files = Object.assign(Object.create(platform.files), {
    write: () => Promise.reject(new Error('no space')),
  });
  const images = new PublicImages({ http: platform.http, files }, decoder, clock);
  expect(await show(images)).toBe('600x450');
});

test('ten downloads run at once; one that nobody wants any more is never begun', async () => {
  const open: ServerResponse[] = [];
  const { images, asked } = await setUp((_, response) => void open.push(response));
  const shown = Array.from({ length: 10 }, (_, number) => show(images, `https://media/${number}`));
  await expect.poll(() => open).toHaveLength(10);
  const leave = new AbortController();
  // All ten places are taken, so this load has to wait. Its only caller leaves before a place is
  // free, and the rejection comes from the abort itself, not from a download.
  const left = images.publicImageProvider('https://media/left').load(300, { signal: leave.signal });
  const next = show(images, 'https://media/next');
  leave.abort();
  await expect(left).rejects.toMatchObject({ aborted: true });
  // Taking the responses out of the list makes the length of 1 below mean the request for /next
  // alone.
  for (const response of open.splice(0)) response.end('6x4');
  await Promise.all(shown);
  await expect.poll(() => open).toHaveLength(1);
  open[0]?.end('8x6');
  expect(await next).toBe('8x6');
  expect(asked.map((request) => request.url)).not.toContain('/left');
});

test('pictures that the shop still prepares keep no others waiting', async () => {
  const { images, asked, clock } = await setUp((request, response) => {
    // Requests 1 to 11 are the ten pictures and /ready. From the 12th on the answer is 200, so
    // each of the ten asks just once more: 10 + 1 + 10 = 21.
    const isReady = request.url === '/ready' || asked.length > 11;
    response.writeHead(isReady ? 200 : 202).end('600x450');
  });
  const prepared = Array.from({ length: 10 }, (_, number) => show(images, `https://media/${number}`));
  await expect.poll(() => asked).toHaveLength(10);
  expect(await show(images, 'https://media/ready')).toBe('600x450');
  // The requests are real, but the wait between them is on the fake clock, so each attempt moves
  // it 3 seconds on.
  await vi.waitFor(async () => {
    await clock.advance(3_000);
    expect(asked).toHaveLength(21);
  }, 30_000);
  expect(await Promise.all(prepared)).toEqual(Array(10).fill('600x450'));
});

test('pictures in preparation that nobody wants any more are not asked for again', async () => {
  const { images, asked, clock } = await setUp((request, response) => {
    // The first 21 requests are one for each picture. The 22nd, again for /stays, still gets 202
    // and the 23rd gets 200.
    const isReady = request.url === '/stays' && asked.length > 22;
    response.writeHead(isReady ? 200 : 202).end('600x450');
  });
  const leave = new AbortController();
  const left = Array.from({ length: 20 }, (_, number) =>
    images.publicImageProvider(`https://media/${number}`).load(300, { signal: leave.signal }),
  );
  const stays = show(images, 'https://media/stays');
  await expect.poll(() => asked).toHaveLength(21);
  leave.abort();
  await Promise.allSettled(left);
  await vi.waitFor(async () => {
    await clock.advance(3_000);
    expect(asked.filter((request) => request.url === '/stays')).toHaveLength(3);
  }, 30_000);
  expect(await stays).toBe('600x450');
  expect(asked).toHaveLength(23);
});

test('decoded pictures are shared, there at once, and gone when evicted', async () => {
  const { images, decoder } = await setUp();
  const provider = images.publicImageProvider(url);
  expect(provider.available(300)).toBeUndefined();
  // The second load joins the decoding under way, and each caller gets a handle of its own.
  const [first, second] = await Promise.all([provider.load(300), provider.load(300)]);
  const third = provider.available(300);
  expect(first.sharesWith(second) && first.sharesWith(third)).toBe(true);
  expect(decoder).toMatchObject({ decoded: 1, alive: 1 });
  for (const picture of [first, second, third]) picture?.release();
  first.release(); // a second release of one handle takes nothing from the others
  expect(decoder.alive).toBe(1);
  // Another width is another decoded picture, so two are alive until the one of 300 is evicted.
  await show(images, url, 400);
  provider.evict(300);
  expect(decoder.alive).toBe(1);
  expect(provider.available(300)).toBeUndefined();
  provider.evict();
  expect(decoder.alive).toBe(0);
});
