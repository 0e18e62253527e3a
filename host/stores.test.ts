/*
 * Breaks files on purpose and checks what a host makes of them. Most tests write through a running
 * host, copy its files with `leftBehind`, harm the copy with `damage` or `turnBit`, and `open` a
 * second host on it. Moving the log into the database and making the backup happen on a timer, so
 * tests poll the folder before relying on either. The copies lie inside the first host's folder;
 * since endings run newest first, the second host closes before that folder is deleted.
 */
import { spawnSync } from 'node:child_process';
import {
  chmodSync,
  copyFileSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test } from 'vitest';
import { openShop } from '../sample-shop/server.ts';
import { lockFolder } from './folder-lock.ts';
import { Host } from './host.ts';
import { HostServer } from './host-server.ts';
import { askLikeABrowser } from './like-a-browser.ts';
import { builtPage } from './page-files.ts';
import { atEnd, start } from './test-scene.testing.ts';

test('a damaged file that the start needs is named, with what to do', () => {
  const folder = start().host.folder.path;
  const shop = join(folder, 'shop');
  mkdirSync(shop);
  // Keyed by the path that the error must name; each function opens the file in the way the
  // program does.
  const openings: Record<string, () => unknown> = {
    [join(folder, 'damaged', 'stores.db')]: () => new Host({ folder: join(folder, 'damaged') }),
    [join(folder, 'lock.db')]: () => lockFolder(folder),
    [join(shop, 'shop.db')]: () => openShop({ folder: shop }),
  };
  mkdirSync(join(folder, 'damaged'));
  for (const [file, open] of Object.entries(openings)) {
    // The text needs some length, because SQLite takes an empty file for a new database and would
    // open it without complaint.
    writeFileSync(file, 'no database, but as long as one: '.repeat(1000));
    expect(open).toThrow(`${file} is damaged (file is not a database). Put a good copy in its place`);
  }
  const key = join(folder, 'secrets.key');
  // An empty key file has to stop the start: a fresh key in its place would leave the secrets
  // sealed under the former one unreadable.
  writeFileSync(key, '');
  expect(() => new Host({ folder })).toThrow(`${key} is damaged (0 bytes instead of 32)`);
});

test('a page that cannot be made says why', async () => {
  const { host } = start();
  const site = join(host.folder.path, 'site');
  mkdirSync(site);
  writeFileSync(join(site, 'index.html'), '<head></head>');
  host.pageStart = () => {
    throw new Error('stores.db is damaged');
  };
  // The arrow puts off reading `server`, which is declared only on the next line; passed directly,
  // it would throw a ReferenceError.
  const page = builtPage(() => server, site);
  const server: HostServer = new HostServer(host, page.handler, async () => '');
  await server.listen(0);
  atEnd(() => server.close());
  const answer = await askLikeABrowser(server.address());
  expect([answer.status, await answer.text()]).toEqual([500, 'stores.db is damaged']);
});

/** The data folder as it is at this moment, which is what a killed host leaves. */
function leftBehind(host: Host): string {
  // `temporary` must already be there, as `mkdirSync` makes one level only. The random ending lets
  // one test take several copies.
  const folder = join(host.folder.path, 'temporary', `copy-${Math.random()}`);
  mkdirSync(folder);
  // Takes the database, its log, its backup and the key. Without the key no secret could be opened
  // in the new folder.
  for (const name of readdirSync(host.folder.path).filter((name) => /stores|secrets/.test(name)))
    copyFileSync(join(host.folder.path, name), join(folder, name));
  return folder;
}

/**
 * The file must reach to `at + 4096`, for `Buffer.fill` refuses an end beyond the buffer. Its
 * length stays the same.
 */
function damage(file: string, at: number): void {
  writeFileSync(file, readFileSync(file).fill(1, at, at + 4096));
}

/** In the row of the session, so many bytes behind the beginning of its name. */
function turnBit(file: string, place: number): void {
  const bytes = readFileSync(file);
  // The first match counts. With place 0 the "s" (0x73) becomes "w" (0x77), so the key reads
  // "wession".
  const at = bytes.indexOf('session') + place;
  bytes.writeUInt8(bytes.readUInt8(at) ^ 4, at);
  writeFileSync(file, bytes);
}

