/*
 * Pins down which content judgements, proofs, timestamps and signal bodies are accepted and which
 * are refused, with the exact error for each fault in a judgement. The judgement tests start from
 * one valid object and spread a small change over it, so a row fails for that change alone.
 * Nothing is shared but constants, so the tests can run in any order.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { JsonObject } from '../../base/json.ts';
import { utcTimeText } from '../../base/utc-time.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';
import { contentClientVersion } from './content-client-version.ts';
import { ContentQuality } from './content-quality.ts';
import { ContentProof } from './content-quality-grant.ts';
import { contentSignalPayloadHash, validateContentSignalBody } from './content-signal.ts';
import { contentUtcTime } from './content-time.ts';

/**
 * Long enough to pass as a digest, so it serves as revision and as the tail of the snapshot token.
 */
const revision = 'a'.repeat(64);
/**
 * Valid for a description only: the policy lists "title_only" under no other field.
 */
const missing = { state: 'missing', reason: 'title_only' };
const image = { state: 'present', reason: 'gallery_available' };
const description = { state: 'present', reason: 'authored_text' };
/**
 * Counts neither as a gap nor as unknown, so the judgement below can still be "content_ready".
 */
const pinout = { state: 'not_applicable', reason: 'editorial_not_applicable' };
/**
 * The assessed fields stand in another order than in the reader's own list, which compares them as
 * a set.
 */
const sound: JsonObject = {
  policy_version: 1,
  product_id: 7,
  research_parent_id: 7,
  revision,
  requestable: false,
  fields: { image, description, pinout },
  assessed_fields: ['pinout', 'image', 'description'],
  missing: [],
  outcome: 'content_ready',
  snapshot_token: `a.${revision}`,
  valid_until: '2027-01-01T00:00:00Z',
};

// The spread is shallow, so a row that changes one field must give all of "fields" anew. Repeating
// "image" keeps the length at three but fails as a set. The long token has 8128 + 1 + 64 = 8193
// characters, one above the limit. The timestamp is read last, so its row must pass all the other
// checks first.
test.each<[string, JsonObject]>([
  ['Invalid content quality identity', { product_id: 8 }],
  ['Invalid content object', { fields: { image, description, pinout: 1 } }],
  ['Invalid content quality fields', { fields: { image, description } }],
  ['Invalid content quality fields', { fields: { image, description, pinout, price: image } }],
  [
    'Invalid content field',
    { fields: { image, description: { ...missing, reason: 'authored_text' }, pinout } },
  ],
  ['Invalid content field metadata', { fields: { image: { ...image, revision: 'a' }, description, pinout } }],
  [
    'Invalid content field metadata',
    { fields: { image, description, pinout: { state: 'present', reason: 'normalized_pinout' } } },
  ],
  ['Invalid content assessment scope', { assessed_fields: ['image', 'image', 'pinout'] }],
  ['Invalid content quality reasons', { missing: ['missing_image', 'missing_image'] }],
  [
    'Inconsistent content quality',
    { missing: ['missing_pinout'], requestable: true, outcome: 'content_gap' },
  ],
  ['Inconsistent content quality', { snapshot_token: `${'a'.repeat(8128)}.${revision}` }],
  ['Invalid content timestamp', { valid_until: '2027-02-30T00:00:00Z' }],
])('%s', (message, change) => {
  // The anchors matter: "Invalid content field" is also the start of "Invalid content field
  // metadata", and an unanchored match would confuse the two.
  expect(() => ContentQuality.fromJson({ ...sound, ...change }, 7)).toThrow(new RegExp(`^${message}$`));
});

test('what is missing can be asked for; what was never judged changes nothing', () => {
  const specifications = { state: 'unknown', reason: 'completeness_policy_unclassified' };
  expect(
    ContentQuality.fromJson({ ...sound, fields: { image, description, pinout, specifications } }, 7),
  ).toMatchObject({ outcome: 'content_ready', requestable: false });
  // These three must change together with the field's state, or the judgement is refused as
  // inconsistent.
  const gap = { missing: ['missing_description'], requestable: true, outcome: 'content_gap' };
  const judged = { ...sound, ...gap, fields: { image, description: missing, pinout } };
  expect(ContentQuality.fromJson(judged, 7).requestable).toBe(true);
});

