/*
 * Runs the catalog transport against an imitation shop that gives out tickets, opens sockets and
 * answers reads. A fake clock drives both ends, so the tests can state to the millisecond when a
 * read ends or a new ticket is requested. Each test gets a new shop, changes its public fields to
 * alter its behaviour, and then looks at what the shop recorded. An `undefined` answer means that
 * the socket gave nothing usable and the read is left to HTTP.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import type { HostSocket, SocketRequest, Sockets } from '../../platform/platform.ts';
import type { CompleteResponse, Headers } from '../bounded-http.ts';
import { CatalogQueryTransport } from './catalog-query-transport.ts';
import { readCatalogTicket } from './catalog-ticket.ts';

const config = {
  enabled: true,
  schema: 1,
  protocol: 'zelvora.catalog.v1',
  command: 'catalog.read',
  operations: ['products'],
  ticket_endpoint: '/app-api/catalog/transport',
};
const query = new Map([['page', '1']]);
const guest = { 'X-Zelvora-Search-Session': 'a' };

function answer(status: number, body: unknown, headers: Record<string, string> = {}): CompleteResponse {
  return {
    status,
    headers: new Map(Object.entries(headers)),
    body: new TextEncoder().encode(JSON.stringify(body)),
  };
}

/**
 * An empty body is read as `null`, because `JSON.parse` throws on an empty text; no response at
 * all stays `undefined`.
 */
const bodyOf = (response: CompleteResponse | undefined) =>
  response && [response.status, JSON.parse(new TextDecoder().decode(response.body) || 'null')];

/** The shop's end of tickets and sockets; a test changes how it answers. */
class ScriptedShop implements Sockets {
  readonly clock = new FakeClock();
  /**
   * Monotonic times, so the gaps between attempts stay right even when a test moves the wall
   * clock.
   */
  readonly ticketsAskedAt: number[] = [];
  readonly ticketHeaders: Headers[] = [];
  readonly opened: SocketRequest[] = [];
  readonly reads: JsonObject[] = [];
  /** Sockets that nobody has closed. */
  open = 0;
  contextRevision = 'r1';
  ticketDelay = 0;
  greets = true;
  pongs = true;
  /**
   * The request is counted before this runs, so the first ticket is `ticket-1`, padded with eight
   * underscores to 16 characters; the table of tickets below shows that 15 are too few. The expiry
   * is in whole seconds, about 600 s ahead.
   */
  ticket: () => CompleteResponse = () =>
    answer(200, {
      eligible: true,
      schema: 1,
      protocol: 'zelvora.catalog.v1',
      operations: ['products'],
      actor_kind: 'guest',
      context_revision: this.contextRevision,
      ticket: `ticket-${this.ticketsAskedAt.length}`.padEnd(16, '_'),
      url: 'wss://zelvora.example/wordpress-ws',
      expires_at: Math.floor(this.clock.now() / 1000) + 600,
    });
  reply: (data: JsonObject) => JsonObject | undefined = () => success(200, { items: [] });
  /**
   * `clock` has to be initialised above this field, since its value is passed on here. The ticket
   * function runs only later, and so sees whatever a test has set by then.
   */
  readonly transport = new CatalogQueryTransport(
    (_, headers, signal) => this._giveTicket(headers, signal),
    Uri.https('zelvora.example', ''),
    this,
    this.clock,
  );

  private async _giveTicket(headers: Headers, signal: AbortSignal): Promise<CompleteResponse> {
    this.ticketsAskedAt.push(this.clock.monotonic());
    this.ticketHeaders.push(headers);
    // The answer is fixed when the ticket is requested, not when the delay is over.
    const reply = this.ticket();
    await new Promise<void>((resolve, reject) => {
      // An abort ends a delayed request at once; after the promise has resolved, the rejection has
      // no effect.
      signal.addEventListener('abort', () => reject(new ConnectionError('Aborted')));
      if (this.ticketDelay === 0) resolve();
      else this.clock.after(this.ticketDelay, resolve);
    });
    return reply;
  }

