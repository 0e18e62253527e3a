/*
 * Checks which pictures `ImageFileStore` keeps on disk and which it drops: by number, size and
 * age, after damage or a failed write, and when a removal crosses a write. `setUp` gives each test
 * its own disk and a clock that is moved by hand. Each `start` opens a new store over that same
 * disk, so calling it again plays a restart of the app.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { Files } from '../../platform/platform.ts';
import { noteMovement } from '../../toolkit/spare-moment.ts';
import { ImageFileStore } from './image-file-store.ts';

// Runs after a failed test too, so faked timers cannot leak into the next one.
afterEach(() => void vi.useRealTimers());

const day = 24 * 3_600_000;

/** A disk in memory, so that hundreds of files cost nothing. */
function setUp() {
  const clock = new FakeClock();
  const disk = new Map<string, { bytes: Uint8Array; modifiedAt: number }>();
  const files = {
    directories: { cache: '/cache' },
    list: async () =>
      [...disk].map(([path, { modifiedAt }]) => ({
        name: path.split('/').at(-1),
        modifiedAt,
        kind: 'file',
        bytes: 1,
      })),
    read: async (path: string) => disk.get(path)?.bytes ?? Promise.reject(new Error('not_found')),
    write: async (path: string, bytes: Uint8Array) => {
      await Promise.resolve(); // a write takes longer than a deletion
      disk.set(path, { bytes, modifiedAt: clock.now() });
    },
    delete: async (path: string) => void disk.delete(path),
  };
  const start = (limits?: ConstructorParameters<typeof ImageFileStore>[2]) =>
    new ImageFileStore(files as unknown as Files, clock, limits);
  const write = async (store: ImageFileStore, number: number) => {
    store.write(`https://media/${number}`, { bytes: new Uint8Array([number]), validUntil: 1 });
    await clock.advance(0); // until it is on the disk
  };
  const has = async (store: ImageFileStore, number: number) => {
    const image = await store.read(`https://media/${number}`);
    // Each picture is one byte made from its number, modulo 256 as the array stores it. A missing
    // picture passes here, but one with the bytes of another fails.
    expect(image?.bytes[0] ?? number % 256).toBe(number % 256);
    return image !== undefined;
  };
  return { clock, disk, start, write, has };
}

test('the 200 pictures used last stay, over a restart too', async () => {
  const { clock, start, write, has } = setUp();
  const first = start();
  for (let number = 0; number < 200; number++) {
    // A second between writes gives the files different times, so it is clear which is the oldest.
    clock.setWallClock(clock.now() + 1000);
    await write(first, number);
  }
  // This use makes picture 1 the one unused for longest. Number 200 is the 201st picture, so 1 has
  // to go and 0 stays.
  expect(await has(first, 0)).toBe(true);
  await clock.advance(10_000); // the use is noted after a while
  const second = start();
  await write(second, 200);
  expect([await has(second, 0), await has(second, 1), await has(second, 2)]).toEqual([true, false, true]);
});

test('the pictures used last stay within the size that they may take', async () => {
  const { clock, disk, start, write, has } = setUp();
  await write(start(), 0);
  const [size = 0] = [...disk.values()].map(({ bytes }) => bytes.length);
  // Room for three files by size, while ten are allowed by number, so only the size can push
  // picture 1 out.
  const store = start({ folder: 'tiles', maxFiles: 10, maxBytes: 3 * size });
  for (let number = 1; number <= 4; number++) {
    clock.setWallClock(clock.now() + 1000);
    await write(store, number);
  }
  expect([await has(store, 1), await has(store, 2), await has(store, 4)]).toEqual([false, true, true]);
});

test('a picture that nobody used for 30 days goes', async () => {
  const { clock, disk, start, write, has } = setUp();
  await write(start(), 1);
  clock.setWallClock(clock.now() + 29 * day);
  expect(await has(start(), 1)).toBe(true);
  // Counted from the step before: the file is now 60 days old and its last use 31 days back.
  clock.setWallClock(clock.now() + 31 * day);
  expect(await has(start(), 1)).toBe(false);
  expect(disk.size).toBe(0);
});

test('a picture that turns out broken while it is being stored does not stay', async () => {
  const { disk, start, write, has } = setUp();
  const store = start();
  await has(store, 1);
  // The removal starts in the middle of the write, just before the file lands, so a deletion at
  // that moment finds nothing. The store has to delete again once the write is through.
  disk.set = (path, file) => {
    void store.remove('https://media/1');
    // `disk.set` is this function by now; calling it here would never end.
    return Map.prototype.set.call(disk, path, file);
  };
  await write(store, 1);
  expect(await has(store, 1)).toBe(false);
  expect(disk.size).toBe(0);
});

test('pictures that come while the shopper flings a list are there at once, and on the disk once it rests', async () => {
  // Only these two are faked, so the time since the movement can be stepped by hand.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout'] });
  const { disk, start, has } = setUp();
  const store = start();
  noteMovement();
  for (let number = 1; number <= 5; number++) {
    store.write(`https://media/${number}`, { bytes: new Uint8Array([number]), validUntil: 1 });
  }
  await vi.advanceTimersByTimeAsync(100);
  await store.remove('https://media/2');
  // Nothing is on the disk yet, so this picture comes from memory.
  expect(await has(store, 1)).toBe(true);
  expect(disk.size).toBe(0);
  await vi.advanceTimersByTimeAsync(300);
  vi.useRealTimers();
  // Five were written and one removed while it waited, which leaves four.
  await expect.poll(() => disk.size).toBe(4);
  // New stores hold nothing in memory, so these answers come from the disk.
  expect([await has(start(), 2), await has(start(), 5)]).toEqual([false, true]);
});

test('a damaged file counts as none', async () => {
  const { disk, start, write, has } = setUp();
  const store = start();
  await write(store, 1);
  for (const file of disk.values()) file.bytes = file.bytes.slice(0, 9);
  expect(await has(store, 1)).toBe(false);
  // The broken file is deleted as well, not just passed over.
  expect(disk.size).toBe(0);
});

test('a picture that no longer fits on the disk leaves no older one there', async () => {
  const { disk, start, write } = setUp();
  const store = start();
  await write(store, 1);
  disk.set = () => {
    throw new Error('quota_exceeded');
  };
  await write(store, 1);
  // The file of the first write has to go too, or later reads would bring back the outdated
  // picture.
  expect(disk.size).toBe(0);
});
