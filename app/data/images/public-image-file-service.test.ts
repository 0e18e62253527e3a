/*
 * Runs picture downloads against scripted answers and a clock moved by hand, so that waits of over
 * a minute end at an exact, checkable time. `setUp` joins clock, http, transfers and service, and
 * its listener turns the published states into short texts. `fetchWhole` starts a load and returns
 * at once, because the load goes on only when the test moves the clock or lets promises settle;
 * its result object is filled in later. The tests compare that result with the published states
 * and the requests sent.
 */
import { expect, test } from 'vitest';
import { ConnectionError } from '../../base/errors.ts';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import { PublicImageFileService } from './public-image-file-service.ts';
import { PublicImageTransfers } from './public-image-transfers.ts';
import { type ScriptedAnswer, ScriptedHttp } from './scripted-http.testing.ts';

const url = 'https://media/a.webp';

function setUp(...answers: ScriptedAnswer[]) {
  const clock = new FakeClock();
  const transfers = new PublicImageTransfers(clock);
  const http = new ScriptedHttp(clock, answers);
  const service = new PublicImageFileService(http.client, transfers, clock);
  const told: string[] = [];
  transfers.addListener(() => {
    const { phase, received, rerequested, mediaEvent } = transfers.state(url) ?? {};
    // Empty parts are left out, and so is a `received` of 0: a transfer without bytes yet reads
    // just `transferring`.
    told.push(
      [phase, received || '', rerequested ? 'again' : '', mediaEvent ?? ''].filter(Boolean).join(' '),
    );
  });
  return { clock, transfers, http, service, told };
}

/** Fetches and reads a picture as the cache does, and notes how and when that ended. */
function fetchWhole({ service, clock }: ReturnType<typeof setUp>) {
  // -1 stands for a load that has not ended, since 0 is a real end time for those that need no
  // wait.
  const result = { text: 'waiting', at: -1 };
  const run = async () => {
    const answer = await service.get(url, { 'If-None-Match': '"1"' });
    // The body must be read to its end: it is a generator, so `received` is published and the
    // answer let go only while somebody iterates.
    let bytes = 0;
    for await (const chunk of answer.body) bytes += chunk.length;
    return `${answer.status} with ${bytes}`;
  };
  const note = (text: string) => {
    result.text = text;
    result.at = clock.monotonic();
  };
  run().then(note, (error: Error) => note(`${error.name}: ${error.message}`));
  return result;
}

test('waits while the media host prepares the picture, and tells every step', async () => {
  const generating = { 'x-zelvora-media-state': 'generating', 'x-zelvora-media-event': 'preview.generating' };
  const scene = setUp(
    { status: 202, headers: generating },
    { status: 202, headers: { 'retry-after': '60' } },
    { chunks: ['abc', 'de'], headers: { 'content-length': '5' } },
  );
  const result = fetchWhole(scene);
  await scene.clock.advance(60_000);
  // 3 s for the first 202, which names no time, and 10 s for the second, whose 60 is cut to the
  // longest wait.
  expect(result).toEqual({ text: '200 with 5', at: 13_000 });
  // The second 202 first reports the state that was published just after the wait, at the same
  // moment, so nobody is told again. Then its missing event clears the old one. The two equal
  // `preparing again` differ in their elapsed time, 3 s and 13 s.
  expect(scene.told).toEqual([
    'waitingHeaders',
    'preparing',
    'preparing preview.generating',
    'preparing again preview.generating',
    'preparing again',
    'preparing again',
    'transferring again',
    'transferring 3 again',
    'transferring 5 again',
    'received 5 again',
  ]);
  // Each poll repeats the caller's conditional headers; without them a renewal could not end in a
  // 304.
  expect(scene.http.requests.map((request) => request.headers)).toEqual(
    Array(3).fill({ 'If-None-Match': '"1"' }),
  );
  expect(scene.http.open).toBe(0);
});

