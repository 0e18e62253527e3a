import { afterEach, expect, test, vi } from 'vitest';
import { noteMovement, spareMoment } from './spare-moment.ts';

afterEach(() => void vi.useRealTimers());

test('work that nobody waits for waits for the shopper, but not for ever', async () => {
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout'] });
  let steps = 0;
  const work = async () => {
    await spareMoment();
    steps++;
  };
  const first = work();
  await vi.advanceTimersByTimeAsync(15_010);
  await first;
  expect(steps).toBe(1);

  noteMovement();
  const rested = work();
  await vi.advanceTimersByTimeAsync(150);
  noteMovement();
  await vi.advanceTimersByTimeAsync(190);
  expect(steps).toBe(1);
  await vi.advanceTimersByTimeAsync(20);
  await rested;
  expect(steps).toBe(2);

  noteMovement();
  const restless = work();
  for (let at = 0; at < 15_010; at += 10) {
    noteMovement();
    await vi.advanceTimersByTimeAsync(10);
  }
  await restless;
  expect(steps).toBe(3);
});