// A row with undefined expects a refusal. Microseconds must survive the way into a number and
// back; a seventh decimal is refused, not rounded.
test.each([
  ['2025-03-01T10:20:30Z', '2025-03-01T10:20:30.000Z'],
  ['2025-03-01T10:20:30.5+00:00', '2025-03-01T10:20:30.500Z'],
  ['2025-03-01T10:20:30.123456Z', '2025-03-01T10:20:30.123456Z'],
  ['2025-03-01T10:20:30.000007Z', '2025-03-01T10:20:30.000007Z'],
  ['2025-03-01T10:20:30+01:00', undefined],
  ['2025-03-01 10:20:30Z', undefined],
  ['2025-03-01T24:00:00Z', undefined],
  ['2025-03-01T10:20:30.1234567Z', undefined],
])('%s is the instant %s', (text, written) => {
  if (written) expect(utcTimeText(contentUtcTime(text))).toBe(written);
  else expect(() => contentUtcTime(text)).toThrow('Invalid content timestamp');
});

// The longest life is 900,000 ms: 08:00:00 to 08:15:00 just fits, one second more does not, and an
// end equal to the start is no life at all. A space lies just below the permitted characters.
test.each([
  ['a'.repeat(8192), '2026-12-30T08:15:00Z', true],
  ['a'.repeat(8193), '2026-12-30T08:15:00Z', false],
  ['a b', '2026-12-30T08:15:00Z', false],
  ['a', '2026-12-30T08:15:01Z', false],
  ['a', '2026-12-30T08:00:00Z', false],
])('a proof %# is taken or not', (token, end, isSound) => {
  const read = () => ContentProof.fromJson({ token, expires_at: end, server_time: '2026-12-30T08:00:00Z' });
  if (isSound) expect(read().token).toBe(token);
  else expect(read).toThrow('Invalid content admission proof');
});

test('a signal is one and the same in any order of writing, and another for another product', () => {
  const body: JsonObject = {
    intent_id: '01234567-89ab-4cde-8f01-23456789abcd',
    intent_created_at: '2026-12-30T08:00:00Z',
    kind: 'visible_view',
    quality_revision: revision,
    platform: 'wordpress',
    outcome: 'content_ready',
  };
  // Same entries, opposite insertion order, so a hash over the plain JSON text would differ.
  const turned = Object.fromEntries(Object.entries(body).reverse());
  expect(contentSignalPayloadHash(7, turned)).toBe(contentSignalPayloadHash(7, body));
  // The body holds no product id, so the difference can come only from the first argument.
  expect(contentSignalPayloadHash(8, body)).not.toBe(contentSignalPayloadHash(7, body));
  const faulty: JsonObject[] = [
    { kind: 'request' },
    { client_version: '-1' },
    { more: 1 },
    { platform: 'other' },
  ];
  for (const change of faulty)
    expect(() => validateContentSignalBody(7, { ...body, ...change })).toThrow(
      'Invalid immutable content intent',
    );
});

// A version comes back only for the expected package with a usable version code; the other replies
// give undefined instead of an error.
test.each<[HostValue, string | undefined]>([
  [{ package_name: 'ir.zelvora.app', version_name: '2.4.0', version_code: 240 }, 'android-2.4.0+240'],
  [{ package_name: 'ir.zelvora.app', version_name: '2.4.0', version_code: 0 }, undefined],
  [{ package_name: 'other', version_name: '2.4.0', version_code: 240 }, undefined],
  [null, undefined],
])('the phone says %j', async (reply, version) => {
  // Gives the same reply to whatever call is made; the cast is needed because only "invoke" exists
  // here.
  const channels = { invoke: async () => reply } as unknown as Channels;
  expect(await contentClientVersion(channels, new FakeClock())).toBe(version);
});
