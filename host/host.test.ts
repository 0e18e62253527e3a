import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { gzipSync } from 'node:zlib';
import { afterEach, expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { ConnectionError } from '../app/base/errors.ts';
import { MessagePortWire } from '../app/platform/message-port-wire.ts';
import { DatabaseError, HostError, NoHandlerError } from '../app/platform/platform.ts';
import { createPortPlatform } from '../app/platform/port-platform.ts';
import { createTestPlatform, type TestPlatformOptions } from './test-platform.ts';

const endings: (() => unknown)[] = [];
afterEach(async () => {
  for (const end of endings.splice(0).reverse()) await end();
});

function start(options: TestPlatformOptions = {}) {
  const test = createTestPlatform(options);
  endings.push(test.dispose);
  return test;
}

/** A shop behind the name "zelvora.example". */
async function serve(answer: (request: IncomingMessage, response: ServerResponse) => void) {
  const server = createServer(answer);
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready));
  endings.push(() => {
    server.closeAllConnections();
    server.close();
  });
  const { port } = server.address() as AddressInfo;
  return { server, port, ...start({ names: { 'zelvora.example': port } }) };
}

async function all<T>(items: AsyncIterable<T>): Promise<T[]> {
  const list: T[] = [];
  for await (const item of items) list.push(item);
  return list;
}

async function text(body: AsyncIterable<Uint8Array>): Promise<string> {
  return new TextDecoder().decode(Buffer.concat(await all(body)));
}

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
  await expect(call('zelvora/platform', 'toString')).rejects.toThrow(NoHandlerError);
  await expect(call('zelvora/nothing', 'echo')).rejects.toThrow(NoHandlerError);

  platform.channels.handle('zelvora/automation', (method, argument) => {
    if (method !== 'enable') throw new NoHandlerError('zelvora/automation', method);
    return argument;
  });
  expect(await host.channels.invoke('zelvora/automation', 'enable', 7)).toBe(7);
  await expect(host.channels.invoke('zelvora/automation', 'other')).rejects.toThrow(NoHandlerError);

  const heard: unknown[] = [];
  const stop = platform.channels.listen('zelvora/links', (event) => heard.push(event));
  await host.channels.emit('zelvora/links', 'a');
  stop();
  await host.channels.emit('zelvora/links', 'b');
  expect(heard).toEqual(['a']);
});

test('a request reaches the shop as it was given, and its answer comes back as it was sent', async () => {
  let seen: IncomingMessage | undefined;
  const { platform } = await serve((request, response) => {
    seen = request;
    response.writeHead(503, 'Back Soon', [
      ['Set-Cookie', 'a=1'],
      ['Set-Cookie', 'b=2'],
      ['Content-Encoding', 'gzip'],
    ] as never);
    response.end(gzipSync('بعداً'));
  });
  const headers = { 'If-None-Match': '"x"', Origin: 'https://zelvora.example' };
  const answer = await platform.http.send({ url: 'https://zelvora.example/a/../b?', headers });
  expect(await text(answer.body)).toBe('بعداً');
  expect(answer).toMatchObject({ status: 503, reason: 'Back Soon' });
  expect(answer.headers.get('set-cookie')).toBe('a=1, b=2');
  expect(seen?.url).toBe('/a/../b?');
  expect(seen?.rawHeaders).toEqual(['Host', 'zelvora.example', ...Object.entries(headers).flat()]);

  const raw = await platform.http.send({
    url: 'https://zelvora.example/',
    headers: { 'Accept-Encoding': 'identity' },
  });
  expect(Buffer.concat(await all(raw.body))).toEqual(gzipSync('بعداً'));
  await expect(platform.http.send({ url: 'https://other.example/' })).rejects.toThrow(ConnectionError);
});

test('a slow page slows the sender, and leaving or aborting ends the transfer', async () => {
  let sent = 0;
  let closed = Promise.withResolvers<void>();
  const { platform } = await serve((_, response) => {
    const piece = Buffer.alloc(1 << 16);
    const fill = () => {
      while (!response.destroyed && response.write(piece)) sent += piece.length;
    };
    response.on('drain', fill).on('close', () => closed.resolve());
    fill();
  });
  const url = 'https://zelvora.example/endless';
  const answer = await platform.http.send({ url });
  let taken = 0;
  for await (const bytes of answer.body) {
    taken += bytes.length;
    if (taken > 1e6) break;
    await new Promise((resolve) => setTimeout(resolve, 1));
  }
  await closed.promise;
  expect(sent).toBeLessThan(taken + 16e6);

  closed = Promise.withResolvers();
  const stop = new AbortController();
  const next = await platform.http.send({ url, signal: stop.signal });
  const reading = all(next.body);
  stop.abort();
  await expect(reading).rejects.toMatchObject({ name: 'ConnectionError', aborted: true });
  await closed.promise;
  await expect(platform.http.send({ url, signal: stop.signal })).rejects.toMatchObject({ aborted: true });
});

