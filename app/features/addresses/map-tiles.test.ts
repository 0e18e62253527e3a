/*
 * Runs tile loading against a scripted shop, a fake clock and an empty disk, and counts the
 * requests that a lost tile costs.
 */
import { expect, test } from 'vitest';
import { FakeClock, settle } from '../../base/fake-clock.testing.ts';
import { ScriptedShop } from '../../data/scripted-shop.testing.ts';
import type { Files } from '../../platform/platform.ts';
import { MapTiles } from './map-tiles.ts';

const noDisk = {
  directories: { cache: '/cache' },
  list: async () => [],
  read: () => Promise.reject(new Error('not_found')),
} as unknown as Files;

test.each([
  [2, 'is asked for until it comes'],
  [3, 'is given up in a while'],
])('a tile that the line loses %i times %s', async (losses) => {
  const shop = new ScriptedShop().on('/map/3/1/2', { body: 'tile' }).lose('/map/3/1/2', losses);
  const clock = new FakeClock();
  const tiles = new MapTiles({ http: shop, files: noDisk }, 'https://maps.example/map/{z}/{x}/{y}', clock);
  // Handles both outcomes at once, so a failure while the clock advances isn't an unhandled
  // rejection.
  const tile = tiles.load(3, 1, 2).then(
    (bytes) => new TextDecoder().decode(bytes),
    () => 'none',
  );
  await settle();
  // Two steps, since the pause of 1500 begins only after the second request has been lost.
  await clock.advance(500);
  await clock.advance(1500);
  expect([await tile, shop.requests.length]).toEqual([losses < 3 ? 'tile' : 'none', 3]);
});

test('a tile that has left the screen is not asked for again', async () => {
  const shop = new ScriptedShop();
  shop.online = false;
  const clock = new FakeClock();
  const tiles = new MapTiles({ http: shop, files: noDisk }, 'https://maps.example/{z}/{x}/{y}', clock);
  const gone = new AbortController();
  const tile = tiles.load(3, 1, 2, gone.signal).catch(() => 'none');
  await settle();
  // Falls into the pause after the first loss. The clock never advances here, so the abort itself
  // has to end the wait.
  gone.abort();
  expect([await tile, shop.requests.length]).toEqual(['none', 1]);
});
