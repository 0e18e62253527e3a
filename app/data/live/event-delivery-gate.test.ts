/*
 * Checks on a fake clock how long EventDeliveryGate holds a repeated event back, which ids it
 * ignores and what it forgets when full.
 */
import { beforeEach, expect, test } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { EventDeliveryGate } from './event-delivery-gate.ts';

const hour = 3_600_000;
let clock: FakeClock;
let gate: EventDeliveryGate;
beforeEach(() => {
  clock = new FakeClock();
  gate = new EventDeliveryGate({ clock });
});

// A refused repeat does not renew the hour: the one at 3,599,999 ms is refused, yet the next
// passes at 3,600,000.
test('an event passes once an hour for each kind and scope, counted from its first coming', async () => {
  const accept = () => gate.accept('shop:1', 'order.updated', 'session');
  expect([accept(), accept()]).toEqual([true, false]);
  expect(gate.accept('shop:1', 'cart.updated', 'session')).toBe(true);
  expect(gate.accept('shop:1', 'order.updated', 'other')).toBe(true);
  await clock.advance(hour - 1);
  expect(accept()).toBe(false);
  await clock.advance(1);
  expect(accept()).toBe(true);
  gate.clear();
  expect(accept()).toBe(true);
});

test('what has no readable id can never be held back', () => {
  // The long id is one character over the limit of 128.
  for (const id of [undefined, '', 'a b', 'a/b', 'a'.repeat(129), 'a\n']) {
    expect([gate.accept(id, 'k', 's'), gate.accept(id, 'k', 's')]).toEqual([true, true]);
  }
});

test('the 513th event pushes out the oldest alone', () => {
  for (let id = 0; id <= 512; id++) gate.accept(`e${id}`, 'k', 's');
  // e1 is asked first, since a refusal changes nothing, whereas accepting e0 again would push e1
  // out.
  expect(gate.accept('e1', 'k', 's')).toBe(false);
  expect(gate.accept('e0', 'k', 's')).toBe(true);
});
