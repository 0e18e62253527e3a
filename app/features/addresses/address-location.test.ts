/*
 * Feeds raw values to the parsers of points, map settings and typed coordinates, and compares what
 * comes out with the expected result or undefined. The map settings share one valid object, over
 * which a case spreads its own change, so a refusal can be traced to that change.
 */
import { expect, test } from 'vitest';
import type { JsonObject, JsonValue } from '../../base/json.ts';
import { AddressLocation } from './address-location.ts';
import { AddressMapConfig } from './address-map-config.ts';
import { coordinateInput } from './coordinate-input.ts';

// Both limits belong to the range: -90 and 180 pass, 90.5 and 180.1 don't. A null accuracy counts
// as absent, while a wrong one costs the whole point, even with sound coordinates.
test.each<[JsonValue, JsonObject | undefined]>([
  [
    { lat: '35.7', lon: 51.4 },
    { lat: 35.7, lon: 51.4 },
  ],
  [
    { lat: -90, lon: 180, accuracy: null },
    { lat: -90, lon: 180 },
  ],
  [
    { lat: 1, lon: 2, accuracy: 100_000 },
    { lat: 1, lon: 2, accuracy: 100_000 },
  ],
  [{ lat: 90.5, lon: 0 }, undefined],
  [{ lat: 0, lon: 180.1 }, undefined],
  [{ lat: 1, lon: 2, accuracy: -1 }, undefined],
  [{ lat: 1, lon: 2, accuracy: 100_001 }, undefined],
  [{ lat: 1, lon: 2, accuracy: 'near' }, undefined],
  [{ lat: true, lon: 2 }, undefined],
  [{ lat: '', lon: 2 }, undefined],
  [[1, 2], undefined],
])('%j is the point %j', (value, expected) => {
  expect(AddressLocation.fromJson(value)?.toJson()).toEqual(expected);
});

/**
 * Valid as it stands, so it must stay so for the refusals below to mean anything. It has no zooms,
 * which leaves them to the defaults.
 */
const map = {
  enabled: true,
  tile_url: 'https://tiles.example/{z}/{x}/{y}.png?key=1',
  attribution_text: ' Map data ',
  attribution_url: 'https://tiles.example/about',
  initial_lat: 35.7,
  initial_lon: '51.4',
};

test('a map without zooms gets the usual ones, and begins within its own', () => {
  const plain = AddressMapConfig.fromJson(map);
  expect(plain).toMatchObject({ minZoom: 3, maxZoom: 19, initialZoom: 12, attributionText: 'Map data' });
  // The wish of 25 is cut to the map's own 18, not refused.
  expect(AddressMapConfig.fromJson({ ...map, max_zoom: 18, initial_zoom: 25 })?.initialZoom).toBe(18);
});

// `min_zoom: 19` fails against the default maximum of 19, because the two may not be equal.
test.each<JsonObject>([
  { enabled: 'true' },
  { tile_url: 'http://tiles.example/{z}/{x}/{y}' },
  { tile_url: 'https://{s}.tiles.example/{z}/{x}/{y}' },
  { tile_url: 'https://tiles.example/{z}/{x}' },
  { tile_url: 'https://tiles.example:8443/{z}/{x}/{y}' },
  { tile_url: 'https://me@tiles.example/{z}/{x}/{y}' },
  { tile_url: 'https://tiles.example/{z}/{x}/{y}#a' },
  { tile_url: `https://tiles.example/{z}/{x}/{y}/${'a'.repeat(2048)}` },
  { attribution_url: null },
  { attribution_text: '  ' },
  { attribution_text: 'a'.repeat(201) },
  { initial_lat: 86 },
  { initial_lon: null },
  { min_zoom: 19 },
  { min_zoom: -1 },
  { max_zoom: 21 },
])('with %j there is no map', (change) => {
  expect(AddressMapConfig.fromJson({ ...map, ...change })).toBeUndefined();
});

// The Persian decimal sign "٫" separates decimals; a Latin or Persian comma makes the text no
// number.
test.each([
  ['۳۵٫۷۰۱۲', 35.7012],
  [' -51.5 ', -51.5],
  ['٣٥', 35],
  ['35,7', undefined],
  ['35،7', undefined],
  ['Infinity', undefined],
  ['1e999', undefined],
  ['0x10', undefined],
  ['', undefined],
])('%s typed as a coordinate means %s', (text, expected) => {
  expect(coordinateInput(text)).toBe(expected);
});
