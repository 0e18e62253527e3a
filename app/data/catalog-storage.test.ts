/*
 * Tries the catalog storage on real SQLite files in a temporary folder, with a fake clock that
 * sets the age of the copies. Most tests commit small snapshots whose pages carry their revision,
 * then read them back page by page, so that a lost page or an older revision shows in one short
 * text such as `r1 3`. Faults come from outside: databases that refuse, a second connection with a
 * lock, damaged bytes, a killed process. Whatever a test opens is registered in a shared list and
 * ended after it.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterEach, expect, test } from 'vitest';
import { createTestPlatform } from '../../host/test-platform.testing.ts';
import { FakeClock } from '../base/fake-clock.testing.ts';
import { encodeUtf8 } from '../base/utf8.ts';
import { type Database, DatabaseError, type Databases } from '../platform/platform.ts';
import {
  createCatalogStorage,
  dirtyMarkKey,
  snapshotPageKey,
  snapshotPointerKey,
} from './catalog-storage.ts';

const mebibyte = 1_048_576;
const ends: (() => unknown)[] = [];
// Ends run last in, first out, since later things rest on earlier ones. `splice(0)` empties the
// list, so the next test doesn't end them a second time.
afterEach(async () => {
  for (const end of ends.splice(0).reverse()) await end();
});

function setUp(given?: string) {
  const folder = given ?? mkdtempSync(join(tmpdir(), 'zelvora-storage-'));
  // Registered before the platform's `dispose`, and so run after it: the folder goes once the
  // platform has let go of its files.
  if (!given) ends.push(() => rmSync(folder, { recursive: true, force: true }));
  const { platform, dispose } = createTestPlatform({ folder });
  ends.push(dispose);
  const clock = new FakeClock();
  // Each call makes another storage over the same folder and clock, which is how tests reopen a
  // closed one or put failing databases under it.
  const open = (databases: Databases = platform.databases) =>
    createCatalogStorage(platform.preferences, databases, clock);
  const file = join(folder, 'databases', 'zelvora-public-catalog.db');
  return { folder, file, platform, clock, open, storage: open() };
}

type Storage = ReturnType<typeof createCatalogStorage>;

/**
 * Names the page keys in order, counted from 1. With `complete` false it stands for a catalog that
 * was not read to its end.
 */
function pointer(revision: string, count: number, complete = true): string {
  const pages = Array.from({ length: count }, (_, index) => snapshotPageKey(revision, index + 1));
  return JSON.stringify({ revision, complete, pages });
}

/**
 * The Persian word takes two bytes a letter, so a page that is cut or decoded wrongly fails the
 * comparison in `active`.
 */
function commit(storage: Storage, revision: string, count: number, complete = true): Promise<boolean> {
  const pages = new Map<string, Uint8Array>();
  for (let page = 1; page <= count; page++) {
    pages.set(
      snapshotPageKey(revision, page),
      encodeUtf8(JSON.stringify({ revision, text: `سلام ${page}` })),
    );
  }
  return storage.commitSnapshot(snapshotPointerKey, pointer(revision, count, complete), pages);
}

/** The revision of the active snapshot and how many of its pages can be read. */
async function active(storage: Storage): Promise<string> {
  let revision = 'nothing';
  // Stops at the first page that can't be read. Three pages of r1 end the loop at page 4 and give
  // `r1 3`; if page 1 is missing already, the result is `nothing 0`.
  for (let page = 1; ; page++) {
    const text = await storage.readSnapshotPage(snapshotPointerKey, page);
    if (text === undefined) return `${revision} ${page - 1}`;
    const content = JSON.parse(text);
    expect(content.text).toBe(`سلام ${page}`);
    revision = content.revision;
  }
}

test('only keys and texts within their bounds are kept', async () => {
  const { storage } = setUp();
  // The prefix has 9 characters, so the key has 2048, the longest that is kept; one more is
  // refused below.
  const longest = `products:${'k'.repeat(2039)}`;
  const persian = 'س'.repeat(786_432); // two bytes each
  await storage.write(longest, persian);
  // One byte above 1,572,864. The refused text must leave the former one in place, not remove it.
  await storage.write(longest, `${persian}a`);
  expect(await storage.read(longest)).toBe(persian);
  // The first key is too long; the other two are short enough but of no kind that the storage
  // keeps.
  for (const key of [`${longest}k`, 'catalog.other', 'other']) {
    await storage.write(key, 'x');
    expect(await storage.read(key)).toBeUndefined();
  }
  await storage.remove(longest);
  expect(await storage.read(longest)).toBeUndefined();
});

