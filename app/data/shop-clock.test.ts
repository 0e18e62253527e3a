/*
 * Checks how the clock derives the shop's time from `date` headers and carries it on between
 * answers. The fake phone has two separate controls: `advance` lets time pass, while
 * `setWallClock` changes only what the phone claims.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../base/fake-clock.testing.ts';
import { ShopClock } from './shop-clock.ts';

test('the time is that of the last answer which the shop itself has given, whatever the phone says', async () => {
  const phone = new FakeClock();
  const clock = new ShopClock(phone);
  expect(clock.now()).toBe(phone.now());
  const noon = Date.UTC(2026, 0, 5, 12);
  const date = new Date(noon).toUTCString();
  clock.hear(new Map([['date', date]]));
  phone.setWallClock(0);
  await phone.advance(60_000);
  // A cached answer, an unreadable date and a missing one are all ignored, so the clock stays at
  // noon plus the minute that passed.
  for (const headers of [{ date, age: '3600' }, { date: 'noon' }, {}]) {
    clock.hear(new Map(Object.entries(headers)));
    expect(clock.now()).toBe(noon + 60_000);
  }
  clock.hear(new Map(Object.entries({ date, age: '0' })));
  expect(clock.now()).toBe(noon);
  await phone.advance(1900);
  // The header knows whole seconds only: noon + 1000 fits anything up to noon + 1999, so the clock
  // keeps its finer noon + 1900.
  clock.hear(new Map([['date', new Date(noon + 1000).toUTCString()]]));
  expect(clock.now()).toBe(noon + 1900);
});

test('one answer that is far ahead of the others ends nothing; two of them are right', async () => {
  const phone = new FakeClock();
  const clock = new ShopClock(phone);
  const hear = (days: number) => {
    const date = new Date(phone.now() + days * 86_400_000).toUTCString();
    clock.hear(new Map([['date', date]]));
    return Math.round((clock.now() - phone.now()) / 86_400_000);
  };
  // Each 400 stands alone, as the 0 after it breaks the row; below, the second 400 running is
  // believed.
  expect([0, 400, 0, 400, 0].map(hear)).toEqual([0, 0, 0, 0, 0]);
  expect([400, 400].map(hear)).toEqual([0, 400]);
  expect(hear(0)).toBe(0);
  // The phone's own clock tells that it has slept for so long.
  phone.setWallClock(phone.now() + 5 * 86_400_000);
  expect(hear(0)).toBe(0);
});

test('what a phone is ahead is known at its next start; a phone that was behind may have been set since', () => {
  const kept = new Map<string, number>();
  const memory = {
    getInt: (key: string) => kept.get(key),
    setInt: async (key: string, value: number) => Boolean(kept.set(key, value)),
  };
  const phone = new FakeClock(Date.UTC(2026, 0, 5, 12));
  const hours = (ahead: number) => {
    const date = new Date(phone.now() - ahead * 3_600_000).toUTCString();
    new ShopClock(phone, memory).hear(new Map([['date', date]]));
    // A second clock on the same memory plays the next start. Two hours ahead are corrected, while
    // five hours behind leave the phone's time as it is.
    return (phone.now() - new ShopClock(phone, memory).now()) / 3_600_000;
  };
  expect([2, 0, -5].map(hours)).toEqual([2, 0, 0]);
});

test('a phone that has slept may be later than the time that its timers know, but never earlier', () => {
  const phone = new FakeClock();
  const clock = new ShopClock(phone);
  const noon = Date.UTC(2026, 0, 5, 12);
  clock.hear(new Map([['date', new Date(noon).toUTCString()]]));
  const hour = 3_600_000;
  phone.setWallClock(phone.now() + hour);
  expect([clock.now(), clock.latest()]).toEqual([noon, noon + hour]);
  phone.setWallClock(phone.now() - 5 * hour);
  // The phone now claims four hours before its start, yet `latest` does not fall below noon, the
  // time already known.
  expect(clock.latest()).toBe(noon);
});
