/*
 * Plays the shop's event stream to CatalogEvents and checks what the listener hears, which cursor
 * is kept and when the next connection is made. beforeEach or begin builds a fresh clock, scripted
 * shop, preferences and reader; start then sends a request, and the test writes blocks into the
 * body that answers it. Tests settle after starting, so that pending promises have run before they
 * look at requests or write. Waits between connections pass only when a test advances the fake
 * clock.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import type { HttpClient, HttpRequest, HttpResponse, Preferences } from '../../platform/platform.ts';
import { CatalogEvents } from './catalog-events.ts';
import { describeChange, testPreferences } from './live-scene.testing.ts';

const url = 'https://app.zelvora.example/app-api/public-events';

/** The shop's end of the stream: each request gets a body that the test writes. */
class ScriptedStreams implements Pick<HttpClient, 'send'> {
  readonly requests: HttpRequest[] = [];
  status = 200;
  online = true;
  private _writer: WritableStreamDefaultWriter<Uint8Array> | undefined;

  /**
   * The request is noted before the offline error is thrown, so failed attempts count as well. A
   * later request replaces the writer, which means that write and end reach the newest connection
   * only.
   */
  async send(request: HttpRequest): Promise<HttpResponse> {
    this.requests.push(request);
    if (!this.online) throw new ConnectionError('Offline');
    const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
    this._writer = writable.getWriter();
    const head = { status: this.status, reason: '', headers: new Map(), headerList: [] };
    return { ...head, body: readable, cancel: () => undefined };
  }

  /**
   * The writes are not awaited one by one: a TransformStream holds a write back until somebody
   * reads, so waiting for it with no reader could hang the test.
   */
  async write(...chunks: (string | Uint8Array)[]): Promise<void> {
    for (const chunk of chunks)
      void this._writer?.write(typeof chunk === 'string' ? encodeUtf8(chunk) : chunk);
    await settle();
  }

  async end(): Promise<void> {
    this._writer?.close().catch(() => undefined); // nobody may be reading any more
    await settle();
  }

  /**
   * Reading this empties the record, so a second look yields only the requests made since the
   * first. An address without a query gives an empty string.
   */
  get queries(): string[] {
    return this.requests.splice(0).map((request) => request.url.split('?')[1] ?? '');
  }
}

let clock: FakeClock;
let streams: ScriptedStreams;
let heard: string[];
let preferences: Preferences;
let events: CatalogEvents;

/**
 * The cursor has to be in the preferences before CatalogEvents is built, because its constructor
 * reads it there. A test that needs another starting point calls this again and replaces what
 * beforeEach made.
 */
function begin(cursor = 0): void {
  clock = new FakeClock();
  streams = new ScriptedStreams();
  heard = [];
  preferences = testPreferences({ 'events.cursor': cursor });
  events = new CatalogEvents({
    http: streams as unknown as HttpClient,
    preferences,
    clock,
    listener: {
      onCatalogChange: (change) => heard.push(describeChange(change)),
      onViewerCounts: ({ total }) => heard.push(`${total} viewers`),
    },
  });
}
beforeEach(() => begin());

/**
 * The blank line at the end is what completes an event. With no id the line is left out, and the
 * event then counts as number 0.
 */
const block = (id: number | undefined, name: string, data: JsonObject = {}) =>
  `${id === undefined ? '' : `id: ${id}\n`}data: ${JSON.stringify({ name, data })}\n\n`;

describe('what an event does to a phone that has heard up to number 10', () => {
  // A reset is believed only when the cursor in its data equals the id of its block: 20 with 20 is
  // taken, 20 with 21 is dropped.
  const reset = (cursor: number) => ({ cursor, cursor_reset_required: true });
  // The last column is the stored cursor. Against 10, a change numbered 10 or 0 is old and does
  // nothing, while an unknown kind numbered 12 moves the cursor without a word to the listener. A
  // greeting with another number than 10 means missed events, so 3 takes the cursor back and a
  // missing number takes it to 0. The second of two equal resets matches both the last reset and
  // the cursor, so everything is told once.
  test.each<[string, string, string[], number]>([
    ['a newer change', block(12, 'product.updated', { product_id: 5 }), ['products 5'], 12],
    ['an old change', block(10, 'product.updated', { product_id: 5 }), [], 10],
    ['a change without a number', block(undefined, 'product.updated'), [], 10],
    ['an unknown kind', block(12, 'shop.painted'), [], 12],
    ['a greeting at the same place', block(10, 'realtime.ready'), [], 10],
    ['a greeting further on', block(15, 'realtime.ready'), ['everything'], 15],
    ['a greeting further back', block(3, 'realtime.ready'), ['everything'], 3],
    ['a greeting without a number', block(undefined, 'realtime.ready'), ['everything'], 0],
    ['a reset', block(20, 'catalog.updated', reset(20)), ['everything'], 20],
    ['a reset that contradicts itself', block(20, 'catalog.updated', reset(21)), [], 10],
    ['a reset told twice', block(20, 'realtime.ready', reset(20)).repeat(2), ['everything'], 20],
    ['no JSON', 'id: 12\ndata: {\n\n', [], 10],
    ['no object', 'id: 12\ndata: 5\n\n', [], 10],
  ])('%s', async (_, text, changes, cursor) => {
    begin(10);
    events.start(url);
    await settle();
    await streams.write(text);
    expect([heard, preferences.getInt('events.cursor')]).toEqual([changes, cursor]);
  });
});

