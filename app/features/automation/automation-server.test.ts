/*
 * Runs an AutomationServer on a real loopback port and checks who gets in, how frames are answered
 * and when a session ends. Bytes travel through real sockets, while a FakeClock gives the time for
 * the frame window, the command limit and the session's life, so these pass only when a test
 * advances it. `open` starts an enabled server, `ask` writes raw request lines, also malformed
 * ones, and `client` holds a proper connection whose answers are read with `next`.
 */
import { once } from 'node:events';
import { connect } from 'node:net';
import { expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { atEnd, start } from '../../../host/test-scene.testing.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { type AutomationCommand, AutomationServer } from './automation-server.ts';

/**
 * Sixteen characters four times make the 64 lower-case hex digits that `enable` demands.
 */
const token = '0123456789abcdef'.repeat(4);

/**
 * The default command echoes its input, which shows what the server passed on. `enable` begins
 * with `disable`, so `revoked` already holds one entry when this returns.
 */
async function open(onCommand: AutomationCommand = async (method, params) => ({ method, params })) {
  const clock = new FakeClock();
  const { platform } = start();
  const revoked: number[] = [];
  const server = new AutomationServer(onCommand, () => revoked.push(1), platform.loopback, clock);
  const port = await server.enable(token);
  return { clock, server, port, revoked };
}

/** Sends the lines of a request as they stand; gives everything that comes back. */
async function ask(port: number, head: readonly string[]): Promise<string> {
  const socket = connect(port, '127.0.0.1');
  atEnd(() => socket.destroy());
  socket.write(`${head.join('\r\n')}\r\n\r\n`);
  let answer = '';
  for await (const piece of socket) {
    answer += piece;
    // A refusal ends the loop by closing the connection, but an accepted upgrade stays open, so
    // the loop must be left by hand. Leaving it destroys the socket, which also gives the place
    // free again.
    if (answer.startsWith('HTTP/1.1 101')) break;
  }
  return answer;
}

/**
 * `changed` picks a line by its beginning: `Upgrade` finds `Upgrade: websocket`, not the
 * Connection line that merely ends in that word.
 */
const upgrade = [
  'GET /rpc HTTP/1.1',
  'Host: 127.0.0.1',
  `Authorization: Bearer ${token}`,
  'Connection: keep-alive, Upgrade',
  'Upgrade: websocket',
  'Sec-WebSocket-Version: 13',
  'Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==',
];
/** The rightful request with one line replaced, or one more. */
const changed = (line: string, by?: string) =>
  by === undefined ? [...upgrade, line] : upgrade.map((known) => (known.startsWith(line) ? by : known));

async function client(port: number): Promise<WebSocket & { next: () => Promise<unknown> }> {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/rpc`, {
    headers: { authorization: `Bearer ${token}` },
  });
  atEnd(() => socket.terminate());
  // Early answers wait in `answers`, early callers in `waiting`. Both are first in, first out, so
  // the answers are handed out in the order they came.
  const answers: unknown[] = [];
  const waiting: ((answer: unknown) => void)[] = [];
  socket.on('message', (data) => {
    const answer = JSON.parse(String(data));
    const next = waiting.shift();
    if (next) next(answer);
    else answers.push(answer);
  });
  // `once` rejects if the socket reports an error first, so a refused handshake fails here instead
  // of hanging.
  await once(socket, 'open');
  return Object.assign(socket, {
    next: async () => answers.shift() ?? new Promise((resolve) => waiting.push(resolve)),
  });
}

/**
 * Gives the close code. It must be called before the connection closes, because `once` does not
 * see an event that has passed.
 */
const closed = async (socket: WebSocket) => (await once(socket, 'close'))[0];

test('only the rightful request gets in; every other gets the same bare refusal', async () => {
  const { port } = await open();
  // Most entries depart from the rightful request in one line, so a refusal can be put down to
  // that line. With a single argument `changed` appends, which makes the second Authorization
  // header of `two tokens`. The token ends in f, so a final 0 is wrong.
  const refused = {
    'an origin': changed('Origin: null'),
    'an empty origin': changed('ORIGIN:'),
    'another method': changed('GET', 'POST /rpc HTTP/1.1'),
    'a method nobody knows': changed('GET', 'BREW /rpc HTTP/1.1'),
    'a tunnel': changed('GET', 'CONNECT /rpc HTTP/1.1'),
    'a slash at the end': changed('GET', 'GET /rpc/ HTTP/1.1'),
    'a bare question mark': changed('GET', 'GET /rpc? HTTP/1.1'),
    'a query': changed('GET', 'GET /rpc?a=1 HTTP/1.1'),
    'an encoded letter': changed('GET', 'GET /%72pc HTTP/1.1'),
    'no token': changed('Authorization', 'X-Nothing: 1'),
    'a scheme in lower case': changed('Authorization', `Authorization: bearer ${token}`),
    'a token one character short': changed('Authorization', `Authorization: Bearer ${token.slice(1)}`),
    'a wrong last character': changed('Authorization', `Authorization: Bearer ${token.slice(0, -1)}0`),
    'two spaces': changed('Authorization', `Authorization: Bearer  ${token}`),
    'two tokens': changed(`Authorization: Bearer ${token}`),
    'no upgrade': changed('Upgrade', 'X-Nothing: 1'),
    'another upgrade': changed('Upgrade', 'Upgrade: h2c'),
    'a broken key': changed('Sec-WebSocket-Key', 'Sec-WebSocket-Key: short'),
    'a broken subprotocol': changed('Sec-WebSocket-Protocol: ,'),
    'an expectation': changed('GET', 'POST /rpc HTTP/1.1').concat('Expect: tea', 'Content-Length: 4'),
    'no HTTP': ['\u0016\u0003\u0001'],
  };
  // The entire answer is compared, so one extra header or a body that told the cases apart would
  // fail the test.
  const bare = 'HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n';
  const answers = await Promise.all(
    Object.entries(refused).map(async ([name, head]) => [name, await ask(port, head)]),
  );
  expect(Object.fromEntries(answers)).toEqual(
    Object.fromEntries(Object.keys(refused).map((name) => [name, bare])),
  );
  // The way is free all the same, also for a request without a host or with a subprotocol, which is not taken up.
  const granted = await ask(port, changed('Host', 'Sec-WebSocket-Protocol: rpc'));
  expect(granted).toMatch(/^HTTP\/1\.1 101 /);
  expect(granted.toLowerCase()).not.toContain('sec-websocket-protocol');
});

test('a message that is too long ends the connection by its announcement alone', async () => {
  const { port } = await open();
  const socket = connect(port, '127.0.0.1');
  atEnd(() => socket.destroy());
  socket.write(`${upgrade.join('\r\n')}\r\n\r\n`);
  // The answer to the handshake must be taken first; otherwise it would pass for the farewell
  // below.
  await once(socket, 'data');
  const masked = 0x80;
  // A final text frame, masked, with its length in eight bytes: 0x40000000, which is 1 GiB. The
  // last four bytes are the mask, and no payload follows, so the server can judge by the length
  // alone.
  const announced = Buffer.from([0x81, masked | 127, 0, 0, 0, 0, 0x40, 0, 0, 0, 1, 2, 3, 4]);
  socket.write(announced);
  const [farewell] = await once(socket, 'data');
  // 0x88 is a final close frame. Frames from a server are not masked, so the code stands right
  // after the two bytes of the head.
  expect([farewell[0], farewell.readUInt16BE(2)]).toEqual([0x88, 1008]);
});

test('of two upgrades at once one gets in, and the next when that one has left', async () => {
  const { port } = await open();
  const answers = await Promise.all([1, 2, 3].map(() => ask(port, upgrade)));
  // Characters 9 to 11 are the status. Which of the three gets in is open, hence the sorting.
  expect(answers.map((answer) => answer.slice(9, 12)).sort()).toEqual(['101', '403', '403']);
  // The server learns of the departure a little later, and until then a refusal is right, so this
  // asks repeatedly.
  await expect.poll(async () => (await ask(port, upgrade)).slice(9, 12)).toBe('101');
});

test('a slow head keeps nobody out', async () => {
  const { port } = await open();
  const slow = connect(port, '127.0.0.1');
  atEnd(() => slow.destroy());
  // The head breaks off inside a header name. The place is taken only once a request has passed
  // `_admits`, so this one holds nothing.
  slow.write('GET /rpc HTTP/1.1\r\nAuthor');
  const socket = await client(port);
  socket.send('{"method":"getState"}');
  expect(await socket.next()).toMatchObject({ id: null });
});

test('each frame gets one answer, in order, and no failure tells its reason', async () => {
  const { port } = await open(async (method, params) => {
    if (params.fail) throw new Error('Session inactive');
    return { method, params };
  });
  const socket = await client(port);
  const rejected = (id: unknown) => ({ id, error: 'command_rejected' });
  // Missing or null params reach the command as an empty object. An id of the wrong kind, such as
  // 1.5 or [1], is still returned, because `readFrame` notes it before `readCommand` judges it. A
  // frame that does not parse gets null.
  const cases: readonly (readonly [string, JsonObject | ReturnType<typeof rejected>])[] = [
    ['{"id":7,"method":"getState"}', { id: 7, result: { method: 'getState', params: {} } }],
    [
      '{"method":"search","params":{"query":"x"},"id":"a"}',
      { id: 'a', result: { method: 'search', params: { query: 'x' } } },
    ],
    [
      '{"id":null,"method":"navigate","params":null}',
      { id: null, result: { method: 'navigate', params: {} } },
    ],
    ['{"id":1,"method":"search","params":{"fail":true}}', rejected(1)],
    ['{"id":2,"method":"search","params":[]}', rejected(2)],
    ['{"id":3,"method":"search","params":"x"}', rejected(3)],
    ['{"id":4,"method":"reload"}', rejected(4)],
    ['{"id":1.5,"method":"getState"}', rejected(1.5)],
    ['{"id":[1],"method":"getState"}', rejected([1])],
    ['{"id":true,"method":"getState"}', rejected(true)],
    ['{}', rejected(null)],
    ['[]', rejected(null)],
    ['{"id":5', rejected(null)],
  ];
  // All thirteen frames go out before an answer is read, which puts the order to the test. They
  // stay below the twenty of one window.
  for (const [frame] of cases) socket.send(frame);
  for (const [, answer] of cases) expect(await socket.next()).toEqual(answer);
});

test('an answer bears the very id of its request, however long', async () => {
  const { port } = await open(async () => ({}));
  const socket = await client(port);
  // The long id is above 2 to the power of 53, so a detour through a number would change its last
  // digits. The id inside `params` belongs to another object and must not be taken for that of the
  // request.
  const answers = {
    '{"id":1767158400123456789,"method":"getState","params":{"id":5}}':
      '{"id":1767158400123456789,"result":{}}',
    '{"id":1767158400123456789}': '{"id":1767158400123456789,"error":"command_rejected"}',
    '{"method":"getState","params":{"id":5}}': '{"id":null,"result":{}}',
  };
  for (const [request, answer] of Object.entries(answers)) {
    socket.send(request);
    // Read as raw text, since `next` parses the answer and would round the id itself.
    expect(String((await once(socket, 'message'))[0])).toBe(answer);
  }
});

test('4096 bytes and twenty frames a second are the limit', async () => {
  const { port, clock } = await open();
  // Fills up to an exact number of UTF-8 bytes; the 2 stands for the closing quote and brace. The
  // four Persian letters take two bytes each, so 4097 bytes are only 4093 characters, and a limit
  // on characters would let them through.
  const filled = (bytes: number) => {
    const frame = '{"method":"getState","pad":"سلام';
    return `${frame}${'x'.repeat(bytes - Buffer.byteLength(frame) - 2)}"}`;
  };
  let socket = await client(port);
  socket.send(filled(4096));
  expect(await socket.next()).toHaveProperty('result');
  socket.send(filled(4097));
  expect(await closed(socket)).toBe(1008);

  socket = await client(port);
  // A Buffer goes out as a binary frame: the text would be fine, the kind of frame is not.
  socket.send(Buffer.from('{"method":"getState"}'));
  expect(await closed(socket)).toBe(1008);

  socket = await client(port);
  for (const pass of [1, 2]) {
    for (let frame = 0; frame < 20; frame++) socket.send('{"method":"getState"}');
    for (let frame = 0; frame < 20; frame++) expect(await socket.next()).toHaveProperty('result');
    // After exactly 1000 ms the next frame opens a new window, so twenty more pass. The answers
    // are read first, so that the earlier frames are counted before time moves.
    if (pass === 1) await clock.advance(1000);
  }
  // At 999 ms the second window still stands with its twenty frames, so the next one is the 21st
  // and ends the connection.
  await clock.advance(999);
  for (let frame = 0; frame < 500; frame++) socket.send('{"method":"getState"}');
  expect(await closed(socket)).toBe(1008);
});

