/*
 * Runs `ContentDemandApi` over a `BoundedHttp` with a scripted shop and a fake clock, so that
 * statuses, headers, bodies and time limits are checked without a network or real waiting. The
 * fixtures build on one another: the signal body takes the revision of the grant, the answer takes
 * the hash of that body, and receipt and rejection extend the answer. A test then changes one part
 * and compares the text of the failure that comes out.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { BoundedHttp } from '../../data/bounded-http.ts';
import { type ScriptedAnswer, ScriptedShop } from '../../data/scripted-shop.testing.ts';
import { StoreApiRoutes } from '../../data/store-api-routes.ts';
import { ContentDemandApi } from './content-demand-api.ts';
import { contentSignalPayloadHash, validateContentSignalBody } from './content-signal.ts';

const json = { 'content-type': 'application/json' };
/**
 * Grant, snapshot token and signal body share this value; `signal` refuses a judgement whose
 * revision differs from that of the body.
 */
const revision = 'a'.repeat(64);
const grant: JsonObject = {
  schema_version: 1,
  content_quality: {
    policy_version: 1,
    product_id: 7,
    research_parent_id: 6,
    revision,
    requestable: true,
    fields: {
      image: { state: 'missing', reason: 'confirmed_none' },
      description: { state: 'present', reason: 'authored_text' },
      pinout: { state: 'not_applicable', reason: 'editorial_not_applicable' },
    },
    assessed_fields: ['image', 'description', 'pinout'],
    missing: ['missing_image'],
    outcome: 'content_gap',
    snapshot_token: `a.${revision}`,
    valid_until: '2027-01-01T00:00:00Z',
  },
  proof: {
    token: 'proof',
    expires_at: '2026-12-30T08:15:00Z',
    server_time: '2026-12-30T08:00:00.123456Z',
  },
  unique_request_count: 4,
};
const body = validateContentSignalBody(7, {
  intent_id: '01234567-89ab-4cde-8f01-23456789abcd',
  intent_created_at: '2026-12-30T08:00:00Z',
  kind: 'request',
  quality_revision: revision,
  platform: 'flutter_android',
  outcome: 'content_gap',
});
/**
 * What receipt and rejection have in common. The hash is computed from `body` rather than written
 * out, so a change to the body does not break the match.
 */
const answer: JsonObject = {
  schema_version: 1,
  intent_id: body.intent_id,
  product_id: 7,
  kind: 'request',
  payload_hash: contentSignalPayloadHash(7, body),
  receipt_id: 'c'.repeat(64),
};
const receipt: JsonObject = {
  ...answer,
  research_parent_id: 6,
  admission_state: 'committed',
  disposition: 'admitted',
  event_id: 'd'.repeat(64),
  notification_state: 'pending',
  admitted_at: '2026-12-30T08:00:01Z',
};
const rejection: JsonObject = {
  ...answer,
  admission_state: 'not_admitted',
  terminal: true,
  code: 'content_gap_resolved',
  http_status: 409,
  notification_state: 'not_required',
  event_id: null,
  rejected_at: '2026-12-30T08:00:01Z',
};

/**
 * Each call builds a new api, so an answer remembered in one test cannot clash with one in
 * another. The good grant is scripted from the start; a test that calls `shop.on` again for the
 * same path replaces it.
 */
function scene() {
  const clock = new FakeClock();
  const shop = new ScriptedShop().on('/app-api/products/7/content-quality', { body: grant, headers: json });
  const api = new ContentDemandApi(
    new StoreApiRoutes(),
    'https://zelvora.example/',
    new BoundedHttp(shop, clock),
    clock,
  );
  return { clock, shop, api };
}

/**
 * Turns either outcome into text, so that one comparison covers both: a success gives `ended
 * well`, a failure its own string with code and status.
 */
const failure = (work: Promise<unknown>) => work.then(() => 'ended well', String);

// Each address breaks one thing: the scheme, the port, user information, a query, the host. The
// constructor itself refuses them, so no request has to be scripted.
test.each([
  'http://zelvora.example',
  'https://zelvora.example:8443',
  'https://me@zelvora.example',
  'https://zelvora.example/?a',
  'https://elsewhere.example',
])('%s is not the shop', (base) => {
  const http = new BoundedHttp(new ScriptedShop());
  expect(() => new ContentDemandApi(new StoreApiRoutes(), base, http)).toThrow(
    'Invalid content gateway configuration',
  );
});