test('loose copies are pruned from the oldest on, snapshot and dirty mark never', async () => {
  const { storage, clock } = setUp();
  await storage.write(dirtyMarkKey, 'mark');
  await commit(storage, 'r1', 3);
  for (let number = 0; number < 257; number++) {
    // The clock stands still between numbers 0 and 1, so both get the same time. The 257th copy is
    // one too many, and the tie decides which of the two goes.
    if (number > 1) clock.setWallClock(clock.now() + 1);
    await storage.write(`products:${number}`, 'x');
  }
  // The two oldest were written in the same millisecond: of those the key that sorts last goes.
  expect(await storage.read('products:1')).toBeUndefined();
  expect(await storage.read('products:0')).toBe('x');
  for (let number = 0; number < 16; number++) {
    clock.setWallClock(clock.now() + 1);
    await storage.write(`pdp.v1:${number}`, 'x'.repeat(mebibyte));
  }
  expect(await storage.read('pdp.v1:0')).toHaveLength(mebibyte);
  // By count alone sixteen new copies would push out only the sixteen oldest. This was the newest
  // of the small ones, so its loss shows that the total size is bounded as well.
  expect(await storage.read('products:256')).toBeUndefined();
  expect(await storage.read(dirtyMarkKey)).toBe('mark');
  expect(await active(storage)).toBe('r1 3');
});

test('a snapshot is replaced as a whole or not at all', async () => {
  const { storage } = setUp();
  expect(await commit(storage, 'r1', 5)).toBe(true);
  expect(await commit(storage, 'r2', 3)).toBe(true);
  expect(await active(storage)).toBe('r2 3');
  // The new snapshot has three pages, so page 4 of the old one is overwritten by nothing and has
  // to be removed.
  expect(await storage.read(snapshotPageKey('r1', 4))).toBeUndefined();

  const page = (bytes: number) => new Uint8Array(bytes).fill(0x20);
  const pages = (count: number, bytes: number) =>
    new Map(Array.from({ length: count }, (_, index) => [snapshotPageKey('r3', index + 1), page(bytes)]));
  // Each map breaks one rule: no page at all, more than 2000 pages, a page one byte above 1.5 MiB,
  // too much in total, and a key that belongs to no snapshot page.
  for (const refused of [
    new Map<string, Uint8Array>(),
    pages(2001, 1),
    pages(1, 1_572_865),
    pages(22, 1_572_864), // 33 MiB
    new Map([['products:x', page(1)]]),
  ]) {
    expect(await storage.commitSnapshot(snapshotPointerKey, pointer('r3', 1), refused)).toBe(false);
  }
  expect(await storage.commitSnapshot('other', pointer('r3', 1), pages(1, 1))).toBe(false);
  expect(await active(storage)).toBe('r2 3');
  expect(await storage.readSnapshotPage(snapshotPointerKey, 0)).toBeUndefined();

  // An incomplete pointer takes the place of r2 but lets no page be read, so neither revision is
  // shown afterwards.
  await commit(storage, 'r4', 2, false);
  expect(await active(storage)).toBe('nothing 0');
  // The page says r4 under a pointer that says r5. The commit doesn't look into pages and
  // succeeds; it is reading that finds the mismatch and gives nothing.
  const mixed = new Map([[snapshotPageKey('r5', 1), encodeUtf8('{"revision":"r4"}')]]);
  expect(await storage.commitSnapshot(snapshotPointerKey, pointer('r5', 1), mixed)).toBe(true);
  expect(await active(storage)).toBe('nothing 0');
});

test('what a former version has kept of a catalog that it had not read as a whole goes with the next one', async () => {
  const { storage, file } = setUp();
  await commit(storage, 'r1', 1);
  const database = new DatabaseSync(file);
  ends.push(() => database.close());
  const add = database.prepare('INSERT INTO public_catalog VALUES (?,?,?,?,?)');
  for (const key of ['catalog.part.v1', 'catalog.part:1']) add.run(key, '{}', 2, 0, 'catalog.part.v1');
  await commit(storage, 'r2', 1);
  // The two rows left are the pointer and the single page of r2; the old snapshot and both rows
  // added by hand are gone.
  expect(database.prepare('SELECT count(*) AS rows FROM public_catalog').get()).toEqual({ rows: 2 });
});

