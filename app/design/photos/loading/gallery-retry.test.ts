/*
 * Runs `GalleryRetry` through 25 failures on a fake clock, with `begin` before each `schedule`,
 * which does nothing while an earlier timer is still set.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { GalleryRetry } from './gallery-retry.ts';

test('the waits grow from 3 to 60 seconds; after 25 failures comes a silent one of 20 minutes', async () => {
  const clock = new FakeClock();
  const retried: boolean[] = [];
  const retries = new GalleryRetry(
    clock,
    ({ freshBudget }) => retried.push(freshBudget),
    () => undefined,
  );
  const waits: (number | undefined)[] = [];
  for (let failure = 1; failure <= 25; failure++) {
    retries.begin({ keepBudget: true });
    retries.noteFailure();
    retries.schedule();
    waits.push(retries.seconds);
  }
  // The fifth wait is 3 * 2^4 = 48; from the sixth on 96 is capped at 60, and the 25th shows no
  // countdown.
  expect(waits).toEqual([3, 6, 12, 24, 48, ...Array(19).fill(60), undefined]);
  expect([retries.isExhausted, retries.abandonCountdown()]).toEqual([true, false]);
  await clock.advance(1_199_999);
  expect(retried).toEqual([]);
  await clock.advance(1);
  expect([retried, retries.isOverdue]).toEqual([[true], true]);

  retries.begin({ keepBudget: false });
  retries.noteFailure();
  retries.schedule();
  expect(retries.seconds).toBe(3);
});
