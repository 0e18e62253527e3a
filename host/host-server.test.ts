import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { expect, test, vi } from 'vitest';
import { WebSocket as Socket } from 'ws';
import { ConnectionError } from '../app/base/errors.ts';
import type { PageDocument } from '../app/platform/page-platform.ts';
import { createPortPlatform } from '../app/platform/port-platform.ts';
import { SocketWire } from '../app/platform/socket-wire.ts';
import { answerCommand } from './commands.ts';
import { Host } from './host.ts';
import { HostServer } from './host-server.ts';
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
  return { host, server, port, page };
}

/** Opens the port as a page in a browser does. */
function openPage(port: number, page: PageDocument): ReturnType<typeof createPortPlatform> {
  const socket = new Socket(
    `ws://127.0.0.1:${port}${page.socket?.path}`,
    ['zelvora-host', `${page.socket?.token}`],
    {
      origin: `http://127.0.0.1:${port}`,
    },
  );
  atEnd(() => socket.terminate());
  return createPortPlatform(new SocketWire(socket as unknown as WebSocket), page);
}

test('a page served from here has the whole phone over its websocket', async () => {
  const shop = createServer((request, response) =>
    response.end(Buffer.alloc(Number(request.url?.slice(1)), 7)),
  );
  const { port, page, host } = await startServer({ 'zelvora.example': await listen(shop) });
  const { platform, port: phone } = openPage(port, page);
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
  });
  const fetched = await fetch(`http://127.0.0.1:${port}${address}`);
  expect((await fetched.bytes()).length).toBe(3_000_000);
  expect((await fetch(`http://127.0.0.1:${port}${address}`)).status).toBe(404);
});

test('a long download fails when the connection breaks right after its head', async () => {
  const shop = createServer((_, response) => {
    response.writeHead(200, { 'Content-Length': 3_000_000 });
    response.write(Buffer.alloc(1000));
  });
  const { port, page, host } = await startServer({ 'zelvora.example': await listen(shop) });
  const { platform } = openPage(port, page);
  const file = join(platform.files.directories.cache, 'long');
  const download = platform.http.download({ url: 'https://zelvora.example/' }, file, {
    accept: async () => {
      shop.closeAllConnections();
      await vi.waitFor(() => expect(Object.keys(host.network.agent.sockets)).toEqual([]));
    },
  });
  await expect(download).rejects.toThrow(ConnectionError);
});

test('long preferences stay out of the page and are there all the same', async () => {
  const { host, server, port } = await startServer();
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
  const address = `http://127.0.0.1:${port}${page.textPath}${encodeURIComponent('a/ب')}`;
  expect((await fetch(address)).status).toBe(403);
  const headers = { Authorization: `Bearer ${page.socket?.token}` };
  expect(await (await fetch(address, { headers })).text()).toBe(long);

  const { preferences, port: phone } = openPage(port, page);
  await preferences.setString('c', 'new');
  await host.stores.preferencesService().remove('d');
  await preferences.fetchTexts(phone.remote.preferences.read);
  expect([preferences.getString('a/ب'), preferences.getString('c')]).toEqual([long, 'new']);
  expect(preferences.keys()).toEqual(['a/ب', 'b', 'c']);
});

test('nobody else gets through the door', async () => {
  const { port, page, server } = await startServer();
  const own = `http://127.0.0.1:${port}`;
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
      'another path': { path: '/elsewhere', headers: { Origin: own } },
    };
  for (const [who, stranger] of Object.entries(strangers)) {
    const protocols = stranger.protocols ?? ['zelvora-host', token];
    const socket = new Socket(`ws://127.0.0.1:${port}${stranger.path ?? path}`, protocols, {
      headers: stranger.headers,
    });
    const [error] = await once(socket, 'error');
    expect(`${who}: ${error.message}`).toBe(`${who}: Unexpected server response: 403`);
  }

  const command = { method: 'POST', body: '["set","dark","on"]' };
  expect((await fetch(`${own}/host-command`, command)).status).toBe(403);
  const { secret } = server.door;
  expect(await sendCommand({ port, secret }, ['help'])).toContain('link ADDRESS');
  const foreign = { ...command, headers: { Authorization: `Bearer ${secret}`, Origin: own } };
  expect((await fetch(`${own}/host-command`, foreign)).status).toBe(403);
});

