/*
 * Checks where the directions to the shop lead: an acceptable map link is returned as it stands, a
 * place becomes a geo address, and the rest gives nothing.
 */
import { expect, test } from 'vitest';
import { buildSettings } from '../../base/build-settings.ts';
import type { JsonObject } from '../../base/json.ts';
import { businessDirectionsUri } from './store-directions.ts';

const link = `https://${buildSettings.mapLinkHost}`;
const search = `https://${buildSettings.mapSearchHost}/maps/search/`;
/**
 * The longitude is a text on purpose, as numbers may come in either form.
 */
const location = { latitude: 35.7, longitude: '51.4' };

// A null link counts as none, so the place is used. 90 and -180 are still within range, whole
// numbers get ".0", and a shop without a name leaves empty brackets, encoded as "%28%29".
test.each<[JsonObject, string]>([
  [{ map_url: `${link}/aB_9-/` }, `${link}/aB_9-/`],
  [{ map_url: `${search}?api=1&query=-35.7,51` }, `${search}?api=1&query=-35.7,51`],
  [{ location, name: 'Shop' }, 'geo:35.7,51.4?q=35.7%2C51.4%28Shop%29'],
  [{ map_url: null, location: { latitude: 90, longitude: -180 } }, 'geo:90.0,-180.0?q=90.0%2C-180.0%28%29'],
])('%j leads to %s', (business, expected) => {
  expect(businessDirectionsUri(business)?.toString()).toBe(expected);
});

// Most refused links come with a sound location, so falling back to the place would give
// directions and fail the test.
test.each<JsonObject>([
  {},
  { map_url: '', location },
  { map_url: 5, location },
  { map_url: `${link}/${'a'.repeat(2048)}`, location },
  { map_url: `${link}/a b`, location },
  { map_url: `${link}/a?x=1`, location },
  { map_url: `${link}/a/b`, location },
  { map_url: `${link}/a#x`, location },
  { map_url: `${link}:8443/a`, location },
  { map_url: `https://me@${buildSettings.mapLinkHost}/a`, location },
  { map_url: 'https://elsewhere.example/a', location },
  { map_url: `${search}?api=2&query=35,51`, location },
  { map_url: `${search}?api=1&api=1&query=35,51`, location },
  { map_url: `${search}?api=1&query=35,51&x=1`, location },
  { map_url: `${search}?api=1&query=91,10`, location },
  { map_url: `${search}?api=1&query=35,51,2`, location },
  { map_url: `${search}?api=1&query=,`, location },
  { map_url: `${search}?api=1&query=%ff`, location },
  { location: { latitude: 'abc', longitude: 5 } },
  { location: { latitude: 95, longitude: 5 } },
  { location: { latitude: '1e999', longitude: 5 } },
  { location: { latitude: 5 } },
])('%j gives no directions', (business) => {
  expect(businessDirectionsUri(business)).toBeUndefined();
});