  async connect(request: SocketRequest): Promise<HostSocket> {
    this.opened.push(request);
    this.open++;
    // Frames queue up here until the reader takes them, so a greeting pushed before anybody
    // iterates over `messages` is not lost.
    const waiting: string[] = [];
    let ended = false;
    let wake = () => {};
    const push = (frame: unknown) => {
      waiting.push(typeof frame === 'string' ? frame : JSON.stringify(frame));
      wake();
    };
    if (this.greets) {
      const data = { principal: 'catalog_reader', catalog_schema: 1, operations: ['products'] };
      push({ event: 'connected', data });
    }
    return {
      protocol: request.protocols?.[0] ?? '',
      closeCode: undefined,
      messages: (async function* () {
        // The end is checked before each frame, so frames still queued when the socket closes are
        // dropped.
        while (!ended) {
          const frame = waiting.shift();
          if (frame !== undefined) yield frame;
          else
            await new Promise<void>((resolve) => {
              // The reader sleeps until `push` or `close` calls `wake`; without the call in
              // `close` the iteration would never finish.
              wake = resolve;
            });
        }
      })(),
      send: (text) => {
        const frame = JSON.parse(String(text));
        if (frame.command === 'ping') {
          // With `pongs` off a ping is swallowed, which lets a test imitate a connection that has
          // gone silent.
          if (this.pongs) push({ event: 'pong', id: frame.id });
          return;
        }
        this.reads.push(frame.data);
        const reply = this.reply(frame.data);
        // A `reply` that returns `undefined` leaves the read recorded but unanswered.
        if (reply) push({ id: frame.id, ...reply });
      },
      close: () => {
        // Closing twice must lower the count only once, or `open` would no longer tell how many
        // sockets are left.
        if (!ended) this.open--;
        ended = true;
        wake();
      },
      abort: () => undefined,
    };
  }
}

/**
 * The body is JSON text inside the JSON frame, so it is encoded twice; an empty string as `body`
 * arrives as two quotation marks.
 */
function success(status: number, body: unknown, headers: JsonObject = {}): JsonObject {
  return { success: true, data: { status, body: JSON.stringify(body), headers } };
}

let shop: ScriptedShop;
let transport: CatalogQueryTransport;
beforeEach(() => {
  shop = new ScriptedShop();
  transport = shop.transport;
  transport.configure(config);
});

/** Reads, letting time pass as needed; gives the answer and how long it took. */
async function read(headers: Headers = guest, wait = 1500) {
  const from = shop.clock.monotonic();
  let at = -1;
  let response: CompleteResponse | undefined;
  void transport.products(query, headers, 'i').then((result) => {
    at = shop.clock.monotonic() - from;
    response = result;
  });
  await shop.clock.advance(0);
  if (at < 0) await shop.clock.advance(wait);
  return { at, answer: bodyOf(response) };
}

test('a read goes over one shared socket with a ticket of its shopper', async () => {
  shop.reply = () => success(200, { items: [1] }, { ETag: '"a"', Server: 'x' });
  const headers = { ...guest, 'If-None-Match': '"old"', 'X-Zelvora-Search-Intent': 'background' };
  const [first, second] = await Promise.all([
    transport.products(query, headers, 'one'),
    transport.products(query, guest, 'two'),
  ]);
  expect(bodyOf(first)).toEqual([200, { items: [1] }]);
  expect([...(first?.headers ?? [])]).toEqual([['etag', '"a"']]);
  expect(second?.status).toBe(200);
  // One request for two reads: the ticket is requested with the headers of the first, less
  // `If-None-Match`, which belongs to a document and not to the shopper.
  expect(shop.ticketHeaders).toEqual([
    { Accept: 'application/json', ...guest, 'X-Zelvora-Search-Intent': 'background' },
  ]);
  expect(shop.opened.map(({ url, protocols }) => [url, protocols])).toEqual([
    ['wss://zelvora.example/wordpress-ws', ['zelvora.catalog.v1', 'zelvora.catalog.ticket.ticket-1________']],
  ]);
  expect(shop.reads).toEqual([
    // A tag from before this context means nothing to the shop.
    { operation: 'products', query: { page: '1' }, intent: 'one', intent_mode: 'background' },
    { operation: 'products', query: { page: '1' }, intent: 'two', intent_mode: 'foreground' },
  ]);
});

