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
  for (const headers of [{ date, age: '3600' }, { date: 'noon' }, {}]) {
    clock.hear(new Map(Object.entries(headers)));
    expect(clock.now()).toBe(noon + 60_000);
  }
  clock.hear(new Map(Object.entries({ date, age: '0' })));
  expect(clock.now()).toBe(noon);
});
