/*
 * Runs PublicSession over real local sockets, against either a PeerApplication that knows the
 * protocol or a bare WebSocket whose messages each test writes itself. The scene helper builds an
 * idle session with a fake clock and records its statuses; the paired helper goes on until both
 * sides have proved the key. Session timers move only when a test advances that clock, whereas
 * socket events take real time and are awaited or polled. Sockets and peers are handed to atEnd
 * for closing.
 */
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { request } from 'node:http';
import { connect } from 'node:net';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { WebSocket } from 'ws';
import { answerCommand } from '../../../host/commands.ts';
import { PeerApplication } from '../../../host/peer-application.ts';
import { atEnd, start } from '../../../host/test-scene.testing.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { productIdUrl } from '../links/page-paths.ts';
import { readPeerFrame } from './peer-frame.ts';
import { type OnOffer, PublicSession } from './public-session.ts';

/**
 * Sixteen characters twice give the 32 lower-case hexadecimal digits that start demands.
 */
const key = '0123456789abcdef'.repeat(2);

/**
 * Nothing is started here, so a test can watch the statuses from the very first one. By default
 * each offer is accepted.
 */
function scene(onOffer: OnOffer = async () => true) {
  const clock = new FakeClock();
  const { platform, host } = start();
  const statuses: string[] = [];
  const session = new PublicSession(onOffer, (status) => statuses.push(status), platform, clock);
  const peer = (peerKey = key) => {
    const application = new PeerApplication(peerKey);
    atEnd(() => application.close());
    return application;
  };
  return { clock, host, statuses, session, peer };
}

/** A session whose other side is there and has shown that it knows the key. */
async function paired({
  allowSettings = true,
  onOffer,
}: {
  allowSettings?: boolean;
  onOffer?: OnOffer;
} = {}) {
  const all = scene(onOffer);
  // Without a port the session is the host, and its port is known once start has resolved. The
  // peer can therefore join only after this line.
  await all.session.start(key, undefined, allowSettings);
  const peer = all.peer();
  await peer.join(all.session.port ?? 0);
  await peer.ready;
  return { ...all, peer };
}

/** The other side by hand: it says exactly what the test says. */
async function stranger(port: number | undefined) {
  const socket = new WebSocket(`ws://127.0.0.1:${port}/zelvora/product`);
  atEnd(() => socket.terminate());
  const [data] = await once(socket, 'message');
  // Listened for before the test sends anything, because a close that had already happened would
  // never be reported to a later listener.
  const closed = once(socket, 'close');
  return { socket, challenge: JSON.parse(String(data)) as JsonObject, closed };
}

test('the proofs are what the makers of other applications read about', () => {
  // The document's examples must use this key and nonces of 32 times A and 32 times B. The global
  // match collects each proof in the text, so exactly two may stand there, the peer's first.
  const document = readFileSync(join(import.meta.dirname, '../../../docs/pairing.md'), 'utf8');
  const proofs = ['peer', 'application'].map((role) =>
    PublicSession.proof(key, role, 'A'.repeat(32), 'B'.repeat(32)),
  );
  expect(document.match(/"proof":"[0-9a-f]{64}"/g)).toEqual(proofs.map((proof) => `"proof":"${proof}"`));
  expect(document).toContain(productIdUrl('1234').toString());
  // An id has 1 to 15 ASCII digits and no leading zero. The line break fails because $ without the
  // m flag matches only at the very end, and the Persian digit because [0-9] covers ASCII alone.
  expect(
    ['1', '999999999999999', '0', '0123', '1234567890123456', '1\n', '۱'].map(PublicSession.validId),
  ).toEqual([true, true, false, false, false, false, false]);
});

