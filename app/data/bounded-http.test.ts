import { expect, test } from 'vitest';
import { ConnectionError } from '../base/errors.ts';
import { FakeClock, settle } from '../base/fake-clock.testing.ts';
import type { HttpClient, HttpRequest } from '../platform/platform.ts';
import { BoundedHttp, type RequestBounds } from './bounded-http.ts';
import { StoreException } from './store-exception.ts';

interface Script {
  status?: number;
  headers?: Record<string, string>;
  /** Milliseconds until the head is there. */
  headAfter?: number;
  /** Bytes of each chunk. */
  chunks?: number[];
  /** Milliseconds before each chunk. */
  pace?: number;
  breaks?: Error;
}

/** A server that answers as scripted and remembers how far it got. */
class ScriptedServer implements Pick<HttpClient, 'send'> {
  readonly clock = new FakeClock();
  readonly http = new BoundedHttp(this as unknown as HttpClient, this.clock);
  readonly seen: HttpRequest[] = [];
  sent = 0;
  cancelled = false;
  private readonly _script: Script;

  constructor(script: Script) {
    this._script = script;
  }

  get ended(): boolean {
    return this.cancelled || (this.seen[0]?.signal?.aborted ?? false);
  }

  async send(request: HttpRequest) {
    this.seen.push(request);
    const { status = 200, headers = {}, headAfter = 0 } = this._script;
    await this._wait(headAfter);
    return {
      status,
      reason: '',
      headers: new Map(Object.entries(headers)),
      headerList: Object.entries(headers),
      body: this._body(),
      cancel: () => {
        this.cancelled = true;
      },
    };
  }

  private async *_body() {
    const { chunks = [2], pace = 0, breaks } = this._script;
    for (const size of chunks) {
      await this._wait(pace);
      this.sent += size;
      yield new Uint8Array(size);
    }
    if (breaks) throw breaks;
  }

  private _wait(ms: number): Promise<void> {
    return new Promise((resolve) => {
      if (ms === 0) resolve();
      else this.clock.after(ms, resolve);
    });
  }
}

/** What became of a request, and when. */
function outcome(server: ScriptedServer, bounds: RequestBounds = {}) {
  const result = { text: 'waiting', at: -1 };
  const note = (text: string) => {
    result.text = text;
    result.at = server.clock.monotonic();
  };
  server.http.send('GET', 'https://shop/x', { Accept: 'a' }, bounds).then(
    (response) => note(`${response.status} with ${response.body.length} bytes`),
    (error: Error) =>
      note(error instanceof ConnectionError && error.aborted ? `aborted ${error.url}` : error.message),
  );
  return result;
}

const cases: [name: string, Script, RequestBounds, expected: string, at: number][] = [
  ['a body of exactly the cap', { chunks: [6, 4] }, { maxBytes: 10 }, '200 with 10 bytes', 0],
  ['one byte more', { chunks: [6, 5, 9] }, { maxBytes: 10 }, 'Response exceeded its size limit', 0],
  [
    'a declared length above the cap',
    { headers: { 'content-length': '11' }, chunks: [1] },
    { maxBytes: 10 },
    'Response exceeded its size limit',
    0,
  ],
  ['a redirect', { status: 302, headers: { location: '/y' } }, {}, '302 with 2 bytes', 0],
  ['no head for 18 s', { headAfter: 60_000 }, {}, 'Response head timed out', 18_000],
  [
    'a body slower than 25 s',
    { headAfter: 10_000, pace: 9_000, chunks: [1, 1, 1] },
    {},
    'Response body timed out',
    35_000,
  ],
  [
    'a total time that ends within the body',
    { headAfter: 3_000, pace: 1_000, chunks: [1, 1, 1, 1] },
    { totalTimeout: 5_000 },
    'aborted https://shop/x',
    5_000,
  ],
  [
    'a total time that ends before the head',
    { headAfter: 9_000 },
    { totalTimeout: 5_000 },
    'aborted https://shop/x',
    5_000,
  ],
  ['a broken connection', { breaks: new Error('reset') }, {}, 'reset', 0],
];

test.each(cases)('%s', async (_, script, bounds, expected, at) => {
  const server = new ScriptedServer(script);
  const result = outcome(server, bounds);
  await server.clock.advance(100_000);
  expect(result).toEqual({ text: expected, at });
  expect(server.ended).toBe(!expected.startsWith('2') && !expected.startsWith('3'));
  expect(server.clock.pending).toBe(0);
});

test('a declared length above the cap is refused before any byte is taken', async () => {
  const server = new ScriptedServer({ headers: { 'content-length': '11' } });
  outcome(server, { maxBytes: 10 });
  await settle();
  expect(server).toMatchObject({ sent: 0, cancelled: true });
});

test('the caller and closing end a request at any stage', async () => {
  const waiting = new ScriptedServer({ headAfter: 5_000 });
  const caller = new AbortController();
  const first = outcome(waiting, { signal: caller.signal });
  await waiting.clock.advance(1_000);
  caller.abort();
  await settle();
  expect(first).toEqual({ text: 'aborted https://shop/x', at: 1_000 });
  expect(waiting.ended).toBe(true);

  const reading = new ScriptedServer({ pace: 5_000 });
  const second = outcome(reading);
  await reading.clock.advance(1_000);
  reading.http.close();
  await settle();
  expect(second.text).toBe('aborted https://shop/x');
  const late = outcome(reading);
  await settle();
  expect(late.text).toBe('aborted https://shop/x');
  expect(reading.seen).toHaveLength(1);
});

test('whoever looks at the head can end the request before its body', async () => {
  const server = new ScriptedServer({ status: 307 });
  const result = outcome(server, {
    onHead: ({ status }) => {
      if (status >= 300) throw new StoreException(status);
    },
  });
  await settle();
  expect(result.text).toBe('Store request failed (307)');
  expect(server).toMatchObject({ sent: 0, ended: true });
});
