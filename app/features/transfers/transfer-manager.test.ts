/*
 * Runs `TransferManager` against a local HTTP server and a temporary folder, with a `FakeClock`
 * for its time limits. Each test gets a fresh shop and folder, while `start` builds a new manager
 * on the same folder and so plays a restart of the application. Tests bend the shop's answers
 * through `cut` or `answer` and wait with `until` for a status or for a number of bytes on the
 * disk. Then they compare the requests in `asked`, the task's fields and the finished file.
 * Network and disk work in real time, so their results are polled for, not expected at once.
 */
import { createHash } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createTestPlatform, type TestPlatform } from '../../../host/test-platform.testing.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { HostError, type Platform } from '../../platform/platform.ts';
import type { DownloadTask } from './download-task.ts';
import { TransferManager } from './transfer-manager.ts';

const size = 300_000;
const address = 'https://zelvora.example/files/guide.pdf';

/** A shop with one file, of which the next answer may bring only a part before it falls silent or breaks. */
class FileShop {
  content = fill('a');
  /** How much of the next answer arrives. */
  cut: { after: number; by: 'silence' | 'break' | 'end' } | undefined;
  /**
   * Returning true means the hook has taken over the response, even if it sends nothing; false
   * leaves the request to the normal service. `asked` has noted the request in both cases.
   */
  answer: ((request: IncomingMessage, response: ServerResponse) => boolean) | undefined;
  readonly asked: { range: string | undefined; ifRange: string | undefined }[] = [];
  readonly server = createServer((request, response) => this._serve(request, response));

  get etag(): string {
    return `"${createHash('md5').update(this.content).digest('hex')}"`;
  }

  private _serve(request: IncomingMessage, response: ServerResponse): void {
    const { range, 'if-range': ifRange } = request.headers;
    this.asked.push({ range, ifRange: ifRange as string | undefined });
    if (this.answer?.(request, response)) return;
    // The range counts only when `If-Range` names the present version. Otherwise the whole file
    // comes with 200, which is how a client learns that its bytes are outdated.
    const isRange = range !== undefined && ifRange === this.etag;
    const start = isRange ? Number(/^bytes=([0-9]+)-$/.exec(range)?.[1]) : 0;
    const { cut } = this;
    // Used up by one answer, so that the next request gets everything it asks for.
    this.cut = undefined;
    // An `end` cut announces just what it sends: from 1,000 with 50,000 bytes the range is `bytes
    // 1000-50999/300000`. The other cuts announce everything up to the end of the file and send
    // less.
    const end = cut?.by === 'end' ? start + cut.after : size;
    const body = this.content.subarray(start, end);
    response.writeHead(isRange ? 206 : 200, {
      etag: this.etag,
      'content-type': 'application/pdf',
      'content-length': body.length,
      ...(isRange && { 'content-range': `bytes ${start}-${end - 1}/${size}` }),
    });
    if (!cut || cut.by === 'end') response.end(body);
    else
      response.write(body.subarray(0, cut.after), () => {
        // The short wait lets the bytes reach the client before the connection dies. After a
        // `silence` cut nothing follows, and the response stays open.
        if (cut.by === 'break') setTimeout(() => response.destroy(), 20);
      });
  }
}

function fill(letter: string): Buffer {
  // The pattern repeats every 23 bytes, which divides none of the offsets 1,000, 51,000 and
  // 100,000. A continuation written from the wrong beginning would therefore show in the
  // comparison.
  return Buffer.from(Array.from({ length: size }, (_, at) => letter.charCodeAt(0) + (at % 23)));
}

let shop: FileShop;
let folder: string;
let phone: TestPlatform;
let clock: FakeClock;
let transfers: TransferManager;

let leave: () => Promise<void> = async () => undefined;