// The wait is held between 1 and 10 s, so 0 becomes 1. A missing value and a date both fail to
// parse as an integer and give 3.
test.each([
  [undefined, 3],
  ['0', 1],
  ['10', 10],
  ['Wed, 21 Oct 2026 07:28:00 GMT', 3],
])('retry-after %s waits %i s', async (retryAfter, seconds) => {
  const headers: Record<string, string> = retryAfter === undefined ? {} : { 'retry-after': retryAfter };
  const scene = setUp({ status: 202, headers }, {});
  const result = fetchWhole(scene);
  await scene.clock.advance(20_000);
  expect(result.at).toBe(seconds * 1000);
});

const notice = JSON.stringify({
  media: { schema: 'zelvora.media-state.v1', state: 'generating', event: 'preview.generating' },
});

// The body is read for its event only within bounds of size, time and type. Beyond them the event
// stays undefined, but the preparation goes on.
test.each<[string, ScriptedAnswer, string | undefined]>([
  ['a notice', { chunks: [notice] }, 'preview.generating'],
  ['an endless notice', { chunks: [notice, ' '.repeat(8_192)] }, undefined],
  ['a slow notice', { chunks: [notice], pace: 2_500 }, undefined],
  ['another type', { chunks: [notice], headers: { 'content-type': 'text/html' } }, undefined],
])('reads the preparation from %s', async (_, answer, event) => {
  const headers = { 'content-type': 'application/json; charset=utf-8' };
  // `answer` is spread last, so the case with headers of its own replaces the JSON type.
  const scene = setUp({ status: 202, headers, ...answer });
  fetchWhole(scene);
  // Before the slow notice would come at 2.5 s, and before the second request, which is at least 3
  // s away: no open answer means that the first was cancelled.
  await scene.clock.advance(2_100);
  expect(scene.transfers.state(url)).toMatchObject({ phase: 'preparing', mediaEvent: event });
  expect(scene.http.open).toBe(0);
});

/**
 * These texts must match the service's `failureStage` word for word.
 */
const limitPassed = 'مهلت بارگیری تصویر تمام شد.';
const notConnected = 'ارتباط برای بارگیری تصویر برقرار نشد.';
const refused = new ConnectionError('refused');

// Each row holds the answers, the outcome, its time in ms and part of the last state. Endless
// preparation ends at 80 s, not 90: another 10 s would reach the limit, so that wait is not begun.
// The silence limit of 20 s starts anew with each chunk, so two chunks 19 s apart pass at 38 s,
// while a first one due at 21 s fails. After a 202 the phase is no longer `waitingHeaders`, so a
// refused connection gets no `failureStage`.
test.each<[string, ScriptedAnswer[], string, number, object]>([
  [
    'no headers',
    [{ headAfter: 60_000 }],
    'TimeoutError: Image response headers timed out',
    20_000,
    { failureStage: limitPassed, elapsedMs: 20_000 },
  ],
  [
    'endless preparation',
    [{ status: 202, headers: { 'retry-after': '10' } }],
    'TimeoutError: Image preparation did not finish',
    80_000,
    { failureStage: limitPassed, status: 202 },
  ],
  ['no connection', [{ fails: refused }], 'ConnectionError: refused', 0, { failureStage: notConnected }],
  [
    'no connection after a wait',
    [{ status: 202 }, { fails: refused }],
    'ConnectionError: refused',
    3_000,
    { failureStage: undefined, status: 202, rerequested: true },
  ],
  [
    'a refusal',
    [{ status: 503, reason: 'upstream paused', headers: { server: 'nginx' }, chunks: ['x'] }],
    'ConnectionError: Image request returned HTTP 503',
    0,
    { status: 503, reason: 'upstream paused', serverHop: 'nginx' },
  ],
  [
    'a slow body that keeps coming',
    [{ chunks: ['abc', 'de'], pace: 19_000 }],
    '200 with 5',
    38_000,
    { phase: 'received' },
  ],
  [
    'a body that falls silent',
    [{ chunks: ['abc'], pace: 21_000, headers: { 'content-length': '9' } }],
    'TimeoutError: Image body timed out',
    20_000,
    { received: 0, total: 9, status: 200 },
  ],
  [
    'a broken body',
    [{ chunks: ['abc'], breaks: refused, headers: { 'content-length': '9' } }],
    'ConnectionError: refused',
    0,
    { received: 3, total: 9, status: 200, failureStage: undefined },
  ],
  [
    'endless redirects',
    [{ status: 302, headers: { location: '/b' } }],
    'ConnectionError: Redirect limit exceeded',
    0,
    { failureStage: notConnected },
  ],
  [
    'a redirect out of https',
    [{ status: 302, headers: { location: 'http://media/b' } }],
    'ConnectionError: Image request returned HTTP 302',
    0,
    { status: 302 },
  ],
])('%s', async (_, answers, text, at, state) => {
  const scene = setUp(...answers);
  const result = fetchWhole(scene);
  await scene.clock.advance(200_000);
  expect(result).toEqual({ text, at });
  // `state` overrides the default phase, for the slow body that does arrive whole.
  expect(scene.transfers.state(url)).toMatchObject({ phase: 'failed', ...state });
  expect(scene.http.open).toBe(0);
  // A time limit must take its timer along when the load ends, however it ends.
  expect(scene.clock.pending).toBe(0);
});

