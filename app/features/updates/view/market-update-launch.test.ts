/*
 * Runs the launch check with a stored time of the last attempt, a fake clock and a channel that
 * counts how often it is asked. Each row gives the stored value, the present time and the expected
 * number of questions.
 */
import { expect, test } from 'vitest';
import { createTestPlatform } from '../../../../host/test-platform.testing.ts';
import { FakeClock } from '../../../base/fake-clock.testing.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { DistributionPolicy } from '../distribution-policy.ts';
import { MarketUpdateLaunch } from './market-update-launch.ts';

const now = Date.UTC(2026, 5, 1);
const key = 'app.market_update.last_attempt.bazaar';
const hours = 3_600_000;

// The limit itself is due: 21,600,000 ms after the last attempt the market is asked, one
// millisecond earlier it is not.
test.each<[string, number | string | undefined, number, number]>([
  ['never before', undefined, now, 1],
  ['six hours ago', now - 6 * hours, now, 1],
  ['later than that', now - 6 * hours + 1, now, 0],
  ['in the future', now + 1, now, 0],
  ['at a time that is none', 'once', now, 0],
  ['never before, says a clock that is wrong', undefined, Date.UTC(2019, 11, 31), 0],
])('the market was last asked %s', async (_, last, present, expected) => {
  let asked = 0;
  const check = () => {
    asked++;
    return { schema_version: 1, market: 'bazaar', state: 'current' };
  };
  const { platform, dispose } = createTestPlatform({
    channels: { 'zelvora/platform': { checkMarketplaceUpdate: check } },
  });
  const { preferences, channels } = platform;
  if (typeof last === 'number') await preferences.setInt(key, last);
  // A string under the same key stands for an entry that exists but gives no number.
  if (typeof last === 'string') await preferences.setString(key, last);
  const policy = new DistributionPolicy({ distribution: 'store', requestedMarket: 'bazaar', verified: true });
  const launch = new MarketUpdateLaunch(
    { policy, preferences, enabled: true },
    {
      navigator: new PageStackController({ view: () => null }),
      channels,
      place: { applicationState: 'resumed' },
      clock: new FakeClock(present),
    },
  );
  // Attaching already schedules the first check, so the calls of `lifecycle` below are further
  // returns to the front.
  const stop = launch.attach();
  // The second return to the front comes too soon in any case.
  for (let visit = 0; visit < 2; visit++) {
    // The check waits for a frame and then for the preferences, so several frames must pass before
    // the count means anything.
    for (let turn = 0; turn < 5; turn++) await new Promise<void>(afterFrame);
    launch.lifecycle();
  }
  for (let turn = 0; turn < 5; turn++) await new Promise<void>(afterFrame);
  expect(asked).toBe(expected);
  // A refused attempt must leave the stored time as it was; the string row reads as undefined.
  if (expected === 0) expect(preferences.getInt(key)).toBe(typeof last === 'number' ? last : undefined);
  stop();
  await dispose();
});