describe('the time that a read may take', () => {
  test('a slow ticket costs 1.5 s and serves the next read', async () => {
    shop.ticketDelay = 2000;
    // The read gives up at 1500 ms but the attempt goes on: the ticket comes at 2000 ms, and the
    // socket is ready when the next read starts.
    expect(await read()).toEqual({ at: 1500, answer: undefined });
    await shop.clock.advance(500);
    expect(await read()).toEqual({ at: 0, answer: [200, { items: [] }] });
    expect(shop.opened).toHaveLength(1);
  });

  test('a ticket that does not come is given up after 5 s, and asked for again', async () => {
    shop.ticketDelay = 60_000;
    await read();
    await shop.clock.advance(5750);
    const [first = 0, second = 0, ...others] = shop.ticketsAskedAt;
    expect(others).toEqual([]);
    // The request fails after 5000 ms and the first pause is 2000 ms plus a random 0 to 249 ms.
    // The gap therefore lies between 7000 and 7249 ms, and dividing by 250 and rounding down gives
    // 28 for each of these. The 7250 ms that have passed cover the longest case.
    expect(Math.floor((second - first) / 250)).toBe(7000 / 250);
  });

  test('a socket that opens with the last of the time is kept for the next read', async () => {
    // The ticket arrives at the very moment when the read runs out of time, so the socket opens
    // but the read must not be sent any more.
    shop.ticketDelay = 1500;
    shop.reply = () => undefined;
    expect((await read()).answer).toBeUndefined();
    expect(shop.reads).toEqual([]);
    shop.reply = () => success(200, 'next');
    expect(await read()).toEqual({ at: 0, answer: [200, 'next'] });
  });

  test('an answer that does not come ends the socket, and reads beside it fall back at once', async () => {
    await read();
    shop.reply = () => undefined;
    const first = read();
    await shop.clock.advance(1000);
    const second = read();
    await shop.clock.advance(500);
    expect(await first).toEqual({ at: 1500, answer: undefined });
    // The second read started 1000 ms after the first and could have waited until 2500 ms, but the
    // first one's timeout at 1500 ms closes the socket they share.
    expect(await second).toEqual({ at: 500, answer: undefined });
    shop.reply = () => success(200, 'back');
    // During the pause before reconnecting a read does not wait at all; 2250 ms later the pause of
    // 2000 ms and its spread are certainly over.
    expect(await read()).toEqual({ at: 0, answer: undefined });
    await shop.clock.advance(2250);
    expect(await read()).toEqual({ at: 0, answer: [200, 'back'] });
  });

  test('the 33rd read at once goes over HTTP', async () => {
    await read();
    shop.reply = () => undefined;
    for (let count = 0; count < 32; count++) void transport.products(query, guest, 'i');
    await settle();
    expect((await read()).at).toBe(0);
    // One answered read and 32 waiting ones make 33; the last read found the waiting places taken
    // and was never sent.
    expect(shop.reads).toHaveLength(33);
  });
});

test('attempts to connect grow apart, and begin anew after a success', async () => {
  shop.greets = false;
  await read();
  await shop.clock.advance(130_000);
  // Each attempt gets its ticket at once and then waits 1500 ms for a greeting, which is
  // subtracted here. What remains is the pause with its spread.
  const gaps = shop.ticketsAskedAt.slice(1).map((at, index) => at - (shop.ticketsAskedAt[index] ?? 0) - 1500);
  // Rounding down to quarters of a second removes the spread: 2100 ms gives 8 quarters, thus 2 s.
  // Leaving the spread aside, the attempts start at 0, 3.5, 9, 18.5, 36, 69.5 and 103 s; the next
  // would come at 136.5 s, after the 131.5 s that have passed.
  expect(gaps.map((gap) => Math.floor(gap / 250) / 4)).toEqual([2, 4, 8, 16, 32, 32]);
  shop.greets = true;
  await shop.clock.advance(40_000);
  expect((await read()).answer).toEqual([200, { items: [] }]);
  shop.greets = false;
  shop.pongs = false;
  const before = shop.ticketsAskedAt.length;
  // Time for the silent socket to be given up, and then for the first pause of 2000 ms with its
  // spread.
  await shop.clock.advance(50_000 + 2250);
  expect(shop.ticketsAskedAt.length).toBeGreaterThan(before);
});

test('an expired ticket is replaced by a new one', async () => {
  await read();
  // The socket ends with its ticket after at most 600 s, and the new attempt follows no more than
  // 2249 ms later, without a read to prompt it.
  await shop.clock.advance(602_500);
  expect(shop.opened).toHaveLength(2);
  expect((await read()).answer).toEqual([200, { items: [] }]);
});