test('the log of a written catalog gives its room back', async () => {
  const { storage, file } = setUp();
  const page = new Uint8Array(mebibyte).fill(0x20);
  for (const revision of ['r1', 'r2']) {
    const pages = Array.from(
      { length: 8 },
      (_, index) => [snapshotPageKey(revision, index + 1), page] as const,
    );
    expect(await storage.commitSnapshot(snapshotPointerKey, pointer(revision, 8), new Map(pages))).toBe(true);
  }
  // SQLite doesn't shrink its write-ahead log by itself, so 8 MiB of pages would still show in the
  // size of the file. The small write comes first because the room has to be back by the next
  // write, not within the commit.
  await storage.write(dirtyMarkKey, 'next');
  expect(statSync(`${file}-wal`).size).toBeLessThanOrEqual(mebibyte);
});

test('without a database only the snapshot fails; product pages go to the preferences', async () => {
  const { open, platform } = setUp();
  const storage = open({
    open: () => Promise.reject(new DatabaseError('SQLITE_CANTOPEN', '')),
    delete: async () => {},
  });
  // Pointer and dirty mark must fail aloud, while a list is dropped silently and a product page
  // finds another place. A caller can't take a mark that was not kept for one that was.
  await expect(storage.read(snapshotPointerKey)).rejects.toThrow('Catalog database unavailable');
  await expect(storage.write(dirtyMarkKey, 'x')).rejects.toThrow('Catalog database unavailable');
  await storage.write('pdp.v1:1', 'page');
  await storage.write('products:1', 'list');
  expect([await storage.read('pdp.v1:1'), await storage.read('products:1')]).toEqual(['page', undefined]);
  await storage.remove('pdp.v1:1');
  expect(platform.preferences.has('pdp.v1:1')).toBe(false);
  expect(await commit(storage, 'r1', 1)).toBe(false);
  expect(await active(storage)).toBe('nothing 0');
});

test('a closed storage gives nothing and keeps nothing', async () => {
  const { storage, open } = setUp();
  await commit(storage, 'r1', 1);
  await storage.write('pdp.v1:1', 'page');
  await storage.close();
  await storage.remove('pdp.v1:1');
  expect([await storage.read('pdp.v1:1'), await active(storage), await commit(storage, 'r2', 1)]).toEqual([
    undefined,
    'nothing 0',
    false,
  ]);
  // Only a new storage can tell that the removal after closing did nothing: the page is still
  // there.
  const again = open();
  expect([await again.read('pdp.v1:1'), await active(again)]).toEqual(['page', 'r1 1']);
});

/** The same databases, but every batch of a transaction first asks `fault`. */
function faulty(databases: Databases, fault: () => void | Promise<void>): Databases {
  return {
    delete: (name) => databases.delete(name),
    open: async (name, options) => {
      const database = await databases.open(name, options);
      const transaction: Database['transaction'] = (work) =>
        database.transaction(async (inner) =>
          work({
            all: (sql, values) => inner.all(sql, values),
            run: (sql, values) => inner.run(sql, values),
            // The fault comes inside the open transaction but before the statements, so a throw
            // makes the whole transaction fail, not just one batch.
            batch: async (statements) => {
              await fault();
              await inner.batch(statements);
            },
          }),
        );
      // The copy inherits everything else from the real database and covers only `transaction`, so
      // the original object stays as it was.
      return Object.assign(Object.create(database), { transaction });
    },
  };
}

test.each(['SQLITE_FULL', 'SQLITE_BUSY', 'SQLITE_IOERR'])('%s leaves the old snapshot', async (code) => {
  const { storage, open, platform } = setUp();
  await commit(storage, 'r1', 2);
  const failing = open(
    faulty(platform.databases, () => {
      throw new DatabaseError(code, '');
    }),
  );
  expect(await commit(failing, 'r2', 2)).toBe(false);
  // A lost list copy is no error for the caller, whereas the dirty mark on the next line has to
  // throw.
  await failing.write('products:1', 'lost');
  await expect(failing.write(dirtyMarkKey, 'x')).rejects.toThrow(DatabaseError);
  expect(await active(failing)).toBe('r1 2');
});