test.each(['host', 'client'])('as a %s it pairs and passes products both ways', async (mode) => {
  const offers: unknown[] = [];
  // The third argument, the validity check, is cut off so that offers compare as plain pairs. push
  // returns the new length, which is above zero, so each offer is accepted.
  const { session, statuses, peer, host } = scene(async (...offer) => offers.push(offer.slice(0, 2)) > 0);
  host.network.setProxy('127.0.0.1:1'); // what stays on the phone passes by every proxy,
  host.network.online = false; // and needs no reception
  const other = peer();
  expect(session.sendProduct('42')).toBe(false);
  if (mode === 'host') {
    await session.start(key, undefined, false);
    await other.join(session.port ?? 0);
  } else await session.start(key, await other.listen(), false);
  await other.ready;
  // Only a host reports waiting, once its server listens; a client goes straight from starting to
  // connected.
  expect(statuses).toEqual(
    mode === 'host' ? ['starting', 'waiting', 'connected'] : ['starting', 'connected'],
  );
  expect([session.sendProduct('42'), session.sendProduct('042')]).toEqual([true, false]);
  expect(await other.ask({ op: 'product', product_id: '77' })).toBe('accepted');
  expect(offers).toEqual([['product', '77']]);
  expect(other.events).toEqual([
    { event: 'product', product_id: '42', url: 'https://app.zelvora.example/product/id/42/' },
  ]);
  session.stop();
  expect([session.active, session.port, session.sendProduct('42'), statuses.at(-1)]).toEqual([
    false,
    undefined,
    false,
    'closed',
  ]);
  expect(await other.ask({ op: 'ping' })).toBe('closed');
});

// Both strangers connect before the session does: one never speaks, the other plays this
// application's part with a made-up proof and is closed. The real session must still be able to
// pair on the same port afterwards.
test('strangers who come to the other application first do not keep ours away', async () => {
  const { session, peer } = scene();
  const other = peer();
  const port = await other.listen();
  const silent = new WebSocket(`ws://127.0.0.1:${port}/zelvora/product`);
  await once(silent, 'open');
  const liar = new WebSocket(`ws://127.0.0.1:${port}/zelvora/product`);
  await once(liar, 'open');
  liar.send(JSON.stringify({ event: 'challenge', nonce: 'n'.repeat(32) }));
  await once(liar, 'message');
  liar.send(JSON.stringify({ event: 'ready', proof: '0'.repeat(64), settings: true }));
  await once(liar, 'close');
  await session.start(key, port, false);
  await other.ready;
  expect(await other.ask({ op: 'ping' })).toBe('pong');
});

// The command prints a port and a key, and the session joins as a client. start resolves before
// the handshake is over, hence the poll. The ping is answered by the session itself and never
// reaches the offer callback, so only the product is recorded.
test('the developer can be the other application', async () => {
  const offers: unknown[] = [];
  const { session, host } = scene(async (kind, value) => offers.push([kind, value]) > 0);
  const answer = await answerCommand(host, ['pair', '{"op":"ping"}', '{"op":"product","product_id":"42"}']);
  const [, port, otherKey = ''] = /^Port ([0-9]+)\nKey (.*)$/.exec(answer) ?? [];
  await session.start(otherKey, Number(port), false);
  await expect.poll(() => offers).toEqual([['product', '42']]);
});

test('a wrong key or port starts nothing, and where nobody answers the session ends', async () => {
  const { session, statuses, peer } = scene();
  // Empty, one digit short, upper case, and followed by a line break: the key is checked as a
  // whole, with no trimming or case folding.
  for (const wrong of ['', key.slice(1), key.toUpperCase(), `${key}\n`]) {
    await expect(session.start(wrong, undefined, false)).rejects.toThrow('invalid_pairing');
  }
  for (const port of [0, 1023, 65_536, 2000.5]) {
    await expect(session.start(key, port, false)).rejects.toThrow('invalid_pairing');
  }
  // The arguments are checked before the first status is reported, so a refused start leaves no
  // trace.
  expect(statuses).toEqual([]);
  // Listening and closing at once yields a port number on which nobody answers any more.
  const gone = peer();
  const port = await gone.listen();
  gone.close();
  await expect(session.start(key, port, false)).rejects.toThrow('connection_unavailable');
  expect(statuses).toEqual(['starting', 'closed']);
  // A failed connection has stopped the session, so it can be started again. A second start while
  // it is active is refused and leaves the running one untouched.
  await session.start(key, undefined, false);
  await expect(session.start(key, undefined, false)).rejects.toThrow('invalid_pairing');
  expect(session.active).toBe(true);
});