test('a phone whose clock was put forward closes the old socket before it opens another', async () => {
  await read();
  // Only the wall clock jumps, an hour ahead and past the ticket's 600 s. The expiry timer has not
  // run, so the next read has to notice the expiry by comparing times.
  shop.clock.setWallClock(shop.clock.now() + 3_600_000);
  await read();
  expect((await read()).answer).toEqual([200, { items: [] }]);
  expect([shop.opened.length, shop.open]).toEqual([2, 1]);
});

describe('refused tickets', () => {
  test('a refusal of the shopper is the answer of the read', async () => {
    shop.ticket = () => answer(401, { code: 'expired' });
    expect((await read()).answer).toEqual([401, { code: 'expired' }]);
    await shop.clock.advance(60_000);
    // A refusal also drops the headers that tickets are requested with, so no attempt is made
    // during the whole minute.
    expect(shop.ticketsAskedAt).toHaveLength(1);
  });

  test.each([answer(503, { error: 'catalog_context_unsupported' }), answer(200, { eligible: false })])(
    'a shop without this transport is left alone for 30 s',
    async (refusal) => {
      shop.ticket = () => refusal;
      expect(await read()).toEqual({ at: 0, answer: undefined });
      await shop.clock.advance(29_000);
      await read();
      expect(shop.ticketsAskedAt).toHaveLength(1);
      // The pause is over at exactly 30,000 ms, not only after it, so this read requests a ticket
      // again.
      await shop.clock.advance(1000);
      await read();
      expect(shop.ticketsAskedAt).toHaveLength(2);
    },
  );

  const now = 1_000_000_000_000;
  const good = {
    schema: 1,
    protocol: 'zelvora.catalog.v1',
    operations: ['products'],
    actor_kind: 'guest',
    context_revision: 'r',
    ticket: 'x'.repeat(16),
    url: 'wss://zelvora.example/wordpress-ws',
    expires_at: now / 1000 + 7,
  };
  // Each row changes the good ticket in one respect; the third value says whether the read was
  // made with a sign-in. The rows with 6 and 7 s, and with 900 and 901 s, lie on either side of
  // the limits for the remaining life. Port 443 is the default of `wss`, so naming it changes
  // nothing, while even an empty query is refused.
  test.each<[string, JsonObject, boolean, accepted: boolean]>([
    ['7 s of life', {}, false, true],
    ['6 s of life', { expires_at: now / 1000 + 6 }, false, false],
    ['900 s of life', { expires_at: now / 1000 + 900 }, false, true],
    ['901 s of life', { expires_at: now / 1000 + 901 }, false, false],
    ['a date as text', { expires_at: new Date(now + 60_000).toISOString() }, false, true],
    ['a guest for a signed-in shopper', {}, true, false],
    ['a shopper', { actor_kind: 'shopper' }, true, true],
    ['the web application', { url: 'wss://app.zelvora.example:443/wordpress-ws' }, false, true],
    ['another port', { url: 'wss://zelvora.example:8443/wordpress-ws' }, false, false],
    ['another host', { url: 'wss://zelvora.example.org/wordpress-ws' }, false, false],
    ['another path', { url: 'wss://zelvora.example/ws' }, false, false],
    ['a query', { url: 'wss://zelvora.example/wordpress-ws?' }, false, false],
    ['a fragment', { url: 'wss://zelvora.example/wordpress-ws#a' }, false, false],
    ['a user', { url: 'wss://a@zelvora.example/wordpress-ws' }, false, false],
    ['no encryption', { url: 'ws://zelvora.example:443/wordpress-ws' }, false, false],
    ['a short ticket', { ticket: 'x'.repeat(15) }, false, false],
    ['another schema', { schema: 2 }, false, false],
  ])('a ticket for %s', (_, changes, identified, accepted) => {
    const hosts = ['zelvora.example', 'app.zelvora.example'];
    const ticket = readCatalogTicket({ ...good, ...changes }, { hosts, identified, now });
    expect(ticket !== undefined).toBe(accepted);
  });
});