/** The application starts, on what the last one has left. */
async function start(change: (platform: Platform) => Platform = (platform) => platform): Promise<void> {
  // The earlier platform is let go before a second one works in the same folder.
  await leave();
  const { port } = shop.server.address() as AddressInfo;
  phone = createTestPlatform({ folder, names: { 'zelvora.example': port, 'www.zelvora.example': port } });
  leave = phone.dispose;
  clock = new FakeClock();
  transfers = new TransferManager(change(phone.platform), clock);
  await transfers.initialize();
}

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'zelvora-'));
  shop = new FileShop();
  await new Promise<void>((ready) => shop.server.listen(0, '127.0.0.1', ready));
  await start();
});
afterEach(async () => {
  await leave();
  // Without this, `start` in the next `beforeEach` would dispose of the same platform again.
  leave = async () => undefined;
  // Silent answers are still open here, and `close` alone would leave their connections standing.
  shop.server.closeAllConnections();
  shop.server.close();
  rmSync(folder, { recursive: true });
});

/** Waits until a download has come to rest, or until so many of its bytes are on the disk. */
async function until(task: DownloadTask, goal: DownloadTask['status'] | number): Promise<void> {
  const partial = join(folder, 'support/downloads', task.id, 'download.part');
  // Before the first byte there may be no partial file; `undefined` then keeps the poll going
  // instead of throwing.
  const state = () =>
    typeof goal === 'string' ? task.status : statSync(partial, { throwIfNoEntry: false })?.size;
  await expect.poll(() => state()).toBe(goal);
  if (typeof goal === 'string') await transfers.pause(task.id); // until the list is stored
}

function stored(): Record<string, unknown>[] {
  return JSON.parse(readFileSync(join(folder, 'support/downloads/manifest.json'), 'utf8'));
}

/**
 * Looks the task up anew, because after `start` a task object from before belongs to the old
 * manager and no longer changes.
 */
const only = () => transfers.tasks[0] as DownloadTask;
const content = (task: DownloadTask) => readFileSync(task.localPath ?? '');

test('a file is brought home, kept over a restart and opened in another application', async () => {
  const task = await transfers.enqueue(' guide?.pdf', address);
  await until(task, 'completed');
  expect(task).toMatchObject({ filename: 'guide-.pdf', received: size, total: size, progress: 1 });
  expect(content(task).equals(shop.content)).toBe(true);
  await start();
  expect(only()).toMatchObject({ status: 'completed', received: size, mimeType: 'application/pdf' });
  expect(await transfers.open(only().id)).toBe(true);
  expect(phone.host.device.actions).toMatchObject([{ kind: 'open' }]);
  // Cancelling a completed download must change nothing.
  await transfers.cancel(only().id);
  expect(only().status).toBe('completed');
  // The file vanishes without the manager's knowledge. `open` then says false, and the next start
  // turns the entry into a paused one with nothing received.
  rmSync(only().localPath ?? '');
  expect(await transfers.open(only().id)).toBe(false);
  await start();
  expect(only()).toMatchObject({ status: 'paused', received: 0 });
});

test('a broken connection costs only what had not arrived', async () => {
  shop.cut = { after: 100_000, by: 'break' };
  const task = await transfers.enqueue('a.pdf', address);
  await until(task, 'failed');
  expect(task).toMatchObject({
    error: 'دریافت فایل ناتمام ماند. برای ادامه دوباره تلاش کنید.',
    received: 100_000,
    restartRequired: false,
  });
  // The promise lasts until the attempt is over, so the outcome can be read without polling.
  await transfers.resume(task.id);
  expect(task).toMatchObject({ status: 'completed', error: undefined });
  expect(shop.asked[1]).toEqual({ range: 'bytes=100000-', ifRange: shop.etag });
  expect(content(task).equals(shop.content)).toBe(true);
});

test('a paused download goes on after a restart of the application', async () => {
  shop.cut = { after: 100_000, by: 'silence' };
  const task = await transfers.enqueue('a.pdf', address);
  await until(task, 100_000);
  await transfers.pause(task.id);
  expect(task).toMatchObject({ status: 'paused', received: 100_000, error: undefined });
  expect(stored()).toMatchObject([{ status: 'paused', received: 100_000, etag: shop.etag, total: size }]);
  await start();
  expect(only()).toMatchObject({ status: 'paused', received: 100_000 });
  await transfers.resume(task.id);
  expect(only().status).toBe('completed');
  // One request before the pause and one for the rest: the restart itself asks for nothing.
  expect(shop.asked).toHaveLength(2);
  expect(content(only()).equals(shop.content)).toBe(true);
});

