/*
 * Takes leases from the gate by drawing pages, then claims them after time has passed or after
 * pages were hidden or closed. Each test builds its own gate, so no claim or episode carries over,
 * and time moves by `advance` alone.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../base/fake-clock.testing.ts';
import { PdpVisibilityGate, type PdpVisibilityLease } from './pdp-visibility-gate.ts';

function setUp() {
  const clock = new FakeClock();
  const gate = new PdpVisibilityGate(clock);
  const show = (page: object, productId = 7) =>
    gate.presentAfterFrame(true, true, page, productId) as PdpVisibilityLease;
  return { clock, gate, show };
}

test('an episode is claimed once, a product once in 15 seconds', async () => {
  const { clock, gate, show } = setUp();
  const lease = show({});
  expect(gate.claim(lease)).toBe(true);
  expect(gate.claim(lease)).toBe(false);

  await clock.advance(14_999);
  // A new page object begins a new episode, so the refusal that follows comes from the product's
  // window: 14,999 ms is one short of 15,000.
  const early = show({});
  expect(gate.claim(early)).toBe(false);
  await clock.advance(1);
  expect(gate.claim(early)).toBe(false); // spent by the first attempt
  expect(gate.claim(show({}))).toBe(true);
  expect(gate.claim(show({}, 8))).toBe(true);
});

test('work that began before the page was hidden may not tell of it', () => {
  const { gate, show } = setUp();
  const page = {};
  const before = show(page);
  expect(show(page)).toEqual(before);
  gate.suspend({});
  gate.release({});
  expect(gate.lease).toEqual(before);

  gate.suspend(page);
  expect(gate.claim(before)).toBe(false);
  // Hiding and showing each raise the generation, here from 2 to 4, so `before` is refused
  // although its episode is still the same object.
  const after = show(page);
  expect(after.episode.intentId).toBe(before.episode.intentId);
  expect(gate.claim(before)).toBe(false);
  expect(gate.claim(after)).toBe(true);

  gate.release(page);
  expect(gate.lease).toBeUndefined();
  expect(show(page).episode.intentId).not.toBe(before.episode.intentId);
});

test('a page without a product, or in the background, is hidden', () => {
  const { gate, show } = setUp();
  const page = {};
  for (const [foreground, shown, id] of [
    [true, true, 0],
    [false, true, 7],
    [true, false, 7],
  ] as const) {
    show(page);
    expect(gate.presentAfterFrame(foreground, shown, page, id)).toBeUndefined();
    expect(gate.lease).toBeUndefined();
  }
});
