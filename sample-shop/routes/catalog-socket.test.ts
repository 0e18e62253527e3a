/*
 * Exercises the catalog socket from ticket to answer and compares it with the HTTP listing. A
 * ticket is fetched over HTTP and offered in the handshake; connect gives either a small client or
 * the status of the refusal as a number, so one helper serves both outcomes. The shop runs on a
 * fake clock, so a ticket's end is reached without waiting.
 */
import { afterEach, beforeEach, expect, it } from 'vitest';
import { WebSocket } from 'ws';
import { buildSettings } from '../../app/base/build-settings.ts';
import { FakeClock } from '../../app/base/fake-clock.testing.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { type SampleShop, startSampleShop } from '../server.ts';
import { ask } from '../test-client.testing.ts';

/**
 * Shared by the tests and not set back between them, so a test has to reckon from clock.now() and
 * not from a fixed start.
 */
const clock = new FakeClock();
let shop: SampleShop;
beforeEach(async () => {
  shop = await startSampleShop({ products: 300, clock });
});
afterEach(() => shop.close());

async function ticket(headers: Record<string, string> = {}): Promise<JsonObject> {
  return (await ask(shop, '/app-api/catalog/transport', { headers })).json;
}

/** Opens a socket; gives its greeting and a way to ask, or the status of the refusal. */
function connect(text: unknown) {
  // The ticket travels as the second subprotocol. The connection goes to the local port while the
  // host header names the store.
  const socket = new WebSocket(
    `ws://127.0.0.1:${shop.port}/wordpress-ws`,
    ['zelvora.catalog.v1', `zelvora.catalog.ticket.${text}`],
    { headers: { host: buildSettings.storeHost } },
  );
  // Takes a single message, whichever comes next, so questions must be asked one after another.
  const next = () =>
    new Promise<JsonObject>((resolve) =>
      socket.once('message', (frame) => resolve(JSON.parse(String(frame)) as JsonObject)),
    );
  return new Promise<
    | { greeting: JsonObject; protocol: string; ask(frame: JsonObject): Promise<JsonObject>; close(): void }
    | number
  >((resolve) => {
    // The ws library emits this when the server answers the handshake with an ordinary HTTP
    // status.
    socket.once('unexpected-response', (_, response) => resolve(response.statusCode ?? 0));
    void next().then((greeting) =>
      resolve({
        greeting,
        protocol: socket.protocol,
        ask(frame) {
          // Listening begins before the frame is sent, so the answer can not slip past.
          const answer = next();
          socket.send(JSON.stringify(frame));
          return answer;
        },
        close: () => socket.close(),
      }),
    );
  });
}

const read = {
  id: 'catalog-1',
  command: 'catalog.read',
  data: {
    operation: 'products',
    query: { page: '1', search: 'esp32' },
    intent: 'a'.repeat(32),
    intent_mode: 'foreground',
  },
};

it('opens once for a fresh ticket and answers as HTTP does', async () => {
  const { ticket: text, actor_kind: actor } = await ticket();
  expect(actor).toBe('guest');
  const socket = await connect(text);
  if (typeof socket === 'number') throw new Error(`refused: ${socket}`);
  expect(socket.protocol).toBe('zelvora.catalog.v1');
  expect(socket.greeting).toMatchObject({ event: 'connected', data: { principal: 'catalog_reader' } });

  const http = await ask(shop, '/app-api/products?page=1&search=esp32');
  const answer = await socket.ask(read);
  expect(answer).toMatchObject({
    id: 'catalog-1',
    success: true,
    data: { status: 200, body: http.body.toString(), headers: { etag: http.headers.etag } },
  });
  // Sending the known etag gives a 304 with an empty body, still inside a successful frame.
  const known = await socket.ask({ ...read, data: { ...read.data, etag: String(http.headers.etag) } });
  expect(known).toMatchObject({ data: { status: 304, body: '' } });
  expect(await socket.ask({ id: 'catalog-heartbeat', command: 'ping' })).toEqual({
    event: 'pong',
    id: 'catalog-heartbeat',
  });

  // Set for one read: the next one is refused with a frame that carries the same id.
  shop.shop.switches.set('catalog_context_changed', 1);
  expect(await socket.ask(read)).toEqual({
    id: 'catalog-1',
    success: false,
    error: { code: 'catalog_context_changed' },
  });
  socket.close();
  // The first connection used the ticket up, so it is refused although its time has not run out.
  expect(await connect(text)).toBe(401);
});

it('stays closed without a ticket that holds', async () => {
  expect(await connect('x'.repeat(40))).toBe(401);
  const { ticket: late, expires_at: end } = await ticket({ authorization: 'Bearer no-longer-good' });
  // The ticket's end is in seconds and the clock in milliseconds. The clock lands exactly on the
  // end, which already counts as too late.
  await clock.advance(Number(end) * 1000 - clock.now());
  expect(await connect(late)).toBe(401);
});

it('reads the public catalog for a bearer token that no longer works', async () => {
  const headers = { authorization: 'Bearer no-longer-good' };
  // The token's presence alone makes the actor a shopper; whether it works is not asked.
  expect(await ticket(headers)).toMatchObject({ eligible: true, actor_kind: 'shopper' });
  expect((await ask(shop, '/app-api/products', { headers })).status).toBe(200);
});
