import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { createServer, get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, test, vi } from 'vitest';
import { WebSocket as Socket } from 'ws';
import { ConnectionError } from '../app/base/errors.ts';
import type { PageDocument } from '../app/platform/page-platform.ts';
import { NoHandlerError } from '../app/platform/platform.ts';
import { createPortPlatform } from '../app/platform/port-platform.ts';
import { findHost } from '../app/platform/return-to-host.ts';
import { SocketWire, takenOver } from '../app/platform/socket-wire.ts';
import { answerCommand } from './commands.ts';
import { Host } from './host.ts';
import { HostServer, notificationsPage } from './host-server.ts';
import { askLikeABrowser, likeABrowser } from './like-a-browser.ts';
import { topics } from './phone-notifications.ts';
import { sendCommand } from './running-host.ts';
import { atEnd, listen, start } from './test-scene.testing.ts';

function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'zelvora-'));
  atEnd(() => rmSync(folder, { recursive: true, force: true }));
  return folder;
}

async function startServer(names = {}) {
  const host = new Host({ folder: temporaryFolder(), names, outside: false });
  const server = new HostServer(
    host,
    (_, response) => response.end(server.pageDocument()),
    (words) => answerCommand(host, words),
  );
  const port = await server.listen(0);
  atEnd(async () => {
    await server.close();
    await host.close();
  });
  const page = JSON.parse(server.pageDocument()) as PageDocument;
  return { host, server, port, page, own: new URL(server.address()).origin };
}

/** Opens the port as a page in a browser does. */
function openPage(own: string, page: PageDocument, path = page.socket?.path) {
  const { url, headers } = likeABrowser(`${own.replace('http', 'ws')}${path}`);
  const socket = new Socket(url, ['zelvora-host', `${page.socket?.token}`], { origin: own, headers });
  atEnd(() => socket.terminate());
  const closed = once(socket, 'close');
  return { ...createPortPlatform(new SocketWire(socket as unknown as WebSocket), page), closed };
}

test('a page served from here has the whole phone over its websocket', async () => {
  const shop = createServer((request, response) =>
    response.end(Buffer.alloc(Number(request.url?.slice(1)), 7)),
  );
  const { own, page, host } = await startServer({ 'zelvora.example': await listen(shop) });
  const { platform, port: phone } = openPage(own, page);
  const { body } = await platform.http.send({ url: 'https://zelvora.example/700000' });
  let bytes = 0;
  for await (const piece of body) bytes += piece.length;
  expect(bytes).toBe(700_000);
  await host.device.change({ state: 'inactive' });
  expect(platform.device.state).toBe('inactive');

  // A long body waits at an address of its own, once.
  const url = 'https://zelvora.example/3000000';
  const { address } = await phone.remote.http.send({
    transfer: 99,
    method: 'GET',
    url,
    headers: [],
    body: null,
    reads: true,
  });
  const fetched = await askLikeABrowser(`${own}${address}`);
  expect((await fetched.bytes()).length).toBe(3_000_000);
  expect((await askLikeABrowser(`${own}${address}`)).status).toBe(404);
});

test('a long download fails when the connection breaks right after its head', async () => {
  const shop = createServer((_, response) => {
    response.writeHead(200, { 'Content-Length': 3_000_000 });
    response.write(Buffer.alloc(1000));
  });
  const { own, page, host } = await startServer({ 'zelvora.example': await listen(shop) });
  const { platform } = openPage(own, page);
  const file = join(platform.files.directories.cache, 'long');
  const download = platform.http.download({ url: 'https://zelvora.example/' }, file, {
    accept: async () => {
      shop.closeAllConnections();
      await expect.poll(() => Object.keys(host.network.agent.sockets)).toEqual([]);
    },
  });
  await expect(download).rejects.toThrow(ConnectionError);
});

test('long preferences stay out of the page and are there all the same', async () => {
  const { host, server, own } = await startServer();
  const long = 'متن بلند '.repeat(1000);
  const { set } = host.stores.preferencesService();
  await set({ key: 'a/ب', value: long });
  await set({ key: 'b', value: Array(1000).fill('list') });
  await set({ key: 'c', value: long });
  await set({ key: 'd', value: long });
  const page = JSON.parse(server.pageDocument()) as PageDocument;
  expect(page.preferences.map(([key, value]) => [key, value === null])).toEqual([
    ['a/ب', true],
    ['b', false],
    ['c', true],
    ['d', true],
  ]);
  const address = `${own}${page.textPath}${encodeURIComponent('a/ب')}`;
  expect((await askLikeABrowser(address)).status).toBe(403);
  const headers = { Authorization: `Bearer ${page.socket?.token}` };
  expect(await (await askLikeABrowser(address, { headers })).text()).toBe(long);
  expect((await askLikeABrowser(`${own}${page.textPath}%zz`, { headers })).status).toBe(400);

  const { preferences } = openPage(own, page);
  await preferences.setString('c', 'new');
  await host.stores.preferencesService().remove('d');
  expect(await preferences.loadString('a/ب')).toBe(long);
  await preferences.fetchTexts();
  expect([preferences.getString('a/ب'), preferences.getString('c')]).toEqual([long, 'new']);
  expect(preferences.keys()).toEqual(['a/ب', 'b', 'c']);
});