test('a host that never finishes its greeting is given up after seven seconds', async () => {
  const { session, clock, statuses } = scene();
  const { createServer } = await import('node:net');
  // It accepts the TCP connection but never answers the WebSocket upgrade, so only the session's
  // time limit can end the attempt.
  const silent = createServer(() => undefined).listen(0, '127.0.0.1');
  atEnd(() => silent.close());
  await once(silent, 'listening');
  const starting = session.start(key, (silent.address() as { port: number }).port, false);
  // The expectation is attached before the clock moves, so that the rejection finds a handler when
  // it comes.
  const failed = expect(starting).rejects.toThrow('connection_unavailable');
  await once(silent, 'connection');
  await clock.advance(7000);
  await failed;
  expect(statuses).toEqual(['starting', 'closed']);
});

test('only the rightful request gets in, and only the first', async () => {
  const { session, peer } = scene();
  await session.start(key, undefined, false);
  const { port = 0 } = session;
  // A complete, rightful request. Each refused case below changes one thing in it, so the refusal
  // can be put down to that change.
  const upgrade = {
    Host: `127.0.0.1:${port}`,
    Connection: 'Upgrade',
    Upgrade: 'websocket',
    'Sec-WebSocket-Version': '13',
    'Sec-WebSocket-Key': 'dGhlIHNhbXBsZSBub25jZQ==',
  };
  const ask = async (headers: Record<string, string>, path = '/zelvora/product', method = 'GET') => {
    const asked = request({
      port,
      host: '127.0.0.1',
      path,
      method,
      headers: { ...upgrade, ...headers },
    }).end();
    // A refusal arrives as an ordinary response and an admission as an upgrade; whichever comes
    // first gives the status code. Draining the refused response lets its connection finish.
    return Promise.race([
      once(asked, 'response').then(([answer]) => answer.resume().statusCode),
      once(asked, 'upgrade').then(([answer, socket]) => {
        atEnd(() => socket.destroy());
        return answer.statusCode;
      }),
    ]);
  };
  const refused = await Promise.all([
    ask({ Origin: 'https://zelvora.example' }),
    ask({ Host: `localhost:${port}` }),
    ask({ Host: '127.0.0.1' }),
    ask({}, '/zelvora/product?'),
    ask({}, '/zelvora/product/'),
    ask({}, '/'),
    ask({}, undefined, 'POST'),
    ask({ Upgrade: 'h2c' }),
    ask({ 'Sec-WebSocket-Key': 'short' }),
  ]);
  expect(new Set(refused)).toEqual(new Set([403]));
  // The refused requests above did not use up the one place. Of three rightful ones at once, the
  // first to be handled claims it before its upgrade completes, so the others get 403.
  expect((await Promise.all([ask({}), ask({}), ask({})])).sort()).toEqual([101, 403, 403]);
  await expect(peer().join(port)).rejects.toThrow('403');
});

test('who is silent at the door is shown out, and the session goes on', async () => {
  const { session, peer } = scene();
  await session.start(key, undefined, false);
  const { port = 0 } = session;
  // Half a request line is sent and then nothing. The fake clock stands still here, so no session
  // timer can close this connection.
  const slow = connect(port, '127.0.0.1');
  slow.write('GET /zelvora/pro');
  const other = peer();
  await other.join(port);
  await other.ready;
  await once(slow.resume(), 'close');
  expect(session.ready).toBe(true);
});