test('a file that another connection writes to can be read at once, and written once it is free', async () => {
  const { storage, file } = setUp();
  await commit(storage, 'r1', 2);
  const other = new DatabaseSync(file);
  // Takes the write lock and leaves the deletion uncommitted. Readers still see the last committed
  // state, so r1 stays whole.
  other.exec('BEGIN IMMEDIATE; DELETE FROM public_catalog');
  expect(await active(storage)).toBe('r1 2');
  const committed = commit(storage, 'r2', 2);
  // Closing rolls the deletion back and frees the lock. The timer needs this thread, so a commit
  // that blocked it while waiting would never see the lock go.
  setTimeout(() => other.close(), 30);
  expect(await committed).toBe(true);
  expect(await active(storage)).toBe('r2 2');
});

test('a damaged file is replaced by a new one as soon as the snapshot needs it', async () => {
  const first = setUp();
  await commit(first.storage, 'r1', 50);
  await first.storage.close();
  // Destroys the header too, so this is no database at all. Reading must give nothing instead of
  // throwing, and the commit must get by without the old file.
  writeFileSync(first.file, 'not a database '.repeat(1000));
  const second = first.open();
  expect(await second.read(snapshotPointerKey)).toBeUndefined();
  expect(await commit(second, 'r2', 50)).toBe(true);
  await second.close();

  // The head of the file is sound, everything behind it is not.
  const content = readFileSync(first.file);
  writeFileSync(first.file, content.fill(7, 4096));
  const third = first.open();
  // Loose copies don't report the damage either; the commit below is what brings a usable file.
  await third.write('products:1', 'lost');
  expect(await third.read(snapshotPointerKey)).toBeUndefined();
  expect(await commit(third, 'r3', 2)).toBe(true);
  expect(await active(third)).toBe('r3 2');
});

test('a process killed in the middle of a commit leaves the old snapshot', async () => {
  const { storage, folder, open } = setUp();
  await commit(storage, 'r1', 4);
  // The child runs a program given as text, which has no folder of its own for relative imports,
  // so it gets full URLs, quoted as string literals.
  const url = (path: string) => JSON.stringify(new URL(path, import.meta.url).href);
  // Commits through the real storage but halts for good after the third batch, inside the
  // transaction; the interval keeps the process alive. The nine pages of 200,000 bytes must fill
  // at least three batches, or the message that the test waits for never comes.
  const program = `
    import { createTestPlatform } from ${url('../../host/test-platform.testing.ts')};
    import { createCatalogStorage } from ${url('./catalog-storage.ts')};
    const { platform } = createTestPlatform({ folder: ${JSON.stringify(folder)} });
    const open = platform.databases.open.bind(platform.databases);
    let batches = 0;
    platform.databases.open = async (...options) => {
      const database = await open(...options);
      const transaction = database.transaction.bind(database);
      database.transaction = (work) => transaction((inner) => {
        const batch = inner.batch.bind(inner);
        inner.batch = async (statements) => {
          await batch(statements);
          if (++batches === 3) { console.log('in the middle'); await new Promise(() => setInterval(() => {}, 1000)); }
        };
        return work(inner);
      });
      return database;
    };
    const pages = new Map(Array.from({ length: 9 }, (_, i) => ['catalog.snapshot:r2:' + (i + 1), new Uint8Array(200000)]));
    await createCatalogStorage(platform.preferences, platform.databases).commitSnapshot('catalog.active.v1', '{}', pages);
  `;
  const child = spawn(process.execPath, ['--input-type=module', '-e', program], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  ends.push(() => child.kill('SIGKILL'));
  await once(child.stdout, 'data');
  // The child still holds its transaction open here, and its new pages must not be visible to
  // others.
  expect(await active(storage)).toBe('r1 4');
  // SIGKILL leaves the child no chance to roll back, so the next opening has to pass over the
  // unfinished transaction. Waiting for the exit makes sure that its lock is gone before r3 is
  // written.
  child.kill('SIGKILL');
  await once(child, 'exit');
  expect(await active(open())).toBe('r1 4');
  expect(await commit(storage, 'r3', 1)).toBe(true);
});