test('nobody else gets through the door', async () => {
  const { own, port, page, server } = await startServer();
  const { path, token } = page.socket ?? { path: '', token: '' };
  const strangers: Record<string, { path?: string; protocols?: string[]; headers: Record<string, string> }> =
    {
      'a wrong token': { protocols: ['zelvora-host', `${token.slice(1)}0`], headers: { Origin: own } },
      'no token': { protocols: ['zelvora-host'], headers: { Origin: own } },
      'another page': { headers: { Origin: 'https://elsewhere.example' } },
      'a page on another port': { headers: { Origin: 'http://127.0.0.1:1' } },
      'no page at all': { headers: {} },
      'another name for this machine': {
        headers: { Origin: `http://evil.example:${port}`, Host: `evil.example:${port}` },
      },
      // Under this name others get the cookies, too.
      'the common name': { headers: { Origin: `http://127.0.0.1:${port}`, Host: `127.0.0.1:${port}` } },
      'another path': { path: '/elsewhere', headers: { Origin: own } },
    };
  for (const [who, stranger] of Object.entries(strangers)) {
    const protocols = stranger.protocols ?? ['zelvora-host', token];
    const socket = new Socket(`ws://127.0.0.1:${port}${stranger.path ?? path}`, protocols, {
      headers: { ...likeABrowser(own).headers, ...stranger.headers },
    });
    const [error] = await once(socket, 'error');
    expect(`${who}: ${error.message}`).toBe(`${who}: Unexpected server response: 403`);
  }

  const command = { method: 'POST', body: '["set","dark","on"]' };
  const commands = `http://127.0.0.1:${port}/host-command`;
  expect((await fetch(commands, command)).status).toBe(403);
  const { secret } = server.door;
  expect(await sendCommand({ port, secret }, ['help'])).toContain('link ADDRESS');
  const foreign = { ...command, headers: { Authorization: `Bearer ${secret}`, Origin: own } };
  expect((await fetch(commands, foreign)).status).toBe(403);
});

test('another page may lead here, and can neither take nor start anything', async () => {
  const { port, server } = await startServer();
  const { search: key, host, pathname: place } = new URL(server.address());
  const statuses = async (mode: string, site = 'cross-site') => {
    const headers = { Host: host, 'Sec-Fetch-Site': site, 'Sec-Fetch-Mode': mode };
    const paths = ['', 'showcase.html', '__open-in-editor', '__open-in-editor/a.html'];
    // `fetch` keeps these headers to itself.
    const ask = (path: string) =>
      new Promise((resolve) =>
        get({ host: '127.0.0.1', port, path: place + path + key, headers, agent: false }, (answer) =>
          resolve(answer.resume().statusCode),
        ),
      );
    return Promise.all(paths.map(ask));
  };
  expect(await statuses('navigate')).toEqual([200, 200, 403, 403]);
  expect(await statuses('no-cors')).toEqual([403, 403, 403, 403]);
  expect(await statuses('no-cors', 'same-site')).toEqual([403, 403, 403, 403]);
});

test('the cookie with the key belongs to a name that no other page of this machine has', async () => {
  const { port, server, host } = await startServer();
  const { hostname, search } = new URL(server.address());
  expect(hostname).toMatch(/^[0-9a-f]{32}\.localhost$/);
  const common = await fetch(`http://127.0.0.1:${port}/${search}`);
  expect([common.status, common.headers.getSetCookie()]).toEqual([403, []]);
  // One notice for each connection.
  expect(common.headers.get('connection')).toBe('close');
  expect(await common.text()).toContain('.localhost');
  const other = new HostServer(
    new Host({ folder: join(host.folder.path, 'other') }),
    () => undefined,
    async () => '',
  );
  expect(other.door.name).not.toBe(server.door.name);
});

test('a window shows in its frames only what its own host hands it', async () => {
  const { server } = await startServer();
  const rules = (await askLikeABrowser(server.address())).headers.get('content-security-policy');
  expect(rules).toMatch(/frame-src http:\/\/\*\.localhost:[1-9][0-9]*$/);
});