test('speed and remaining time are told while a file is on its way', async () => {
  const { promise: answered, resolve } = Promise.withResolvers<ServerResponse>();
  shop.answer = (_, response) => {
    response.writeHead(200, { 'content-length': size }).write(shop.content.subarray(0, 50_000));
    resolve(response);
    return true;
  };
  const task = await transfers.enqueue('a.pdf', address);
  await until(task, 50_000);
  // The clock hasn't moved since the answer began, so the 400 ms for a first speed haven't passed,
  // however many bytes came.
  expect(task).toMatchObject({ bytesPerSecond: 0, eta: undefined });
  await clock.advance(2000);
  const response = await answered;
  // Speed is worked out only when bytes arrive, so more are written until one of the writes has
  // been noticed.
  await vi.waitFor(
    () => {
      response.write(shop.content.subarray(0, 1000));
      expect(task.bytesPerSecond).toBeGreaterThan(0);
    },
    { interval: 20, timeout: 30_000 },
  );
  // Two seconds passed on the clock since the answer began. With 51,000 bytes received that makes
  // 25,500 per second, and the remaining 249,000 take 9.8 seconds, rounded up to 10.
  expect(task.bytesPerSecond).toBe(task.received / 2);
  expect(task.eta).toBe(Math.ceil((size - task.received) / task.bytesPerSecond));
  await transfers.pause(task.id);
  expect(task).toMatchObject({ bytesPerSecond: 0, eta: undefined });
});

test('two versions of a file never mix, not even when the application ends between them', async () => {
  shop.cut = { after: 100_000, by: 'silence' };
  await until(await transfers.enqueue('a.pdf', address), 100_000);
  const noted = Promise.withResolvers<void>();
  await start((platform) => {
    const write = async (path: string, bytes: Uint8Array) => {
      await platform.files.write(path, bytes);
      // Compares with the shop's version at this moment. Once the content has changed, writes pass
      // until the new tag is in the list; that write never returns, as if the application had
      // ended right there.
      if (stored()[0]?.etag !== shop.etag) return;
      noted.resolve();
      await new Promise(() => undefined); // nothing happens after the new version's tag has been written down
    };
    // Only `write` is replaced; the other file methods are still found through the prototype.
    return { ...platform, files: Object.create(platform.files, { write: { value: write } }) };
  });
  shop.content = fill('b');
  // Not awaited, since the blocked write keeps this attempt from ever finishing.
  void transfers.resume(only().id);
  await noted.promise;
  await start();
  await transfers.resume(only().id);
  expect(only().status).toBe('completed');
  // Had the 100,000 old bytes stayed under the new tag, the last resume would have asked for the
  // rest with a matching `If-Range` and joined both versions.
  expect(content(only()).equals(shop.content)).toBe(true);
});

test('bytes without a reliable version are thrown away before the next attempt', async () => {
  shop.answer = (_, response) => {
    // `strongTag` refuses a weak tag, so the task has no `etag` for these 9 bytes and the next
    // attempt asks without a range.
    response.writeHead(200, { etag: 'W/"a"', 'content-length': size }).write(shop.content.subarray(0, 9));
    return true;
  };
  const task = await transfers.enqueue('a.pdf', address);
  await until(task, 9);
  await transfers.pause(task.id);
  shop.answer = undefined;
  await transfers.resume(task.id);
  expect(shop.asked[1]).toEqual({ range: undefined, ifRange: undefined });
  expect(content(task).equals(shop.content)).toBe(true);
});

