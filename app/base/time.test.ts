/*
 * Checks how instants are read, in what order the fake clock runs timers, how the system clock
 * holds long waits and how back-off grows. Each test builds what it needs, so none depends on
 * another. Only the month-long wait swaps the global timers, and it puts them back even when an
 * expectation fails.
 */
import { expect, test, vi } from 'vitest';
import { BackOff } from './back-off.ts';
import { systemClock } from './clock.ts';
import { FakeClock } from './fake-clock.testing.ts';
import { instantText, parseInstant } from './instant.ts';

test('instants: no zone is local time, a bare date is local midnight, fractions have any length', () => {
  expect(parseInstant('2026-12-30T08:00:00.1234567Z')).toBe(Date.UTC(2026, 11, 30, 8, 0, 0, 123));
  expect(parseInstant('2026-12-30T08:00:00+03:30')).toBe(Date.UTC(2026, 11, 30, 4, 30));
  expect(parseInstant('2026-12-30 08:00')).toBe(new Date(2026, 11, 30, 8).getTime());
  expect(parseInstant('2026-12-30')).toBe(new Date(2026, 11, 30).getTime());
  // February 2026 has 28 days, so day 30 runs over to 2 March.
  expect(instantText(parseInstant('2026-02-30T00:00:00Z') ?? 0)).toBe('2026-03-02T00:00:00.000Z');
  for (const text of ['', 'now', '30/12/2026', '2026-12-30T', null, 5])
    expect(parseInstant(text)).toBeUndefined();
});

test('the test clock runs timers in order, also those that timers set', async () => {
  const clock = new FakeClock();
  const seen: string[] = [];
  clock.after(20, () => seen.push('late'));
  clock.after(10, () => {
    seen.push('early');
    clock.after(5, () => seen.push('inner'));
  });
  const every = clock.every(8, () => seen.push('tick'));
  await clock.advance(20);
  every.cancel();
  await clock.advance(100);
  // The times behind this order are 8, 10, 15, 16 and 20; the tick due at 24 was cancelled before
  // the further 100 ms.
  expect(seen).toEqual(['tick', 'early', 'inner', 'tick', 'late']);
});

test('a wait of a month is a month, though no timer runs that long', () => {
  vi.useFakeTimers();
  try {
    const day = 86_400_000;
    const action = vi.fn();
    // 30 days are 2,592,000,000 ms, more than the 2,147,483,647 that a platform timer can hold.
    const timer = systemClock.after(30 * day, action);
    vi.advanceTimersByTime(30 * day - 1);
    expect([timer.active, action.mock.calls.length]).toEqual([true, 0]);
    vi.advanceTimersByTime(1);
    expect([timer.active, action.mock.calls.length]).toEqual([false, 1]);
  } finally {
    vi.useRealTimers();
  }
});

test('back-off doubles up to its longest wait and never overflows', () => {
  const backOff = new BackOff(1000, 60_000);
  expect([1, 2, 3].map(() => backOff.next())).toEqual([1000, 2000, 4000]);
  // Unbounded doubling from 1000 would reach Infinity after some 1,014 steps.
  for (let failures = 0; failures < 5000; failures++) backOff.next();
  expect(backOff.next()).toBe(60_000);
});