function open(folder: string): Host {
  const host = new Host({ folder });
  atEnd(() => host.close());
  return host;
}

test('a damaged page in the log takes only the last second along', async () => {
  const { host } = start();
  const secrets = host.stores.secureStoreService();
  const log = join(host.folder.path, 'stores.db-wal');
  await secrets.write({ key: 'session', value: 'signed in' });
  // An empty log means that the session now stands in `stores.db` itself. Only what is written
  // after this can be lost with the log.
  await expect.poll(() => statSync(log).size).toBe(0);
  await secrets.write({ key: 'draft', value: 'late' });
  await host.stores.preferencesService().set({ key: 'last', value: 1 });

  // The unharmed copy comes first, to show that the log does hold the draft. Both copies must be
  // taken before the next write-back, a second after the draft, or there would be nothing in the
  // log to damage.
  expect(await open(leftBehind(host)).stores.secureStoreService().readAll()).toEqual([
    ['draft', 'late'],
    ['session', 'signed in'],
  ]);
  const folder = leftBehind(host);
  // The log's header takes 32 bytes and that of its first frame 24, so byte 100 lies in the first
  // page. Its checksum then fails, and SQLite ignores that frame with all that follow.
  damage(join(folder, 'stores.db-wal'), 100);
  expect(await open(folder).stores.secureStoreService().readAll()).toEqual([['session', 'signed in']]);
});

test('a damaged store gives way to its last whole copy', async () => {
  const { host } = start();
  await host.stores.secureStoreService().write({ key: 'session', value: 'signed in' });
  await expect.poll(() => readdirSync(host.folder.path)).toContain('stores-copy.db');
  const folder = leftBehind(host);
  // Spares the first 4096 bytes, where SQLite keeps its header and schema, and hits the content
  // behind them.
  damage(join(folder, 'stores.db'), 4096);
  const { stores } = open(folder);
  expect(await stores.secureStoreService().read('session')).toBe('signed in');
  expect(readdirSync(folder)).toContain('stores.db.damaged');
});

test('a secret with one damaged bit is taken from the copy, that one alone', async () => {
  const { host } = start();
  const secrets = host.stores.secureStoreService();
  const { path } = host.folder;
  await secrets.write({ key: 'cart', value: 'empty' });
  await secrets.write({ key: 'session', value: 'signed in' });
  await expect.poll(() => readdirSync(path)).toContain('stores-copy.db');
  // The backup was made while the cart was "empty" and is not renewed for ten minutes. Finding
  // "full" later proves that the cart's row did not come from there.
  await secrets.write({ key: 'cart', value: 'full' });
  // `turnBit` changes `stores.db`, so the rows must have left the log by then.
  await expect.poll(() => statSync(join(path, 'stores.db-wal')).size).toBe(0);

  // In the row the value follows directly on the key, and begins with its 12-byte nonce. So place
  // 0 hits the key, 7 the nonce and 19 the encrypted text.
  const nonce = 'session'.length;
  // Without a third entry the session is expected to be lost: the backup has the same damage, is
  // no database any more, or is gone.
  const cases: [place: number, changeCopy: (copy: string) => void, session?: string][] = [
    [0, () => undefined, 'signed in'],
    [nonce, () => undefined, 'signed in'],
    [nonce + 12, () => undefined, 'signed in'],
    [nonce, (copy) => turnBit(copy, nonce)],
    [nonce, (copy) => damage(copy, 0)],
    [nonce, rmSync],
  ];
  for (const [place, changeCopy, session] of cases) {
    const folder = leftBehind(host);
    turnBit(join(folder, 'stores.db'), place);
    changeCopy(join(folder, 'stores-copy.db'));
    const found = open(folder).stores.secureStoreService();
    expect(await found.readAll()).toEqual([['cart', 'full'], ...(session ? [['session', session]] : [])]);
    // Asked for singly as well, because this looks the key up in order, where a misplaced row
    // could hide others, while `readAll` walks through the whole table.
    expect(await found.read('session')).toBe(session ?? null);
  }
});