test('a shop that gives a file in portions is asked for the next one at once', async () => {
  // The first answer has to break, not end: a 200 that announces only a portion would pass for the
  // whole file. After the break there is a tag and an offset to ask for a range with.
  shop.cut = { after: 1000, by: 'break' };
  const task = await transfers.enqueue('a.pdf', address);
  await until(task, 'failed');
  shop.cut = { after: 50_000, by: 'end' };
  await transfers.resume(task.id);
  // The third request comes from the loop in `run`, without another resume: 1,000 + 50,000 =
  // 51,000 is still below the total of 300,000.
  expect(shop.asked.map(({ range }) => range)).toEqual([undefined, 'bytes=1000-', 'bytes=51000-']);
  expect(content(task).equals(shop.content)).toBe(true);
});

test('a file that was whole when the application ended only gets its name', async () => {
  const left = { id: 'whole', url: address, filename: 'a.pdf', status: 'downloading', total: size };
  const root = join(folder, 'support/downloads');
  const { files } = phone.platform;
  await files.write(`${root}/whole/download.part`, shop.content);
  await files.write(`${root}/manifest.json`, Buffer.from(JSON.stringify([{ ...left, etag: shop.etag }])));
  await start();
  shop.answer = (_, response) => {
    // Size, offset and tag agree, so the 416 counts as an answer of length 0 and the file is
    // committed. The body must not get into the file, as a single byte more would fail the
    // download.
    response.writeHead(416, { etag: shop.etag, 'content-range': `bytes */${size}` }).end('<html>');
    return true;
  };
  await transfers.resume('whole');
  expect(only()).toMatchObject({ status: 'completed', received: size });
  expect(content(only()).equals(shop.content)).toBe(true);
});

/** A phone on which nothing more can be stored once `full` is set. */
function crowded(platform: Platform, disk: { full: boolean }): Platform {
  const refuse = () => Promise.reject(new HostError('no_space'));
  const files: Platform['files'] = Object.create(platform.files, {
    write: {
      value: (path: string, bytes: Uint8Array) => (disk.full ? refuse() : platform.files.write(path, bytes)),
    },
  });
  const http: Platform['http'] = Object.create(platform.http, {
    download: {
      value: async (...[request, path, options]: Parameters<Platform['http']['download']>) => {
        // The limit stands in for the room on the disk: the real download breaks off with
        // `too_long` when the file goes beyond it.
        const whole = platform.http.download(request, path, { ...options, limit: 200_000 });
        return whole.catch((error) => {
          // From then on the disk stays full for `write` too, until the test makes room again.
          disk.full ||= error.code === 'too_long';
          throw disk.full ? new HostError('no_space') : error;
        });
      },
    },
  });
  return { ...platform, files, http };
}

test('a full disk is told, and the download goes on once there is room', async () => {
  const disk = { full: false };
  await start((platform) => crowded(platform, disk));
  const task = await transfers.enqueue('a.pdf', address);
  await until(task, 'failed');
  expect(task.error).toBe('ثبت وضعیت فایل روی دستگاه انجام نشد. فضای خالی را بررسی کنید.');
  // Copied now, because the resume changes the task. How much arrives before the limit strikes
  // isn't fixed, so the expected range is built from this number.
  const { received } = task;
  expect(received).toBeGreaterThan(0);
  disk.full = false;
  await transfers.resume(task.id);
  expect(task).toMatchObject({ status: 'completed', error: undefined });
  expect(shop.asked[1]?.range).toBe(`bytes=${received}-`);
  expect(content(task).equals(shop.content)).toBe(true);
});

test('a download that begins on a full disk is in the list and says why it can not go on', async () => {
  await start((platform) => crowded(platform, { full: true }));
  const task = await transfers.enqueue('a.pdf', address);
  await until(task, 'failed');
  expect(transfers.tasks).toEqual([task]);
  expect(task.error).toBe('ثبت وضعیت فایل روی دستگاه انجام نشد. فضای خالی را بررسی کنید.');
});