test('a request that a weak line has lost is sent once more before the photo counts as failed', async () => {
  const scene = setUp({ fails: refused }, { chunks: ['abc'] });
  const result = fetchWhole(scene);
  await settle();
  expect(result.text).toBe('200 with 3');
  // The repeat happens beneath the state reports, so the lost request leaves no trace in them.
  expect(scene.told.filter((state) => state.startsWith('failed'))).toEqual([]);
});

test('a host that is out of reach is not asked twice each time', async () => {
  const scene = setUp({ fails: refused });
  for (let photo = 0; photo < 5; photo++) {
    fetchWhole(scene);
    await settle();
  }
  // The first photo is sent twice, the four after it once: 2 + 4. Only an answer would allow a
  // repeat again.
  expect(scene.http.requests).toHaveLength(6);
});

test('follows redirects', async () => {
  const scene = setUp(
    { status: 301, headers: { location: '../b.webp' } },
    { status: 307, headers: { location: 'https://other/c.webp' } },
    { chunks: ['abc'] },
  );
  const result = fetchWhole(scene);
  await settle();
  expect(result.text).toBe('200 with 3');
  // Each location is resolved against the address that sent it.
  expect(scene.http.requests.map((request) => request.url)).toEqual([
    url,
    'https://media/b.webp',
    'https://other/c.webp',
  ]);
});

test('only the newest load of an address publishes', async () => {
  const scene = setUp({ headAfter: 5_000, status: 404 }, { headAfter: 1_000, chunks: ['abc'] });
  const [older, newer] = [fetchWhole(scene), fetchWhole(scene)];
  await scene.clock.advance(2_000);
  expect(newer.text).toBe('200 with 3');
  // The 404 comes at 5 s, when the newer load has ended and given up its entry. The older one
  // still may not publish, as its number is not the current one.
  await scene.clock.advance(9_000);
  expect(older.text).toBe('ConnectionError: Image request returned HTTP 404');
  expect(scene.transfers.state(url)?.phase).toBe('received');
});

test('remembers 120 addresses, tells nobody of equal states, and marks a drawn picture once', async () => {
  const { transfers, told, clock } = setUp();
  const { ImageLoadState } = await import('./image-load-state.ts');
  transfers.record(url, ImageLoadState.bytes(5, 5));
  transfers.record(url, ImageLoadState.bytes(5, 5));
  expect(told).toEqual(['decoding 5']);
  await clock.advance(70);
  transfers.rendered(url);
  transfers.rendered(url);
  // One for `decoding` and one for `ready`: the second `rendered` changes nothing.
  expect(told).toHaveLength(2);
  expect(transfers.state(url)).toMatchObject({ phase: 'ready', received: 5, total: 5, elapsedMs: 70 });
  // With these, `url` is the oldest of 121 and has to go, while the first of the new ones just
  // stays.
  for (let number = 0; number < 120; number++)
    transfers.record(`https://media/${number}`, ImageLoadState.loading);
  expect(transfers.state(url)).toBeUndefined();
  expect(transfers.state('https://media/0')).toBeDefined();
});