test('who guesses, replays or is late gets nothing', async () => {
  const { session, statuses, clock } = scene();
  // Our nonce stays the same in nearly every attempt, so what makes an old proof worthless is the
  // fresh nonce in each challenge.
  const nonce = 'n'.repeat(32);
  const begin = async () => {
    await session.start(key, undefined, true);
    return stranger(session.port);
  };
  const proofOf = ({ challenge }: { challenge: JsonObject }, role = 'peer') =>
    PublicSession.proof(key, role, String(challenge.nonce), nonce);

  // An honest handshake first, to obtain a proof that was once right. The session must be stopped
  // afterwards, since start refuses while one is active.
  const first = await begin();
  const overheard = proofOf(first);
  first.socket.send(JSON.stringify({ nonce, proof: overheard }));
  expect(JSON.parse(String((await once(first.socket, 'message'))[0]))).toEqual({
    event: 'ready',
    proof: proofOf(first, 'application'),
    settings: true,
  });
  session.stop();
  await first.closed;

  // In turn: an old proof, a guessed one, one made for the session's own role, a right one with a
  // surplus member, a right one over a nonce of 31 characters, and a request before the handshake.
  const attempts: readonly ((other: Awaited<ReturnType<typeof begin>>) => JsonObject)[] = [
    () => ({ nonce, proof: overheard }),
    () => ({ nonce, proof: 'f'.repeat(64) }),
    (other) => ({ nonce, proof: proofOf(other, 'application') }),
    (other) => ({ nonce, proof: proofOf(other), more: 1 }),
    (other) => ({
      nonce: nonce.slice(1),
      proof: PublicSession.proof(key, 'peer', String(other.challenge.nonce), nonce.slice(1)),
    }),
    () => ({ id: 1, op: 'product', product_id: '42' }),
  ];
  for (const attempt of attempts) {
    const other = await begin();
    // 24 random bytes are 192 bits, which at six bits a character make 32 characters without
    // padding.
    expect(other.challenge).toEqual({
      event: 'challenge',
      nonce: expect.stringMatching(/^[A-Za-z0-9_-]{32}$/),
    });
    other.socket.send(JSON.stringify(attempt(other)));
    await other.closed;
    expect([session.active, statuses.at(-1)]).toEqual([false, 'closed']);
  }
  const late = await begin();
  // The handshake limit of 8000 ms is reached without a word from the other side.
  await clock.advance(8000);
  await late.closed;
  expect(session.active).toBe(false);
});

test('requests are answered by their rules, in their order', async () => {
  const { peer, statuses } = await paired();
  // Members are counted together with the id: two for a ping, three for a product, four for a
  // setting. Their order is free. A refusal does not end the session, as the last status shows.
  const answers: readonly (readonly [JsonObject, string])[] = [
    [{ op: 'ping' }, 'pong'],
    [{ op: 'ping', more: 1 }, 'refused'],
    [{ op: 'product', product_id: '42' }, 'accepted'],
    [{ product_id: '42', op: 'product' }, 'accepted'],
    [{ op: 'product', product_id: 42 }, 'refused'],
    [{ op: 'product', product_id: '0123' }, 'refused'],
    [{ op: 'product', product_id: '1234567890123456' }, 'refused'],
    [{ op: 'set', key: 'audio', value: false }, 'accepted'],
    [{ op: 'set', key: 'audio', value: 'true' }, 'refused'],
    [{ op: 'set', key: 'theme', value: true }, 'refused'],
    [{ op: 'dance' }, 'refused'],
  ];
  // The request is compared along with its answer, so that a failure shows which one it was.
  for (const [request, answer] of answers)
    expect([request, await peer.ask(request)]).toEqual([request, answer]);
  expect(statuses.at(-1)).toBe('connected');
});

test('a frame may order its members freely, also those named like numbers', () => {
  // A plain JavaScript object lists number-like names first, so writing it back would put "1" and
  // "2" before "op" and the text would no longer match the frame. The ordered reader keeps them as
  // they came.
  expect(readPeerFrame('{"op":"ping","2":1,"1":{"b":[],"0":1.5}}')).toEqual({
    op: 'ping',
    1: { b: [], 0: 1.5 },
    2: 1,
  });
});

test('settings that were not allowed are refused', async () => {
  const { peer } = await paired({ allowSettings: false });
  expect(await peer.ask({ op: 'set', key: 'audio', value: false })).toBe('refused');
});