test('nobody else can wait for the page where a browser looks first', async () => {
  /** Why somebody cannot listen there; nothing when he can. */
  const takeOtherAddress = (port: number) =>
    new Promise<string | undefined>((resolve) => {
      const stranger = createServer().on('error', ({ code }: NodeJS.ErrnoException) => resolve(code));
      stranger.listen(port, '::1', () => resolve(undefined));
      atEnd(() => stranger.close());
    });
  const { port, server } = await startServer();
  expect(await takeOtherAddress(port)).toBeDefined();
  await server.close();
  if ((await takeOtherAddress(port)) === undefined)
    await expect(server.listen(port)).rejects.toThrow('EADDRINUSE');
});

test('only a browser that was opened with the key gets the page and its files', async () => {
  const { own, server, host } = await startServer();
  const { search, pathname: place } = new URL(server.address());
  const opened = await askLikeABrowser(server.address('showcase.html'));
  expect(opened.status).toBe(200);
  const [cookie = '', ...rules] = opened.headers.getSetCookie().join().split('; ');
  expect(rules).toEqual([`Path=${place}`, 'HttpOnly', 'SameSite=Strict']);

  const statusOf = async (path: string, cookie = '') =>
    (await askLikeABrowser(own + path, { headers: { Cookie: cookie } })).status;
  expect(await statusOf(`${place}app/main.tsx`, `other=1; ${cookie}`)).toBe(200);
  expect(await statusOf(place, cookie)).toBe(200);
  const wrong = cookie.replace(/.$/, (end) => (end === '0' ? '1' : '0'));
  for (const refused of [
    statusOf(place),
    statusOf(place, wrong),
    statusOf(place + search.slice(0, -1)),
    statusOf(`${place}?key=`),
    statusOf(`${place}app/main.tsx${search}`),
    // A foreign port of this name gets the cookie only where it asks for the very place.
    statusOf('/', cookie),
    statusOf('/app/main.tsx', cookie),
    statusOf(
      place.replace(/[0-9a-f]/, (first) => (first === '0' ? '1' : '0')),
      cookie,
    ),
    statusOf(`/${search}`),
  ]) {
    expect(await refused).toBe(403);
  }
  expect(await (await askLikeABrowser(own)).text()).toContain('<code>npm start</code>');

  expect(statSync(join(host.folder.path, 'door.key')).mode & 0o777).toBe(0o600);
});

test('an open page finds its host again after a restart, and nobody else learns how to come in', async () => {
  const { own, port, page, server, host } = await startServer();
  const { acquaintance } = page.socket ?? {};
  if (!acquaintance) throw new Error('The page knows nothing of its host');
  vi.stubGlobal('fetch', askLikeABrowser);
  atEnd(() => vi.unstubAllGlobals());
  const former = server.address();
  await server.close();
  expect(await findHost(acquaintance, own)).toBeUndefined();

  const next = new HostServer(
    host,
    (_, response) => response.end('page'),
    async () => '',
  );
  atEnd(() => next.close());
  await next.listen(port);
  const found = await findHost(acquaintance, own);
  expect(found).toBe(next.address());
  expect(found).not.toBe(former);
  expect(await (await askLikeABrowser(found ?? '')).text()).toBe('page');
  const formerCookie = { Cookie: server.door.cookie.split(';')[0] ?? '' };
  expect((await askLikeABrowser((found ?? '').replace(/\?.*/, ''), { headers: formerCookie })).status).toBe(
    403,
  );

  // Whoever has taken the former port can only pass the question on.
  const stranger = createServer(async ({ url = '' }, response) => {
    response.end(await (await askLikeABrowser(new URL(url, found).href)).text());
  });
  const elsewhere = own.replace(/[0-9]+$/, String(await listen(stranger)));
  expect(await findHost(acquaintance, elsewhere)).toBeUndefined();
});

test('a newer page ends the older one, which can no longer write; one in the background stays', async () => {
  const { own, page, host } = await startServer();
  const older = openPage(own, page);
  await older.preferences.setInt('count', 1);
  const worker = openPage(own, page, page.socket?.filesPath).platform;
  const file = join(page.directories.support, 'note');
  await worker.files.write(file, Buffer.from('text'));
  const background = openPage(own, page, page.socket?.sidePath);
  await background.preferences.setInt('side', 1);
  const newer = openPage(own, page);
  expect(await newer.preferences.setInt('count', 2)).toBe(true);

  const [code] = await older.closed;
  expect(code).toBe(takenOver);
  expect(await older.preferences.setInt('count', 1)).toBe(false);
  await expect(worker.files.append(file, Buffer.from('more'))).rejects.toThrow(ConnectionError);
  expect(await background.preferences.setInt('side', 2)).toBe(true);
  expect(host.pageStart().preferences).toEqual([
    ['count', 2],
    ['side', 2],
  ]);
});

