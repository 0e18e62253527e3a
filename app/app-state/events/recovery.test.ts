import { expect, test } from 'vitest';
import { ValueNotifier } from '../../base/change-notifier.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import { Recovery } from './recovery.ts';

function scene() {
  const clock = new FakeClock();
  const reconnects = new ValueNotifier(0);
  const hub = { clock, foreground: true };
  return { clock, reconnects, hub, recovery: new Recovery(hub, reconnects) };
}

test('what failed is read again when the line is back, once', async () => {
  const { reconnects, recovery } = scene();
  let readings = 0;
  recovery.whenBack(() => readings++);
  const giveUp = recovery.whenBack(() => readings++);
  giveUp();
  reconnects.value++;
  reconnects.value++;
  expect(readings).toBe(1);
});

test('a busy shop is asked at longer and longer intervals, and by nobody who is away', async () => {
  const { clock, hub, recovery } = scene();
  const asked: number[] = [];
  const read = () => {
    asked.push(clock.monotonic() / 1000);
    recovery.whenBack(read);
  };
  recovery.whenBack(read);
  await clock.advance(60_000);
  expect(asked).toEqual([3, 9, 21, 45]);
  hub.foreground = false;
  await clock.advance(600_000);
  expect(asked).toHaveLength(4);
  hub.foreground = true;
  recovery.tryNow();
  expect(asked).toHaveLength(5);
});