// The columns are a name, the answer, the text of the failure and the expected delay in
// milliseconds, which is undefined when left out. A `retry-after` of 120 seconds gives 120,000,
// and one of 100,000 seconds, more than the 86,400 of a day, gives none. With two dates the delay
// is their difference: 07:01:30 less 07:00:00 is 90,000. The case with `1.0` edits the text,
// because a parsed number no longer differs from 1.
test.each<[string, ScriptedAnswer, string, number?]>([
  ['a redirect', { status: 302, body: grant, headers: json }, 'content_redirect_denied, status: 302'],
  ['another success', { status: 201, body: grant, headers: json }, 'content_response_invalid, status: 201'],
  [
    'a web page',
    { body: grant, headers: { 'content-type': 'text/html' } },
    'content_response_invalid, status: 200',
  ],
  [
    'a version that is no whole number',
    { body: JSON.stringify(grant).replace('"policy_version":1', '"policy_version":1.0'), headers: json },
    'content_response_invalid, status: 200',
  ],
  [
    'too much',
    { body: `{"a":"${'a'.repeat(32_768)}"}`, headers: json },
    'content_response_invalid, status: 200',
  ],
  [
    'a broken header',
    { body: grant, headers: { ...json, a: 'b\nc' } },
    'content_response_invalid, status: 200',
  ],
  [
    'a known code',
    { status: 500, body: { code: 'content_admission_unavailable' }, headers: json },
    'content_admission_unavailable, status: 500',
  ],
  [
    'an unknown code',
    { status: 500, body: { code: 'oops' }, headers: json },
    'content_http_error, status: 500',
  ],
  ['too many requests', { status: 429 }, 'rate_limited, status: 429'],
  ['patience', { status: 429, headers: { 'retry-after': '120' } }, 'rate_limited, status: 429', 120_000],
  [
    'a day too much',
    { status: 503, headers: { 'retry-after': '100000' } },
    'content_http_error, status: 503',
  ],
  [
    'a date to wait for',
    {
      status: 503,
      headers: { date: 'Wed, 30 Dec 2026 07:00:00 GMT', 'retry-after': 'Wed, 30 Dec 2026 07:01:30 GMT' },
    },
    'content_http_error, status: 503',
    90_000,
  ],
])('asked for a judgement, the shop answers with %s', async (_, given, text, retryAfter) => {
  const { api, shop } = scene();
  shop.on('/app-api/products/7/content-quality', given);
  // The failure is caught as a value, because both its text and its `retryAfter` are checked.
  const error: unknown = await api.quality(7).catch((reason: unknown) => reason);
  expect(String(error)).toBe(`ContentDemandFailure(${text})`);
  expect(error).toHaveProperty('retryAfter', retryAfter);
});

test('an answer that does not come ends after 18 seconds, and nothing is asked for a product without an id', async () => {
  const { api, shop, clock } = scene();
  // The id is refused while the path is built, so the 400 comes from the client and the list of
  // requests stays empty.
  expect(await failure(api.quality(0))).toBe('ContentDemandFailure(content_product_invalid, status: 400)');
  expect(shop.requests).toEqual([]);
  // This answer never settles, so only the time limit can end the call.
  shop.on('/app-api/products/7/content-quality', () => new Promise(() => undefined));
  const asked = failure(api.quality(7));
  // The clock moves after the question was asked, since the limit counts from there. No answer
  // came, hence the status null.
  await clock.advance(18_000);
  expect(await asked).toBe('ContentDemandFailure(content_timeout, status: null)');
});

// The third column is what the shop says, the last how the call ends. A status of 201 stands for a
// new admission, so a `deduplicated` receipt contradicts it. In the last case the body says 409
// under a status of 410: the code is still known and gives the same text, but no final rejection
// is attached.
test.each<[string, number, JsonObject, string]>([
  ['taken', 201, receipt, 'ended well'],
  ['taken before', 200, receipt, 'ended well'],
  ['taken for another product', 200, { ...receipt, product_id: 8 }, 'content_receipt_invalid, status: 200'],
  [
    'taken for another family',
    200,
    { ...receipt, research_parent_id: 7 },
    'content_receipt_invalid, status: 200',
  ],
  [
    'new and known at once',
    201,
    { ...receipt, disposition: 'deduplicated', event_id: null, notification_state: 'not_required' },
    'content_receipt_invalid, status: 201',
  ],
  ['refused for good', 409, rejection, 'content_gap_resolved, status: 409'],
  ['refused for another reason than its status', 410, rejection, 'content_gap_resolved, status: 410'],
])('a request is %s', async (_, status, body_, text) => {
  const { api, shop } = scene();
  const { quality, ...others } = await api.quality(7);
  shop.on('/app-api/products/7/content-signals', { status, body: body_, headers: json });
  // One promise is looked at twice, first for its text and then for its `rejection`, so only one
  // signal is sent.
  const sent = api.signal(7, { quality, ...others }, body, quality);
  expect(await failure(sent)).toBe(text === 'ended well' ? text : `ContentDemandFailure(${text})`);
  const error: unknown = await sent.catch((reason: unknown) => reason);
  if (status > 400) expect(error).toHaveProperty('rejection', status === 409 ? expect.anything() : undefined);
});

test('a shop that changes its answer is caught; a signal without a judgement is not sent', async () => {
  const { api, shop } = scene();
  const granted = await api.quality(7);
  shop.on('/app-api/products/7/content-signals', { body: receipt, headers: json });
  await api.signal(7, granted, body, granted.quality);
  // Without a judgement the signal passes only because of `recoverOnly`. The same receipt as
  // before is no contradiction.
  await api.signal(7, granted, body, undefined, { recoverOnly: true });
  // One second of difference in the time of admission is enough to count as another answer to the
  // same intent.
  const changed = { ...receipt, admitted_at: '2026-12-30T08:00:02Z' };
  shop.on('/app-api/products/7/content-signals', { body: changed, headers: json });
  expect(await failure(api.signal(7, granted, body, granted.quality))).toContain('content_receipt_changed');
  // Empties the record of requests, so that the last check sees only what the refused signal would
  // have added.
  shop.takePaths();
  expect(await failure(api.signal(7, granted, body, undefined))).toContain('content_intent_invalid');
  expect(shop.requests).toEqual([]);
});
