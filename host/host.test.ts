/*
 * Plays the page and the phone against each other and checks what crosses between them: channel
 * calls, databases, stored values, files and device state. Where a test takes both ends from
 * `start`, it acts on `platform` as the page would and on `host` as the phone would. Tests of
 * lasting values start a second host on the first one's folder, so that only what reached the disk
 * can be found again. Two tests call `host.connect` themselves, to send what a well-behaved page
 * would not.
 */
import { rmSync, symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { encodeFrame } from '../app/platform/frame.ts';
import { MessagePortWire } from '../app/platform/message-port-wire.ts';
import { DatabaseError, HostError, NoHandlerError } from '../app/platform/platform.ts';
import { createPortPlatform } from '../app/platform/port-platform.ts';
import type { WireListener } from '../app/platform/wire.ts';
import type { TestPlatform } from './test-platform.testing.ts';
import { start } from './test-scene.testing.ts';

test('a channel call ends with a value, an error of the host or no handler', async () => {
  const { platform, host } = start({
    channels: {
      'zelvora/platform': {
        echo: (argument) => argument,
        refuse: () => {
          throw new HostError('cancelled', 'By the shopper', { step: 2 });
        },
      },
    },
  });
  // Bytes stand in a list and in a nested object because plain JSON has no form for them; the echo
  // must give them back as `Uint8Array`, beside a null and text beyond ASCII.
  const value = {
    list: [1, null, new Uint8Array([1, 2, 255])],
    text: 'سلام',
    nested: { bytes: new Uint8Array(3) },
  };
  const { invoke } = platform.channels;
  const call = invoke.bind(platform.channels);
  expect(await call('zelvora/platform', 'echo', value)).toEqual(value);
  await expect(call('zelvora/platform', 'refuse')).rejects.toMatchObject({
    name: 'HostError',
    code: 'cancelled',
    message: 'By the shopper',
    details: { step: 2 },
  });
  // Every plain object inherits `toString`, so a handler looked up without asking for own names
  // would be found here and called.
  await expect(call('zelvora/platform', 'toString')).rejects.toThrow(NoHandlerError);
  await expect(call('zelvora/nothing', 'echo')).rejects.toThrow(NoHandlerError);

  // The other direction: here the page handles and the host calls. A `NoHandlerError` thrown in
  // the page must reach the host as the same class.
  platform.channels.handle('zelvora/automation', (method, argument) => {
    if (method !== 'enable') throw new NoHandlerError('zelvora/automation', method);
    return Number(argument?.token);
  });
  expect(await host.channels.invoke('zelvora/automation', 'enable', { token: '7' })).toBe(7);
  await expect(host.channels.invoke('zelvora/automation', 'other')).rejects.toThrow(NoHandlerError);

  const heard: unknown[] = [];
  const stop = platform.channels.listen('zelvora/links', (event) => heard.push(event));
  // The emit is awaited, so 'a' has been heard before `stop` runs; 'b' then finds no listener.
  await host.channels.emit('zelvora/links', 'a');
  stop();
  await host.channels.emit('zelvora/links', 'b');
  expect(heard).toEqual(['a']);
});

test('two connections to one database take turns', async () => {
  const { platform } = start();
  const options = {
    version: 1,
    onOpen: ['PRAGMA busy_timeout=3000', 'PRAGMA journal_mode=WAL'],
    onCreate: [
      'CREATE TABLE counts (id INTEGER PRIMARY KEY, n, note BLOB)',
      'INSERT INTO counts VALUES (1, 0, NULL)',
    ],
  };
  // Both open a database that does not exist yet. `onCreate` may run for one of them only, since a
  // second CREATE TABLE would fail.
  const [a, b] = await Promise.all([
    platform.databases.open('test.db', options),
    platform.databases.open('test.db', options),
  ]);
  // Reads and then writes in one transaction. If two of these overlapped, both would read the same
  // n and one step would be lost.
  const raise = (database: typeof a) =>
    database.transaction(async (transaction) => {
      // The column n has no declared type, so SQLite keeps a number as it was bound; this shows
      // that a whole number from the page arrives as an integer and not as a real.
      const [row] = await transaction.all('SELECT n, typeof(n) AS type FROM counts');
      expect(row?.type).toBe('integer');
      await transaction.run('UPDATE counts SET n = ?', [Number(row?.n) + 1]);
    });
  await Promise.all([a, b, a, b, b, a].map(raise));
  // An error thrown by the callback must undo the update to 100 and come out unchanged.
  await expect(
    a.transaction(async (transaction) => {
      await transaction.run('UPDATE counts SET n = 100');
      throw new Error('changed my mind');
    }),
  ).rejects.toThrow('changed my mind');
  // The first statement succeeds, the second repeats the primary key 1. The whole batch must be
  // undone, so 50 may not remain.
  await expect(
    b.batch([{ sql: 'UPDATE counts SET n = 50' }, { sql: 'INSERT INTO counts (id) VALUES (1)' }]),
  ).rejects.toMatchObject({ code: 'SQLITE_CONSTRAINT' });
  // Six raises from 0 give 6; neither 100 nor 50 has survived.
  expect(await b.all('SELECT n, note FROM counts')).toEqual([{ n: 6, note: null }]);
  // ATTACH and VACUUM INTO name files within SQL, past the check of the name given to `open`, so
  // they have to be refused separately.
  await expect(a.run("ATTACH 'elsewhere.db' AS other")).rejects.toThrow(DatabaseError);
  await expect(a.run("VACUUM INTO 'copy.db'")).rejects.toThrow(DatabaseError);
  await expect(platform.databases.open('../stores.db', options)).rejects.toMatchObject({ code: 'refused' });
});

test('what was stored is there after a new start, in its order and with its types', async () => {
  const first = start();
  const { preferences, secureStore } = first.platform;
  // The order of these writes matters. 'b' changes its type but keeps its first place, while 'a'
  // is removed and set again and so moves to the end. '10' and '9' look like array indexes, which
  // a plain object would list first and as 9, 10.
  const writes = [
    preferences.setString('b', 'متن'),
    preferences.setInt('a', 5),
    preferences.setStringList('10', ['x', 'y']),
    preferences.setBool('9', false),
    preferences.setInt('b', 1),
    preferences.remove('a'),
    preferences.setInt('a', 6),
  ];
  // None of the writes has been awaited yet: the page reads its own latest value at once.
  expect(preferences.getInt('a')).toBe(6);
  expect(await Promise.all(writes)).not.toContain(false);
  await secureStore.write('zelvora.b', 'secret of b');
  await secureStore.write('zelvora.a', '');

  const next = start({ folder: first.host.folder.path });
  expect(next.platform.preferences.keys()).toEqual(['b', '10', '9', 'a']);
  expect(next.platform.preferences.getString('b')).toBeUndefined();
  expect(next.platform.preferences.getStringList('10')).toEqual(['x', 'y']);
  expect(next.platform.preferences.getBool('9')).toBe(false);
  expect([...(await next.platform.secureStore.readAll())]).toEqual([
    ['zelvora.a', ''],
    ['zelvora.b', 'secret of b'],
  ]);
});

test('secrets whose key was lost are gone, and new ones are kept', async () => {
  const first = start();
  await first.platform.secureStore.write('old', 'secret');
  const folder = first.host.folder.path;
  // Only the key goes; the encrypted secret stays in the folder. The next start must treat it as
  // absent instead of failing on it.
  rmSync(join(folder, 'secrets.key'));

  const { secureStore } = start({ folder }).platform;
  expect(await secureStore.read('old')).toBeUndefined();
  await secureStore.write('new', 'other secret');
  expect([...(await secureStore.readAll())]).toEqual([['new', 'other secret']]);
});

test('the page reaches its own folders and nothing else', async () => {
  const { platform, host } = start();
  const { files } = platform;
  const path = `${files.directories.cache}/pictures/one`;
  await files.append(path, new Uint8Array([1]));
  await files.append(path, new Uint8Array([2, 3]));
  // Five bytes are asked for from offset 1, but the file holds three, so the two that are left
  // come back.
  expect(await files.read(path, 1, 5)).toEqual(new Uint8Array([2, 3]));
  expect(await files.sha256(path)).toBe('039058c6f2c0cb492c533b0a4d14ef77cc0f78abccced5287d84a1a2011cfb81');
  await files.write(path, new Uint8Array([7]));
  expect(await files.list(`${files.directories.cache}/pictures`)).toMatchObject([{ name: 'one', bytes: 1 }]);
  // A folder that is not there lists as empty and a file that is not there has no length, but
  // reading one is an error.
  expect(await files.list(`${files.directories.cache}/nothing`)).toEqual([]);
  expect(await files.length(`${path}-not`)).toBeUndefined();
  await expect(files.read(`${path}-not`)).rejects.toMatchObject({ code: 'not_found' });
  // Both links lie inside the cache and lead out of it, so comparing the text of a path is not
  // enough: links have to be followed before the check.
  symlinkSync(host.folder.path, `${files.directories.cache}/link`);
  symlinkSync(`${host.folder.path}/secrets.key`, `${files.directories.cache}/key`);
  // Besides plain outside paths, the list has a folder link, a file link, a climb with `..`, a
  // neighbour whose name merely begins like the cache's, and a relative path.
  for (const outside of [
    '/etc/passwd',
    `${files.directories.cache}/link/secrets.key`,
    `${files.directories.cache}/key`,
    `${host.folder.path}/secrets.key`,
    `${files.directories.cache}/../secrets.key`,
    `${files.directories.cache}-not/a`,
    'relative',
  ]) {
    await expect(files.read(outside)).rejects.toMatchObject({ code: 'refused' });
    // The source is a permitted file, so the refusal can come only from the target.
    await expect(files.rename(path, outside)).rejects.toMatchObject({ code: 'refused' });
  }
});

test("a web view's message port carries the same calls, and nonsense closes it", async () => {
  const { host } = start({ channels: { 'zelvora/platform': { echo: (argument) => argument } } });
  const { port1, port2 } = new MessageChannel();
  const page = host.connect(new MessagePortWire(port2));
  const { platform } = createPortPlatform(new MessagePortWire(port1), host.pageStart());
  const value = { text: 'سلام', bytes: new Uint8Array([1, 2, 3]) };
  const { channels }: TestPlatform['platform'] = platform;
  expect(await channels.invoke('zelvora/platform', 'echo', value)).toEqual(value);
  // This is no complete frame. The test passes when `closed` resolves; otherwise it waits until
  // its time is up.
  port1.postMessage('{');
  await page.closed;
});

test('what a page sent before it knew that it had ended is not done', () => {
  const { host } = start();
  let listener: WireListener | undefined;
  // A wire made by hand: it keeps the host's listener, so the test can still deliver a frame after
  // the page was closed, as a real connection may with messages already on their way.
  const wire = { listen: (it: WireListener) => void (listener = it), send: () => {}, close: () => {} };
  const page = host.connect(wire);
  const write = (key: string) =>
    listener?.frame(encodeFrame({ call: 1, service: 'preferences', name: 'set', input: { key, value: 1 } }));
  write('in time');
  page.close();
  write('late');
  expect(host.pageStart().preferences).toEqual([['in time', 1]]);
});

test('the device tells its state, its settings and its back', async () => {
  const { platform, host } = start({
    device: {
      textSizes: [
        [10, 15],
        [20, 26],
      ],
    },
  });
  const { device } = platform;
  // Below the first pair its ratio holds: 5 × 15 / 10 = 7.5. Between pairs the size is
  // interpolated: 15 is halfway, so 20.5. Beyond the last pair its ratio holds again: 40 × 26 / 20
  // = 52.
  expect([5, 15, 40].map(device.settings.scaleText)).toEqual([7.5, 20.5, 52]);
  let notices = 0;
  device.addListener(() => notices++);
  // Two fields change in one call, and the listener hears of it once.
  await host.device.change({ state: 'paused', dark: true });
  expect([notices, device.state, device.settings.dark]).toEqual([1, 'paused', true]);
  const order: string[] = [];
  // `push` gives the new length, so this handler returns true and ends the search. The newer one
  // below is asked first and returns false, as 1 > 5 does not hold, which passes the question on
  // to this one.
  device.onBack(() => order.push('old') > 0);
  const stop = device.onBack(() => order.push('new') > 5);
  expect(await host.device.back()).toBe(true);
  stop();
  await host.device.back();
  expect(order).toEqual(['new', 'old', 'old']);
});