test('a worker reaches the files of its page, and nothing else', async () => {
  const { own, page } = await startServer();
  const shopper = openPage(own, page);
  const worker = openPage(own, page, page.socket?.filesPath).platform;
  const file = join(page.directories.support, 'note');
  await worker.files.write(file, Buffer.from('text'));
  expect(await shopper.platform.files.length(file)).toBe(4);
  await expect(worker.secureStore.readAll()).rejects.toThrow(NoHandlerError);
});

test('a killed host has lost nothing that it acknowledged', async () => {
  const folder = temporaryFolder();
  const words = ['main.ts', '--real-shop', '--no-open', '--port', '0', '--data', folder];
  const child = spawn(process.execPath, words, {
    cwd: import.meta.dirname,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  atEnd(() => child.kill('SIGKILL'));
  const [address] = (await once(createInterface(child.stdout), 'line')) as [string];
  const html = await (await askLikeABrowser(address)).text();
  const [, json = ''] = /id="page-start">(.*?)<\/script>/.exec(html) ?? [];
  const page = openPage(new URL(address).origin, JSON.parse(json));
  const { preferences, secureStore, files } = page.platform;

  const acknowledged = { preference: 0, secret: 0, file: 0 };
  const file = join(files.directories.support, 'list.json');
  const writeAll = (n: number) => [
    preferences.setInt('count', n).then((isStored) => {
      if (isStored) acknowledged.preference = n;
    }),
    secureStore.write('count', `${n}`).then(() => {
      acknowledged.secret = n;
    }),
    files.write(file, new Uint8Array(100_000).fill(n)).then(() => {
      acknowledged.file = n;
    }),
  ];
  await Promise.all(writeAll(1));
  const writing = writeAll(2);
  await Promise.race(writing); // the others are under way
  child.kill('SIGKILL');
  await Promise.allSettled(writing);

  const { platform } = start({ folder });
  // The very last write may be stored although its answer was lost.
  const oneOf = (n: number) => [n, n + 1];
  expect(oneOf(acknowledged.preference)).toContain(platform.preferences.getInt('count'));
  expect(oneOf(acknowledged.secret)).toContain(Number(await platform.secureStore.read('count')));
  const bytes = await platform.files.read(file);
  expect(oneOf(acknowledged.file)).toContain(bytes[0]);
  expect(bytes.length).toBe(100_000);
  expect(new Set(bytes).size).toBe(1);
});

test("the phone's notifications lie on a page of their own, for whoever holds the key", async () => {
  const { host, server } = await startServer();
  const { notifications } = host;
  const binding = { id: 'binding-0123456789', expiresAt: Date.now() + 3_600_000 };
  notifications.keep({ permission: 1, registered: true, binding });
  const payload = { event_id: 'wp-panel:41', binding_id: binding.id, kind: 'order.updated' };
  await notifications.receive(notifications.kept.installationId, {
    ...payload,
    binding_id: 'of-somebody-else',
  });
  expect(notifications.shown).toEqual([]);
  await notifications.receive(notifications.kept.installationId, payload);

  const page = await askLikeABrowser(server.address(notificationsPage));
  expect(await page.text()).toContain('value="wp-panel:41"');
  const tap = (cookie: string) =>
    askLikeABrowser(new URL('tap.html', server.address()).href, {
      method: 'POST',
      headers: { cookie },
      body: `${new URLSearchParams({ id: 'wp-panel:41' })}`,
    });
  expect([(await tap('')).status, notifications.shown.length]).toEqual([403, 1]);
  const cookie = page.headers.get('set-cookie')?.split(';')[0] ?? '';
  expect([(await tap(cookie)).status, notifications.shown.length]).toEqual([303, 0]);
  expect(notifications.takeOpenedOrder(binding.id)).toEqual(payload);
  expect(notifications.claim(binding.id, payload.event_id)).toBe(false); // she need not be told once more
});

test('the phone lists no orders of whoever has signed out, or was signed in before', async () => {
  const { host } = await startServer();
  const { notifications } = host;
  const expiresAt = Date.now() + 3_600_000;
  notifications.keep({ permission: 1, registered: true, topics: [topics.stories] });
  const receive = (id: string, binding: string) => {
    const payload = { event_id: id, binding_id: binding, kind: 'order.updated' };
    return notifications.receive(notifications.kept.installationId, payload);
  };
  const shown = () => notifications.shown.map(({ id }) => id);
  await notifications.receiveStory('story');
  notifications.bind('first', expiresAt);
  await receive('order-1', 'first');
  notifications.bind('first', expiresAt);
  expect(shown()).toEqual(['order-1', 'story']);
  notifications.bind('second', expiresAt);
  expect(shown()).toEqual(['story']);
  await receive('order-2', 'second');
  notifications.clearBinding();
  expect(shown()).toEqual(['story']);
});