test('a cancelled download leaves nothing behind and can be had again', async () => {
  shop.cut = { after: 100_000, by: 'silence' };
  const task = await transfers.enqueue('a.pdf', address);
  await until(task, 100_000);
  const cancelled = transfers.cancel(task.id);
  // Must have no effect: the task is still cancelled with nothing received once the removal is
  // through.
  await transfers.resume(task.id); // too early: the old bytes are still being removed
  await cancelled;
  expect(task).toMatchObject({ status: 'cancelled', received: 0, total: undefined });
  expect(await phone.platform.files.list(`${folder}/support/downloads/${task.id}`)).toEqual([]);
  await start();
  expect(only().status).toBe('cancelled');
  await transfers.resume(task.id);
  expect(only().status).toBe('completed');
});

test('only the shop is asked for files, wherever its redirects lead', async () => {
  // Each address differs from a permitted one in a single part: scheme, port, user name or host.
  for (const elsewhere of [
    'http://zelvora.example/a',
    'https://zelvora.example:8443/a',
    'https://me@zelvora.example/a',
    'https://elsewhere.example/a',
  ]) {
    await expect(transfers.enqueue('a', elsewhere)).rejects.toThrow('outside the trusted download hosts');
  }
  await expect(transfers.enqueue('a.apk', address)).rejects.toThrow('verified update flow');
  expect(transfers.tasks).toEqual([]);

  // Redirects the first `hops` requests and then lets the shop serve the file. The default target
  // names no scheme, so it takes over `https` from the address before it.
  const redirected = async (hops: number, target = '//www.zelvora.example/') => {
    let left = hops;
    shop.answer = (_, response) => {
      if (left-- <= 0) return false;
      response.writeHead(302, { location: target }).end();
      return true;
    };
    const task = await transfers.enqueue('a.pdf', address);
    await expect.poll(() => task.status).toMatch(/completed|failed/);
    return task.error;
  };
  // Five redirects are just allowed and the sixth request brings the file. With six, the attempt
  // ends before a seventh request.
  expect(await redirected(5)).toBeUndefined();
  expect(await redirected(6)).toBe('تعداد تغییر مسیرهای فایل بیش از حد است.');
  expect(await redirected(1, 'https://elsewhere.example/')).toBe(
    'دریافت فایل قطع شد. می‌توانید دوباره ادامه دهید.',
  );
});

test('a silent shop is not waited for without end', async () => {
  shop.answer = () => true;
  const mute = await transfers.enqueue('a.pdf', address);
  // The clock may only move once the request is out; otherwise the time would pass before the
  // limit has begun to run.
  await expect.poll(() => shop.asked).toHaveLength(1);
  await clock.advance(30_000);
  await until(mute, 'failed');
  expect(mute.error).toBe('پاسخ سرور طول کشید. دوباره تلاش کنید.');
  shop.answer = undefined;
  shop.cut = { after: 100_000, by: 'silence' };
  void transfers.resume(mute.id);
  await until(mute, 100_000);
  // After the head the limit is 45 seconds since the last sign of life, no longer 30 for the head.
  // What came before the silence stays usable.
  await clock.advance(45_000);
  await until(mute, 'failed');
  expect(mute).toMatchObject({ received: 100_000, restartRequired: false });
});

test('a broken list costs only its broken entries', async () => {
  const good = { id: 'good', url: address, filename: 'a.pdf', status: 'downloading', total: 9 };
  // Every entry but the last has one flaw: an id of 81 characters where 80 are allowed, an
  // application package, a foreign host, and no object at all.
  const list = [
    { ...good, id: 'x'.repeat(81) },
    { ...good, id: 'package', filename: 'a.apk' },
    { ...good, id: 'elsewhere', url: 'https://elsewhere.example/a' },
    'nothing',
    good,
  ];
  const path = join(folder, 'support/downloads/manifest.json');
  const write = (text: string) => phone.platform.files.write(path, Buffer.from(text));
  await write(JSON.stringify(list));
  await start();
  expect(transfers.tasks).toMatchObject([{ id: 'good', status: 'paused', total: 9 }]);
  // Text that isn't JSON gives an empty list, and the application still starts.
  await write('[{');
  await start();
  expect(transfers.tasks).toEqual([]);
});