test('a download continues a file only when the shop does', async () => {
  const { platform } = await serve((request, response) => {
    if (request.url === '/gone') response.writeHead(404).end('no');
    else if (request.headers.range) response.writeHead(206).end('part');
    else response.end('whole');
  });
  const path = `${platform.files.directories.support}/downloads/a.bin`;
  const load = (address: string, headers = {}, options = {}) =>
    platform.http.download({ url: `https://zelvora.example${address}`, headers }, path, options);
  const content = async () => new TextDecoder().decode(await platform.files.read(path));

  expect(await load('/')).toMatchObject({ status: 200, written: 5 });
  expect(await load('/', { Range: 'bytes=2-' }, { offset: 2 })).toMatchObject({ status: 206, written: 4 });
  expect(await content()).toBe('whpart');
  expect(await load('/gone')).toMatchObject({ status: 404, written: 0 });
  await expect(load('/', {}, { accept: () => Promise.reject(new Error('no')) })).rejects.toThrow('no');
  expect(await content()).toBe('whpart');
  await expect(load('/', {}, { limit: 4 })).rejects.toMatchObject({ code: 'too_long' });
  expect(await load('/', {}, { offset: 3 })).toMatchObject({ written: 5 });
  expect(await content()).toBe('whole');
});

test('a websocket reports its subprotocol, keeps the order and tells a farewell from a break', async () => {
  const { platform, server } = await serve(() => undefined);
  const sockets = new WebSocketServer({ server, handleProtocols: (offered) => [...offered][1] ?? false });
  sockets.on('connection', (socket, request) => {
    socket.on('message', (data, binary) => {
      if (data.toString() === 'bye') socket.close(4001);
      else if (data.toString() === 'break') socket.terminate();
      else socket.send(binary ? data : `${request.headers['authorization']} ${data}`);
    });
  });
  const open = (protocols: string[]) =>
    platform.sockets.connect({
      url: 'wss://zelvora.example/live',
      protocols,
      headers: { Authorization: 'Bearer x' },
    });
  const first = await open(['a', 'b']);
  expect(first.protocol).toBe('b');
  for (const message of ['1', new Uint8Array([9]), 'bye']) first.send(message);
  expect(await all(first.messages)).toEqual(['Bearer x 1', new Uint8Array([9])]);
  expect(first.closeCode).toBe(4001);

  const second = await open(['a', 'b']);
  second.send('break');
  await expect(all(second.messages)).rejects.toThrow(ConnectionError);
  await expect(platform.sockets.connect({ url: 'wss://elsewhere.example/' })).rejects.toThrow(
    ConnectionError,
  );
});

test('the proxy carries every connection from the moment it is set', async () => {
  const { platform, server } = await serve((_, response) => response.end('ok'));
  new WebSocketServer({ server }).on('connection', (socket) => socket.close(1000));
  const carried: string[] = [];
  const proxy = createServer().on('connect', (request, client, head) => {
    carried.push(String(request.url));
    const way = connect(Number(new URL(`http://${request.url}`).port), '127.0.0.1', () => {
      client.write('HTTP/1.1 200 OK\r\n\r\n');
      way.write(head);
      way.pipe(client).pipe(way);
    });
    client.on('error', () => way.destroy());
    way.on('error', () => client.destroy());
  });
  await new Promise<void>((ready) => proxy.listen(0, '127.0.0.1', ready));
  endings.push(() => proxy.close());

  const ask = async () => text((await platform.http.send({ url: 'https://zelvora.example/' })).body);
  const talk = async (url: string) => all((await platform.sockets.connect({ url })).messages);
  const { port } = server.address() as AddressInfo;
  expect(await ask()).toBe('ok');
  await platform.http.setProxy(`127.0.0.1:${(proxy.address() as AddressInfo).port}`);
  expect([await ask(), await talk('wss://zelvora.example/')]).toEqual(['ok', []]);
  expect(carried).toEqual([`127.0.0.1:${port}`, `127.0.0.1:${port}`]);
  // A device beside this one is never spoken to through a proxy.
  await talk(`ws://127.0.0.1:${port}/`);
  await platform.http.setProxy(null);
  await ask();
  expect(carried.length).toBe(2);
  await expect(platform.http.setProxy('no port')).rejects.toThrow(HostError);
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
  const [a, b] = await Promise.all([
    platform.databases.open('test.db', options),
    platform.databases.open('test.db', options),
  ]);
  const raise = (database: typeof a) =>
    database.transaction(async (transaction) => {
      const [row] = await transaction.all('SELECT n, typeof(n) AS type FROM counts');
      expect(row?.['type']).toBe('integer');
      await transaction.run('UPDATE counts SET n = ?', [Number(row?.['n']) + 1]);
    });
  await Promise.all([a, b, a, b, b, a].map(raise));
  await expect(
    a.transaction(async (transaction) => {
      await transaction.run('UPDATE counts SET n = 100');
      throw new Error('changed my mind');
    }),
  ).rejects.toThrow('changed my mind');
  await expect(
    b.batch([{ sql: 'UPDATE counts SET n = 50' }, { sql: 'INSERT INTO counts (id) VALUES (1)' }]),
  ).rejects.toMatchObject({ code: 'SQLITE_CONSTRAINT' });
  expect(await b.all('SELECT n, note FROM counts')).toEqual([{ n: 6, note: null }]);
  await expect(a.run("ATTACH 'elsewhere.db' AS other")).rejects.toThrow(DatabaseError);
  await expect(a.run("VACUUM INTO 'copy.db'")).rejects.toThrow(DatabaseError);
  await expect(platform.databases.open('../stores.db', options)).rejects.toMatchObject({ code: 'refused' });
});