test('another page may lead here, and can neither take nor start anything', async () => {
  const { port } = await startServer();
  const statuses = async (mode: string) => {
    const headers = { 'Sec-Fetch-Site': 'cross-site', 'Sec-Fetch-Mode': mode };
    const paths = ['/', '/gallery.html?a', '/__open-in-editor?file=a', '/__open-in-editor/a.html?file=a'];
    // `fetch` keeps these headers to itself.
    const ask = (path: string) =>
      new Promise((resolve) =>
        get({ host: '127.0.0.1', port, path, headers, agent: false }, (answer) =>
          resolve(answer.resume().statusCode),
        ),
      );
    return Promise.all(paths.map(ask));
  };
  expect(await statuses('navigate')).toEqual([200, 200, 403, 403]);
  expect(await statuses('no-cors')).toEqual([403, 403, 403, 403]);
});

// Only root can become somebody else, and only Linux tells whose a connection is.
test.runIf(process.getuid?.() === 0 && process.platform === 'linux')(
  'another user of the machine gets nothing, not even the page',
  async () => {
    const { port, server } = await startServer();
    const become = (user: number, script: string) => {
      const words = ['-e', `process.setuid(${user}); ${script}`];
      return text(spawn(process.execPath, words, { stdio: ['ignore', 'pipe', 'inherit'] }).stdout);
    };
    const ask = (user: number) =>
      become(
        user,
        `fetch('http://127.0.0.1:${port}/').then(
          ({ status }) => console.log(status), () => console.log('refused'))`,
      );
    expect([await ask(0), await ask(65_534)]).toEqual(['200\n', 'refused\n']);

    // Who does not wait for the answer could still set something going.
    let asked = 0;
    server.server.on('request', () => asked++);
    await become(
      65_534,
      `const socket = process.getBuiltinModule('node:net').connect(${port}, '127.0.0.1', () =>
        socket.write('GET / HTTP/1.1\\r\\nHost: 127.0.0.1:${port}\\r\\n\\r\\n', () => socket.resetAndDestroy()))`,
    );
    expect([await ask(0), asked]).toEqual(['200\n', 1]);

    // Whoever starts the host through sudo has a browser of her own.
    vi.stubEnv('SUDO_UID', '65534');
    atEnd(() => vi.unstubAllEnvs());
    expect([await ask(65_534), await ask(65_533)]).toEqual(['200\n', 'refused\n']);
  },
);

test('a killed host has lost nothing that it acknowledged', async () => {
  const folder = temporaryFolder();
  const words = ['main.ts', '--real-shop', '--no-open', '--port', '0', '--data', folder];
  const child = spawn(process.execPath, words, {
    cwd: import.meta.dirname,
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  atEnd(() => child.kill('SIGKILL'));
  const [address] = (await once(createInterface(child.stdout), 'line')) as [string];
  const html = await (await fetch(address)).text();
  const [, json = ''] = /id="page-start">(.*?)<\/script>/.exec(html) ?? [];
  const page = openPage(Number(new URL(address).port), JSON.parse(json));
  const { preferences, secureStore, files } = page.platform;

  const acknowledged = { preference: 0, secret: 0, file: 0 };
  const file = join(files.directories.support, 'list.json');
  const writing = Promise.allSettled([
    again(async (n) => {
      if (!(await preferences.setInt('count', n))) throw new Error('The host is gone');
      acknowledged.preference = n;
    }),
    again(async (n) => {
      await secureStore.write('count', `${n}`);
      acknowledged.secret = n;
    }),
    again(async (n) => {
      await files.write(file, new Uint8Array(100_000).fill(n % 256));
      acknowledged.file = n;
    }),
  ]);
  while (acknowledged.file < 5) await new Promise((resolve) => setTimeout(resolve, 5));
  child.kill('SIGKILL');
  await writing;

  const { platform } = start({ folder });
  // The very last write may be stored although its answer was lost.
  const oneOf = (n: number) => [n, n + 1];
  expect(oneOf(acknowledged.preference)).toContain(platform.preferences.getInt('count'));
  expect(oneOf(acknowledged.secret)).toContain(Number(await platform.secureStore.read('count')));
  const bytes = await platform.files.read(file);
  expect(oneOf(acknowledged.file).map((n) => n % 256)).toContain(bytes[0]);
  expect(bytes.length).toBe(100_000);
  expect(new Set(bytes).size).toBe(1);
});

async function again(write: (n: number) => Promise<void>): Promise<never> {
  for (let n = 1; ; n++) await write(n);
}