test('what lay open to others is closed, whoever has made it', async () => {
  const folder = join(start().host.folder.path, 'open');
  mkdirSync(folder);
  mkdirSync(join(folder, 'support'));
  new DatabaseSync(join(folder, 'stores.db')).exec('CREATE TABLE other (a)');
  // The empty name stands for the folder itself, as `join(folder, '')` gives the folder back.
  for (const name of ['', 'support', 'stores.db']) chmodSync(join(folder, name), 0o755);
  open(folder);
  expect(['', 'support', 'stores.db'].map((name) => statSync(join(folder, name)).mode & 0o777)).toEqual([
    0o700, 0o700, 0o600,
  ]);
});

test('a host starts on a full disk, and reads what is there', async () => {
  const { host } = start();
  await host.stores.preferencesService().set({ key: 'kept', value: 1 });
  await host.stores.secureStoreService().write({ key: 'session', value: 'signed in' });
  const folder = leftBehind(host);
  await open(folder).close(); // makes the other folders
  // Gives the next start a secret to mend. That needs a write, which the full disk refuses, and
  // the host must start all the same.
  turnBit(join(folder, 'stores.db'), 0);
  // Takes the lock and lets go of it, so that its file exists before files can no longer grow.
  lockFolder(folder)();
  const program = `
    import { lockFolder } from '${join(import.meta.dirname, 'folder-lock.ts')}';
    import { Host } from '${join(import.meta.dirname, 'host.ts')}';
    import { announceHost } from '${join(import.meta.dirname, 'running-host.ts')}';
    lockFolder('${folder}');
    announceHost('${folder}', { port: 1, secret: '' });
    const host = new Host({ folder: '${folder}' });
    const written = host.stores.preferencesService().set({ key: 'new', value: 'x'.repeat(9000) });
    const outcome = await written.then(() => 'written', () => 'refused');
    console.log(JSON.stringify([outcome, host.pageStart().preferences]));
    process.exit();
  `;
  // No file may grow any more.
  const words = ['-c', 'ulimit -f 0; exec "$0" "$@"', process.execPath, '--input-type=module', '-e', program];
  // The limit holds for files and not for pipes, so the program can still print its result.
  // `stderr` serves as the message if the expectation fails.
  const { stdout, stderr } = spawnSync('sh', words, { encoding: 'utf8' });
  expect(stdout, stderr).toBe('["refused",[["kept",1]]]\n');
});

test('a preference that cannot be read is a missing one', async () => {
  const { host } = start();
  const folder = host.folder.path;
  const long = 'x'.repeat(5000);
  const database = new DatabaseSync(join(folder, 'stores.db'));
  const insert = database.prepare('INSERT INTO preferences (key, value) VALUES (?, ?)');
  const broken = { cut: '{"a', map: '{"a":1}', nothing: 'null', mixed: '["a",1]', long: `"${long}` };
  // Written past the service, which would only store sound JSON. The broken rows stand between
  // sound ones, to show that they take no neighbour along.
  for (const [key, value] of Object.entries({
    first: '1',
    ...broken,
    bootstrap: `"${long}"`,
    last: `"${long}"`,
  })) {
    insert.run(key, value);
  }
  database.close();

  // Without a limit each value is parsed, and the five broken ones drop out. With 4096, `long` and
  // `last` are too long and come back as null unparsed, so the missing quote of `long` goes
  // unnoticed; `bootstrap` is exempt from the limit.
  expect(host.pageStart().preferences).toEqual([
    ['first', 1],
    ['bootstrap', long],
    ['last', long],
  ]);
  // What is too long for the page's start is only read when somebody asks for it.
  expect(host.pageStart(4096).preferences).toEqual([
    ['first', 1],
    ['long', null],
    ['bootstrap', long],
    ['last', null],
  ]);
  // Now `long` is parsed, and its damage shows.
  expect(['cut', 'long', 'last'].map((key) => host.stores.storedText(key))).toEqual([null, null, long]);
});