test('what was stored is there after a new start, in its order and with its types', async () => {
  const first = start();
  const { preferences, secureStore } = first.platform;
  const writes = [
    preferences.setString('b', 'متن'),
    preferences.setInt('a', 5),
    preferences.setStringList('10', ['x', 'y']),
    preferences.setBool('9', false),
    preferences.setInt('b', 1),
    preferences.remove('a'),
    preferences.setInt('a', 6),
  ];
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

test('the page reaches its own folders and nothing else', async () => {
  const { platform, host } = start();
  const { files } = platform;
  const path = `${files.directories.cache}/pictures/one`;
  await files.append(path, new Uint8Array([1]));
  await files.append(path, new Uint8Array([2, 3]));
  expect(await files.read(path, 1, 5)).toEqual(new Uint8Array([2, 3]));
  expect(await files.sha256(path)).toBe('039058c6f2c0cb492c533b0a4d14ef77cc0f78abccced5287d84a1a2011cfb81');
  await files.write(path, new Uint8Array([7]));
  expect(await files.list(`${files.directories.cache}/pictures`)).toMatchObject([{ name: 'one', bytes: 1 }]);
  expect(await files.list(`${files.directories.cache}/nothing`)).toEqual([]);
  expect(await files.length(`${path}-not`)).toBeUndefined();
  await expect(files.read(`${path}-not`)).rejects.toMatchObject({ code: 'not_found' });
  for (const outside of [
    '/etc/passwd',
    `${host.folder.path}/secrets.key`,
    `${files.directories.cache}/../secrets.key`,
    `${files.directories.cache}-not/a`,
    'relative',
  ]) {
    await expect(files.read(outside)).rejects.toMatchObject({ code: 'refused' });
    await expect(files.rename(path, outside)).rejects.toMatchObject({ code: 'refused' });
  }
});

test("a web view's message port carries the same calls, and nonsense closes it", async () => {
  const { host } = start({ channels: { 'zelvora/platform': { echo: (argument) => argument } } });
  const { port1, port2 } = new MessageChannel();
  const page = host.connect(new MessagePortWire(port2));
  const { platform } = createPortPlatform(new MessagePortWire(port1), host.pageStart());
  const value = { text: 'سلام', bytes: new Uint8Array([1, 2, 3]) };
  expect(await platform.channels.invoke('zelvora/platform', 'echo', value)).toEqual(value);
  port1.postMessage('{');
  await page.closed;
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
  expect([5, 15, 40].map(device.settings.scaleText)).toEqual([7.5, 20.5, 52]);
  let notices = 0;
  device.addListener(() => notices++);
  await host.device.change({ state: 'paused', dark: true });
  expect([notices, device.state, device.settings.dark]).toEqual([1, 'paused', true]);
  const order: string[] = [];
  device.onBack(() => order.push('old') > 0);
  const stop = device.onBack(() => order.push('new') > 5);
  expect(await host.device.back()).toBe(true);
  stop();
  await host.device.back();
  expect(order).toEqual(['new', 'old', 'old']);
});

test('the reception can fail in the middle, and an answer can be lost after the shop has acted', async () => {
  let orders = 0;
  const { platform, host } = await serve((request, response) => {
    if (request.url === '/order') response.end(`${++orders}`);
    else response.write('begun');
  });
  const order = async () => text((await platform.http.send({ url: 'https://zelvora.example/order' })).body);
  host.network.loseNextAnswer('/order');
  await expect(order()).rejects.toThrow(ConnectionError);
  expect(await order()).toBe('2');
  const open = await platform.http.send({ url: 'https://zelvora.example/stream' });
  const reading = text(open.body);
  host.network.online = false;
  await expect(reading).rejects.toThrow(ConnectionError);
  await expect(order()).rejects.toThrow(ConnectionError);
  host.network.online = true;
  expect(await order()).toBe('3');
});