test('an entity tag counts only in the context that gave it', async () => {
  const tagged = { ...guest, 'If-None-Match': '"a"' };
  shop.reply = () => success(200, 'new', { etag: '"a"' });
  await read();
  expect(transport.conditionalHeaders(tagged)).toEqual(tagged);
  shop.reply = () => success(304, '');
  expect((await read(tagged)).answer?.[0]).toBe(304);
  expect(shop.reads.at(-1)).toMatchObject({ etag: '"a"' });
  // A 304 is useless to a read that sent no tag, since it has no document to fall back on.
  expect((await read()).answer).toBeUndefined();

  shop.contextRevision = 'r2';
  await shop.clock.advance(602_500);
  // The new ticket names another context revision, so the tag is taken out of the headers. The
  // shop still answers 304 here, and that no longer counts for the tagged read either.
  expect(transport.conditionalHeaders(tagged)).toEqual(guest);
  expect((await read(tagged)).answer).toBeUndefined();
  expect(shop.reads.at(-1)).not.toHaveProperty('etag');
});

describe('answers that are more than an answer', () => {
  // Reads over HTTP carry the ticket of the current grant in this header, so its absence shows
  // that the grant was dropped.
  const context = () => transport.fallbackHeaders('i', guest)['X-Zelvora-Catalog-Context'];

  test.each<[string, JsonObject]>([
    ['inside an answer', success(401, { error: { code: 'catalog_context_expired' } })],
    ['as a refusal', { success: false, error: { code: 'catalog_context_changed' } }],
  ])('a closed context, told %s, is not carried on', async (_, reply) => {
    await read();
    expect(context()).toBe('ticket-1________');
    shop.reply = () => reply;
    expect(await read()).toEqual({ at: 0, answer: undefined });
    expect(context()).toBeUndefined();
    shop.reply = () => success(200, 'again');
    // The context is retired without a pause, so the very next read gets a second ticket; after a
    // lost connection it would have had to wait.
    expect((await read()).answer).toEqual([200, 'again']);
    expect(context()).toBe('ticket-2________');
  });

  test.each<[string, JsonObject, expected: unknown]>([
    [
      'a known refusal',
      { success: false, error: { code: 'catalog_rate_limited' } },
      [429, { code: 'catalog_rate_limited' }],
    ],
    ['an unknown refusal', { success: false, error: 'busy' }, undefined],
    ['a refusal without sense', { success: false, error: 'constructor' }, undefined],
    ['a server error', success(500, ''), undefined],
    ['an impossible status', success(600, ''), undefined],
    [
      'too many headers',
      success(
        200,
        '',
        Object.fromEntries(
          Array(33)
            .entries()
            .map(([n]) => [`h${n}`, '']),
        ),
      ),
      undefined,
    ],
    ['a body that is no text', { success: true, data: { status: 200, body: {}, headers: {} } }, undefined],
  ])('%s', async (_, reply, expected) => {
    shop.reply = () => reply;
    expect(await read()).toEqual({ at: 0, answer: expected });
  });

  test('401 reaches the read, and everything else of that shopper ends', async () => {
    // A lease is taken first to show that the 401 ends more than the one read that receives it.
    const lease = transport.bindContext(guest);
    shop.reply = () => success(401, { code: 'no' });
    expect((await read()).answer).toEqual([401, { code: 'no' }]);
    expect(transport.leaseIsCurrent(lease)).toBe(false);
    expect(context()).toBeUndefined();
  });
});

test.each<[string, () => void]>([
  ['another shopper', () => void transport.bindContext({ ...guest, Authorization: 'Bearer b' })],
  ['a dropped context', () => transport.invalidateContext()],
  ['a hidden application', () => transport.setActive(false)],
  ['settings without the transport', () => transport.configure(undefined)],
  ['the end', () => transport.dispose()],
])('%s ends the leases and reads under way at once', async (_, change) => {
  // This opens the socket, so that the later read is already waiting for the shop's answer when
  // the change comes.
  await read();
  const lease = transport.bindContext(guest);
  shop.reply = () => undefined;
  const waiting = read();
  await settle();
  expect(transport.leaseIsCurrent(lease)).toBe(true);
  change();
  expect(lease.cancelled.aborted).toBe(true);
  // The waiting read ends without any time passing, instead of running into its limit of 1500 ms.
  expect((await waiting).at).toBe(0);
});
