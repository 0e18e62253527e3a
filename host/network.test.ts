/*
 * Tests the platform's requests, downloads, websockets and proxy against real servers on this
 * machine. `serve` starts a shop with the handler it is given, and what is sent to zelvora.example
 * arrives there, while other names fail with a ConnectionError. The handlers note what they saw or
 * cut connections on purpose, and the tests compare that with what the caller got. Several tests
 * build on their own earlier steps, such as a kept connection, the content of a file or a running
 * count, so the order of calls within them matters.
 */
import { createServer, type IncomingMessage } from 'node:http';
import { connect } from 'node:net';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { WebSocketServer } from 'ws';
import { ConnectionError } from '../app/base/errors.ts';
import { HostError } from '../app/platform/platform.ts';
import { all, listen, serve, text } from './test-scene.testing.ts';

/**
 * The limit handed over with each websocket: a message of exactly 1000 still passes, one of 1001
 * ends the connection.
 */
const mostBytes = 1000;

test('a request reaches the shop as it was given, and its answer comes back as it was sent', async () => {
  let seen: IncomingMessage | undefined;
  const { platform } = await serve((request, response) => {
    seen = request;
    // A list of pairs sends Set-Cookie as two separate lines; the caller finds them joined as
    // "a=1, b=2".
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
  // Parsing the address with `URL` would make /b? of this path, so the shop must get the text as
  // the caller wrote it, down to the empty query.
  expect(seen?.url).toBe('/a/../b?');
  // The whole raw list is compared, so order and spelling count, and one header more would fail
  // the test.
  expect(seen?.rawHeaders).toEqual([
    ...['Host', 'zelvora.example', 'Accept-Encoding', 'gzip, br'],
    ...Object.entries(headers).flat(),
  ]);

  // The shop packs its answer whatever is asked. A caller that names an encoding itself gets those
  // bytes as they came, while the first request got them unpacked.
  const raw = await platform.http.send({
    url: 'https://zelvora.example/',
    headers: { 'Accept-Encoding': 'identity' },
  });
  expect(Buffer.concat(await all(raw.body))).toEqual(gzipSync('بعداً'));
  await expect(platform.http.send({ url: 'https://other.example/' })).rejects.toThrow(ConnectionError);
});

test.each(['POST', 'PATCH', 'DELETE'])('what goes with a %s arrives', async (method) => {
  const { platform } = await serve((request, response) => void request.pipe(response));
  // The empty body is a case of its own: the echo has to end without a single byte.
  for (const body of ['{"a":"ب"}', '']) {
    const answer = await platform.http.send({ method, url: 'https://zelvora.example/', body });
    expect(await text(answer.body)).toBe(body);
  }
});

test('a kept connection that the shop has just closed is no lost network', async () => {
  const asked: string[] = [];
  const { platform } = await serve((request, response) => {
    asked.push(`${request.method}`);
    // `kept` is declared further down. That works because the handler first runs when a request
    // comes in, after that line.
    const isKept = kept.has(request.socket);
    kept.add(request.socket);
    if (isKept) request.socket.destroy();
    else response.end('ok');
  });
  const kept = new Set<unknown>();
  const ask = async (method: string) =>
    text((await platform.http.send({ method, url: 'https://zelvora.example/' })).body);
  expect([await ask('GET'), await ask('GET')]).toEqual(['ok', 'ok']);
  // Two calls make three requests: the second GET is cut off on the kept connection and repeated
  // on a fresh one. That one is now kept in turn, so the POST below is cut off as well.
  expect(asked).toEqual(['GET', 'GET', 'GET']);
  // What changes something at the shop may have done so: only the application knows how to ask again.
  await expect(ask('POST')).rejects.toThrow(ConnectionError);
  expect(asked.slice(3)).toEqual(['POST']);
});

test("a header that can't be sent leaves no open connection behind", async () => {
  const { platform, server } = await serve((_, response) => response.end('ok'));
  let connections = 0;
  server.on('connection', () => connections++);
  const ask = (headers: Record<string, string>) =>
    platform.http.send({ url: 'https://zelvora.example/', headers });
  // Neither a space in a header's name nor a line break in its value is allowed, so these two have
  // to fail on the caller's side.
  await expect(ask({ 'a name': 'x' })).rejects.toThrow();
  await expect(ask({ name: 'a\nb' })).rejects.toThrow();
  await text((await ask({ name: 'x' })).body);
  expect(connections).toBe(1);
});

test('a slow page slows the sender, and leaving or aborting ends the transfer', async () => {
  let sent = 0;
  // Replaced before the second transfer. The handler looks the variable up only when an answer
  // closes, so it resolves whichever promise is current.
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
    // Leaving the loop ends the iterator, and that alone has to close the transfer: the wait for
    // `closed` would otherwise never finish.
    if (taken > 1e6) break;
    await new Promise((resolve) => setTimeout(resolve, 1));
  }
  await closed.promise;
  expect(sent).toBeLessThan(taken + 16e6);

  closed = Promise.withResolvers();
  const stop = new AbortController();
  const next = await platform.http.send({ url, signal: stop.signal });
  // Reading starts before the abort, so the error comes out of the body. The last line covers the
  // other case, a signal that was aborted before `send`.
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
  // Writing starts at offset 2, so "wh" stays and "part" follows it; `written` counts the four new
  // bytes, not the length of the file.
  expect(await load('/', { Range: 'bytes=2-' }, { offset: 2 })).toMatchObject({ status: 206, written: 4 });
  expect(await content()).toBe('whpart');
  expect(await load('/gone')).toMatchObject({ status: 404, written: 0 });
  // A rejection by `accept` must come before the file is touched: it still holds "whpart"
  // afterwards.
  await expect(load('/', {}, { accept: () => Promise.reject(new Error('no')) })).rejects.toThrow('no');
  expect(await content()).toBe('whpart');
  await expect(load('/', {}, { limit: 4 })).rejects.toMatchObject({ code: 'too_long' });
  // No Range is asked for, so the answer is 200 with everything. The offset of 3 then has to be
  // ignored, or the file would hold old bytes before "whole".
  expect(await load('/', {}, { offset: 3 })).toMatchObject({ written: 5 });
  expect(await content()).toBe('whole');
});

test('a download that was ended has let go of its file', async () => {
  const { platform } = await serve((_, response) => {
    const more = () => {
      while (!response.destroyed && response.write(Buffer.alloc(65_536)));
    };
    response.on('drain', more);
    more();
  });
  const path = `${platform.files.directories.support}/endless`;
  const stop = new AbortController();
  const request = { url: 'https://zelvora.example/', signal: stop.signal };
  // Aborting from the progress report hits a download that is already under way.
  const ended = platform.http.download(request, path, { progress: () => stop.abort() });
  await expect(ended).rejects.toMatchObject({ aborted: true });
  const length = await platform.files.length(path);
  // Time for a write that is still going on to show itself as a growing file.
  await new Promise((resolve) => setTimeout(resolve, 30));
  expect(await platform.files.length(path)).toBe(length);
});

test('a websocket reports its subprotocol, keeps the order and tells a farewell from a break', async () => {
  const { platform, server } = await serve(() => undefined);
  // Takes the second offer, so "b" can't come from a client that merely repeats its first choice.
  const sockets = new WebSocketServer({ server, handleProtocols: (offered) => [...offered][1] ?? false });
  sockets.on('connection', (socket, request) => {
    socket.on('message', (data, binary) => {
      if (data.toString() === 'bye') socket.close(4001);
      else if (data.toString() === 'break') socket.terminate();
      else socket.send(binary ? data : `${request.headers.authorization} ${data}`);
    });
  });
  const open = (protocols: string[]) =>
    platform.sockets.connect({
      url: 'wss://zelvora.example/live',
      protocols,
      headers: { Authorization: 'Bearer x' },
      mostBytes,
    });
  const first = await open(['a', 'b']);
  expect(first.protocol).toBe('b');
  for (const message of ['1', new Uint8Array([9]), 'bye']) first.send(message);
  expect(await all(first.messages)).toEqual(['Bearer x 1', new Uint8Array([9])]);
  expect(first.closeCode).toBe(4001);

  const second = await open(['a', 'b']);
  second.send('break');
  // A close with a code ends the messages quietly, as above; a connection cut without one has to
  // make them fail.
  await expect(all(second.messages)).rejects.toThrow(ConnectionError);
  await expect(platform.sockets.connect({ url: 'wss://elsewhere.example/', mostBytes })).rejects.toThrow(
    ConnectionError,
  );
});

test('a message that is too long ends its websocket, also when it came packed', async () => {
  const { platform, server } = await serve(() => undefined);
  // With threshold 0 small messages are packed too. A row of 1001 zeros shrinks to a few bytes, so
  // only a limit on the unpacked length can catch it.
  new WebSocketServer({ server, perMessageDeflate: { threshold: 0 } }).on('connection', (socket, { url }) => {
    socket.send('first');
    socket.send('0'.repeat(url === '/long' ? mostBytes + 1 : mostBytes));
    // The long case isn't closed from here, so "broken" has to come from the receiving side.
    if (url !== '/long') socket.close(1000);
  });
  const heard = async (path: string) => {
    const lengths: number[] = [];
    const socket = await platform.sockets.connect({
      url: `wss://zelvora.example/${path}`,
      mostBytes,
      packed: true,
    });
    try {
      for await (const message of socket.messages) lengths.push(message.length);
      return lengths;
    } catch {
      return [...lengths, 'broken'];
    }
  };
  expect([await heard('allowed'), await heard('long')]).toEqual([
    [5, mostBytes],
    [5, 'broken'],
  ]);
});

test('the proxy carries every connection from the moment it is set', async () => {
  const { platform, server, port } = await serve((_, response) => response.end('ok'));
  new WebSocketServer({ server }).on('connection', (socket) => socket.close(1000));
  const carried: string[] = [];
  // Notes the target, opens a connection to it and passes bytes both ways. `head` holds what came
  // right behind the request and has to go first.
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
  const proxyPort = await listen(proxy);

  const ask = async () => text((await platform.http.send({ url: 'https://zelvora.example/' })).body);
  const talk = async (url: string) => all((await platform.sockets.connect({ url, mostBytes })).messages);
  // Goes out directly and may leave a kept connection, which the next request must not use: it has
  // to show up in `carried`.
  expect(await ask()).toBe('ok');
  await platform.http.setProxy(`127.0.0.1:${proxyPort}`);
  expect([await ask(), await talk('wss://zelvora.example/')]).toEqual(['ok', []]);
  expect(carried).toEqual([`127.0.0.1:${port}`, `127.0.0.1:${port}`]);
  // A device beside this one is never spoken to through a proxy.
  await talk(`ws://127.0.0.1:${port}/`);
  await platform.http.setProxy(null);
  await ask();
  // Still the request and the websocket from before: neither the direct websocket nor the request
  // after `null` has added one.
  expect(carried.length).toBe(2);
  await expect(platform.http.setProxy('no port')).rejects.toThrow(HostError);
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
  // The lost order was counted at the shop before its answer vanished, so this one is number 2.
  expect(await order()).toBe('2');
  const open = await platform.http.send({ url: 'https://zelvora.example/stream' });
  const reading = text(open.body);
  // The shop never ends this answer, so the reading can finish only by failing.
  host.network.online = false;
  await expect(reading).rejects.toThrow(ConnectionError);
  await expect(order()).rejects.toThrow(ConnectionError);
  host.network.online = true;
  // Number 3, not 4: the order made while offline never reached the shop.
  expect(await order()).toBe('3');
});
