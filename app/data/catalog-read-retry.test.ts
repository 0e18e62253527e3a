/*
 * Drives the retry with a fake clock and a hub that records each run, so that waits are checked to
 * the millisecond. The tests change `hub.context` or `hub.allowed` between a request and its time
 * to see what is dropped.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../base/fake-clock.testing.ts';
import { CatalogReadRetry, type CatalogRetryWork } from './catalog-read-retry.ts';

function setUp() {
  const clock = new FakeClock();
  const hub = { context: [1, 'a'] as unknown[], allowed: true, runs: [] as CatalogRetryWork[] };
  const retry = new CatalogReadRetry(
    { currentContext: () => hub.context, allowed: () => hub.allowed, run: (work) => hub.runs.push(work) },
    clock,
  );
  return { clock, hub, retry };
}

test('failures within a second are read again together, twice at most', async () => {
  const { clock, hub, retry } = setUp();
  const page = {};
  retry.request([1, 'a'], { ids: [1] });
  await clock.advance(900);
  retry.request([1, 'a'], { listing: true, pdp: { page, productId: 5 } });
  retry.request([1, 'a'], { ids: [2] });
  // The wait counts from the first request: later ones join its timer and don't put it off, so 900
  // + 100 ms are enough.
  await clock.advance(100);
  expect(hub.runs).toEqual([{ ids: new Set([1, 2]), listing: true, pdp: { page, productId: 5 } }]);

  retry.request([1, 'a'], { ids: [3] });
  await clock.advance(1999);
  expect(hub.runs).toHaveLength(1);
  await clock.advance(1);
  expect(hub.runs[1]).toEqual({ ids: new Set([3]), listing: false, pdp: undefined });

  // Two runs have used up both waits, so no timer starts until `reset`.
  retry.request([1, 'a'], { ids: [4] });
  expect(clock.pending).toBe(0);
  retry.reset();
  retry.request([1, 'a'], { ids: [5] });
  await clock.advance(1000);
  expect(hub.runs[2]?.ids).toEqual(new Set([5]));
});

test('work of another context neither runs nor disturbs', async () => {
  const { clock, hub, retry } = setUp();
  retry.request([1, 'a'], { ids: [1] });
  retry.request([0, 'a'], { ids: [9] });
  hub.context = [2, 'a'];
  await clock.advance(1000);
  expect(hub.runs).toEqual([]);
  retry.request([2, 'a'], { ids: [2] });
  await clock.advance(1000);
  expect(hub.runs).toEqual([{ ids: new Set([2]), listing: false, pdp: undefined }]);
});

test('a retry that comes in the background is dropped and costs no attempt', async () => {
  const { clock, hub, retry } = setUp();
  retry.request([1, 'a'], { ids: [1] });
  hub.allowed = false;
  await clock.advance(1000);
  hub.allowed = true;
  // The dropped run took product 1 with it but left the count of attempts at zero, so the next
  // wait is 1000 ms again, not 2000.
  retry.request([1, 'a'], { listing: true });
  await clock.advance(1000);
  expect(hub.runs).toEqual([{ ids: new Set(), listing: true, pdp: undefined }]);
});
