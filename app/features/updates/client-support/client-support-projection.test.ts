import { expect, test } from 'vitest';
import type { JsonObject } from '../../../base/json.ts';
import type { UpdateCandidate } from '../background-update-status.ts';
import { ClientSupportProjection } from './client-support-projection.ts';

const answer = {
  schema: 1,
  distribution: 'direct',
  installed_version_code: 120,
  latest_version_code: 131,
  minimum_supported_version_code: 130,
  status: 'unsupported_version',
  update_source: 'direct',
};
const parse = (change: JsonObject) => ClientSupportProjection.parse({ ...answer, ...change }, 120, 5000);
const versions = (latest: number | null, minimum: number | null, status: string) => ({
  latest_version_code: latest,
  minimum_supported_version_code: minimum,
  status,
});

test.each([
  ['unsupportedVersion', {}],
  ['updateAvailable', versions(131, 120, 'update_available')],
  ['updateAvailable', versions(131, null, 'update_available')],
  ['supported', versions(120, null, 'supported')],
  ['unknown', { ...versions(null, null, 'unknown'), update_source: null }],
])('an answer that makes sense: %s', (status, change) => {
  expect(parse(change)).toMatchObject({ status, installedVersionCode: 120, checkedAt: 5000 });
});

test.each([
  ['an eighth key', { more: 1 }],
  ['another form', { schema: 2 }],
  ['another distribution', { distribution: 'bazaar' }],
  ['about another version', { installed_version_code: 121 }],
  ['a version beyond the highest', { latest_version_code: 2_100_000_001 }],
  ['a version as text', { minimum_supported_version_code: '130' }],
  ['a name that every object has', { status: 'constructor' }],
  ['no source', { update_source: null }],
  ['nothing new enough', versions(129, 130, 'unsupported_version')],
  ['unsupported without a minimum', versions(131, null, 'unsupported_version')],
  ['unsupported, yet new enough', versions(131, 120, 'unsupported_version')],
  ['an update for a version below the minimum', versions(131, 125, 'update_available')],
  ['an update to what is installed', versions(120, null, 'update_available')],
  ['supported without a latest version', versions(null, null, 'supported')],
  ['supported, yet outdated', versions(121, null, 'supported')],
  ['unknown with a latest version', { ...versions(131, null, 'unknown'), update_source: null }],
])('an answer that contradicts itself: %s', (_, change) => {
  expect(parse(change)).toBeUndefined();
});

test('an answer must be whole', () => {
  const { update_source: _, ...partial } = answer;
  for (const value of [partial, null, [], 'supported']) {
    expect(ClientSupportProjection.parse(value, 120, 0)).toBeUndefined();
  }
});

test('the lock ends with the very package of which shop and phone both speak', () => {
  const offer = { versionCode: 131, versionName: '1.31', sha256: 'a' } as UpdateCandidate;
  const locked = parse({});
  expect(locked?.matchesDirectOffer(offer, 5000, { ...offer })).toBe(true);
  expect(locked?.matchesDirectOffer(offer, 4999, offer)).toBe(false);
  expect(locked?.matchesDirectOffer(offer, undefined, offer)).toBe(false);
  expect(locked?.matchesDirectOffer(offer, 5000, { ...offer, sha256: 'b' })).toBe(false);
  expect(locked?.matchesDirectOffer({ ...offer, versionCode: 130 }, 5000, offer)).toBe(false);
  expect(locked?.matchesDirectOffer(offer, 5000, undefined)).toBe(false);
  expect(parse(versions(131, 120, 'update_available'))?.matchesDirectOffer(offer, 5000, offer)).toBe(false);
});