test('while the shopper thinks, pings are answered and everything else must wait', async () => {
  const outcomes: ((accepted: boolean) => void)[] = [];
  // Each offer stays open until the test calls its stored resolver, which stands for the shopper's
  // decision.
  const { peer, session } = await paired({ onOffer: () => new Promise((resolve) => outcomes.push(resolve)) });
  const first = peer.ask({ op: 'set', key: 'haptics', value: true });
  expect(await peer.ask({ op: 'ping' })).toBe('pong');
  expect(await peer.ask({ op: 'product', product_id: '42' })).toBe('busy');
  // Busy is checked before the request's form, so even nonsense gets busy and not refused.
  expect(await peer.ask({ op: 'nonsense' })).toBe('busy');
  outcomes[0]?.(false);
  expect(await first).toBe('declined');
  const second = peer.ask({ op: 'product', product_id: '42' });
  // The second offer must have reached the callback before the session stops; otherwise there
  // would be no resolver to call. The late yes is then dropped, as the session is no longer valid.
  await expect.poll(() => outcomes.length).toBe(2);
  session.stop();
  outcomes[1]?.(true);
  expect(await second).toBe('closed');
});

// Most of these parse as JSON, yet a frame must equal its own rewriting, be printable ASCII text
// and carry the next id, which is 1 here. The last has 16 characters around 499, so 515 against a
// limit of 512.
test.each([
  ['white space', '{"id": 1,"op":"ping"}'],
  ['an escape that nobody needs', '{"id":1,"op":"\\u0070ing"}'],
  ['a member twice', '{"id":1,"id":1,"op":"ping"}'],
  ['a letter beyond ASCII', '{"id":1,"op":"پ"}'],
  ['a tab', '{"id":1,"op":"ping"}\t'],
  ['a list', '[1]'],
  ['nothing', ''],
  ['another number', '{"id":2,"op":"ping"}'],
  ['a number as text', '{"id":"1","op":"ping"}'],
  ['bytes', Buffer.from('{"id":1,"op":"ping"}')],
  ['too much', `{"id":1,"op":"${'x'.repeat(499)}"}`],
])('%s ends the session', async (_, frame) => {
  const { session, statuses } = scene();
  await session.start(key, undefined, true);
  const { socket, challenge, closed } = await stranger(session.port);
  const nonce = 'n'.repeat(32);
  const proof = PublicSession.proof(key, 'peer', String(challenge.nonce), nonce);
  socket.send(JSON.stringify({ nonce, proof }));
  // Waiting for the ready message means that the bad frame is judged as a request, not as a
  // handshake.
  await once(socket, 'message');
  expect(session.ready).toBe(true);
  socket.send(frame);
  await closed;
  // The session may learn of a broken connection only after the socket has closed, so the status
  // is polled.
  await expect.poll(() => statuses.at(-1)).toBe('closed');
});

test('the longest frame and the 120th are heard; the next one ends the session', async () => {
  const { peer, session } = await paired();
  // The empty form takes 16 characters, which leaves 496 for the operation. The handshake was
  // frame 1 and this is frame 2, so the loop sends 3 to 120 and the ping after it is number 121.
  expect(await peer.ask({ op: 'x'.repeat(512 - '{"id":1,"op":""}'.length) })).toBe('refused');
  for (let frame = 3; frame <= 120; frame++) expect(await peer.ask({ op: 'ping' })).toBe('pong');
  expect(await peer.ask({ op: 'ping' })).toBe('closed');
  expect(session.active).toBe(false);
});

test('after five minutes it is over, whatever is going on', async () => {
  const { peer, session, clock } = await paired();
  // The life of 300,000 ms counts from start, and traffic does not prolong it. One millisecond
  // before the end all still works. The handshake timer was cancelled on pairing, or it would have
  // ended the session at 8000 ms.
  await clock.advance(299_999);
  expect([await peer.ask({ op: 'ping' }), session.sendProduct('42')]).toEqual(['pong', true]);
  await clock.advance(1);
  expect([session.sendProduct('42'), session.active, await peer.ask({ op: 'ping' })]).toEqual([
    false,
    false,
    'closed',
  ]);
});