test('a command that takes too long is rejected, and its late result is not told', async () => {
  let finish: (result: JsonObject) => void = () => undefined;
  const { port, clock } = await open((method) =>
    method === 'search' ? new Promise((resolve) => (finish = resolve)) : Promise.resolve({ method }),
  );
  const socket = await client(port);
  socket.send('{"id":1,"method":"search"}');
  // The two timers are the session's life and the command's limit. If the clock moved before the
  // second was set, the limit would start too late.
  await expect.poll(() => clock.pending).toBe(2);
  await clock.advance(40_000);
  expect(await socket.next()).toEqual({ id: 1, error: 'command_rejected' });
  finish({ late: true });
  // Had the late result been sent, it would arrive ahead of this answer and fail the comparison.
  socket.send('{"id":2,"method":"getState"}');
  expect(await socket.next()).toEqual({ id: 2, result: { method: 'getState' } });
});

test('a session ends with its time, with the next one, or when the phone says so', async () => {
  const { server, port, clock, revoked } = await open();
  let socket = await client(port);
  let end = closed(socket);
  for (const wrong of ['', token.slice(1), `${token}a`, token.toUpperCase(), `${token}\n`]) {
    await expect(server.enable(wrong)).rejects.toThrow('Invalid local session');
  }
  // A malformed token is rejected before `enable` calls `disable`, so the running session goes on
  // and nothing is revoked.
  expect(revoked).toHaveLength(1);
  const next = await server.enable(token);
  expect([await end, revoked.length, next === port]).toEqual([1001, 2, false]);
  await expect(ask(port, upgrade)).rejects.toThrow('ECONNREFUSED');

  socket = await client(next);
  end = closed(socket);
  // The life is 600,000 ms from `enable`: one millisecond earlier nothing has ended.
  await clock.advance(599_999);
  expect(revoked).toHaveLength(2);
  await clock.advance(1);
  expect([await end, revoked.length]).toEqual([1001, 3]);
  await server.disable();
  await expect(ask(next, upgrade)).rejects.toThrow('ECONNREFUSED');
});

test('whoever closes the door while it is being opened has the last word', async () => {
  const { server } = await open();
  // Not awaited on purpose: `enable` is still waiting for the former session to end when `disable`
  // overtakes it.
  const opening = server.enable(token);
  const disabled = server.disable();
  await expect(opening).rejects.toThrow('Local session revoked');
  await disabled;
  // The second `enable` begins by disabling, which makes the first one stale; `allSettled` keeps
  // both outcomes.
  const [first, second] = await Promise.allSettled([server.enable(token), server.enable(token)]);
  expect([first.status, second.status]).toEqual(['rejected', 'fulfilled']);
});