test('lines may be cut anywhere and end in any way', async () => {
  events.start(url);
  await settle();
  const text =
    ':\r\n\r\nevent: x\rid: 12\r\ndata: {"name":"product.updated",\rdata: "data":{"product_id":7,"n":"«»"}}\r\n\r\n';
  // One byte at a time splits the two-byte characters « and » as well as each \r\n, which must
  // still count as one line end. The two data lines are joined by a newline, harmless between JSON
  // members.
  await streams.write(...[...encodeUtf8(text)].map((byte) => Uint8Array.of(byte)));
  // The last byte is a lone \r, and the event must be told without waiting to see whether \n
  // follows.
  await streams.write(block(13, 'product.updated', { product_id: 8 }).replaceAll('\n', '\r'));
  expect(heard).toEqual(['products 7', 'products 8']);
});

test('the stream goes on from where it was, for the product that is open', async () => {
  begin(12);
  events.start(`${url}?lang=fa`);
  await settle();
  expect(streams.requests[0]?.headers).toEqual({ Accept: 'text/event-stream' });
  expect(streams.queries).toEqual(['lang=fa&last_event_id=12']);
  events.setPresenceProduct(4);
  // Neither the same product nor, below, the same address opens another connection, so just one
  // new query is expected.
  events.setPresenceProduct(4);
  events.start(`${url}?lang=fa`);
  await settle();
  expect(streams.queries).toEqual(['lang=fa&last_event_id=12&presence_product=4']);
  const counts = { product_id: 4, total: 3, wordpress: 1, flutter: 2, sampled_at_ms: 5 };
  const kind = 'product.viewer_presence.changed';
  // The copy numbered 13 is dropped because counts are taken only without a number, and the later
  // counts are for product 5 while 4 is open.
  await streams.write(block(undefined, kind, counts), block(13, kind, counts));
  await streams.write(block(undefined, kind, { ...counts, product_id: 5 }));
  expect(heard).toEqual(['3 viewers']);
  begin();
  events.start(url);
  await settle();
  expect(streams.queries).toEqual(['']);
});

test('failures make the waits longer, an event makes them short again', async () => {
  // Checks each wait from both sides: no request one millisecond early, exactly one when it is
  // due.
  const waits = async (expected: readonly number[]) => {
    for (const wait of expected) {
      await clock.advance(wait - 1);
      expect(streams.requests).toHaveLength(0);
      await clock.advance(1);
      expect(streams.requests.splice(0)).toHaveLength(1);
    }
  };
  streams.online = false;
  events.start(url);
  await settle();
  streams.requests.length = 0;
  // The wait is 2000 * 2 ** failures, so one failure gives 4000, two 8000 and three 16,000.
  await waits([4000, 8000, 16_000]);
  streams.online = true;
  streams.status = 503;
  // The 503 answers are the fifth and sixth failures. The exponent stops at 5, so the wait stays
  // at 64,000.
  await waits([32_000, 64_000]);
  streams.status = 200;
  await waits([64_000]);
  // Status 200 alone leaves the failures counted. The greeting sets them to 0 and an ordinary end
  // adds none, hence 2000 next.
  await streams.write(block(1, 'realtime.ready'));
  await streams.end();
  await waits([2000]);
  // 0xff never occurs in UTF-8, so reading breaks off and counts as a first failure: 4000.
  await streams.write(Uint8Array.of(0xff));
  await waits([4000]);
});

test('after the stop nothing is heard and nobody connects', async () => {
  events.start(url);
  await settle();
  const [request] = streams.requests;
  events.stop();
  await streams.write(block(12, 'product.updated'));
  await streams.end();
  // This is longer than the longest wait of 64,000, so a retry left behind would show up as a
  // second request.
  await clock.advance(100_000);
  expect([heard, streams.requests.length, request?.signal?.aborted]).toEqual([[], 1, true]);
});

// Each address fails a different check: scheme, port, user info, path, host. A refused address
// sets no retry timer either, so the clock may run on without a request.
test.each([
  'http://zelvora.example/events',
  'https://zelvora.example:8443/events',
  'https://me@zelvora.example/events',
  'https://app.zelvora.example/events',
  'https://evil.example/app-api/public-events',
])('%s is none of the shop’s streams', async (address) => {
  events.start(address);
  await clock.advance(100_000);
  expect(streams.requests).toEqual([]);
});
