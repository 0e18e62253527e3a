/*
 * Drives the controller through a fake channel and a fake clock, and looks at its public state and
 * at the calls that reached the channel. Covered are the reading of answers, the time limit, and
 * leaving while a request is still open.
 */
import { expect, test } from 'vitest';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';
import type { InstallerMarket } from './distribution-policy.ts';
import { MarketUpdateController } from './market-update-controller.ts';

/**
 * The owner is active throughout, so only the controller's own switches can stop it here. `calls`
 * records method and argument without the channel name.
 */
function open(market: InstallerMarket, answer: (method: string) => Promise<HostValue>) {
  const clock = new FakeClock();
  const calls: [string, HostValue][] = [];
  const channels: Channels = {
    invoke: (...[, method, argument = null]) => {
      calls.push([method, argument]);
      return answer(method);
    },
    handle: () => () => undefined,
    listen: () => () => undefined,
  };
  const controller = new MarketUpdateController({ channels, market, isActive: () => true, clock });
  return { controller, calls, clock };
}

// Each row gives the market, the fields laid over a well-formed answer, and the state or failure
// expected. A target version code passes up to 2,147,483,647 and fails one above it.
test.each<[InstallerMarket, Record<string, HostValue>, string]>([
  ['bazaar', { state: 'downloaded' }, 'downloaded'],
  ['bazaar', { state: 'available', target_version_code: 2_147_483_647 }, 'available'],
  ['bazaar', { state: 'available', target_version_code: 2_147_483_648 }, 'invalidResponse'],
  ['bazaar', { state: 'available', target_version_code: 0 }, 'invalidResponse'],
  ['bazaar', { state: 'current', target_version_code: 5 }, 'invalidResponse'],
  ['bazaar', { state: 'current', more: 1 }, 'invalidResponse'],
  ['bazaar', { state: 'current', schema_version: 2 }, 'invalidResponse'],
  ['bazaar', { state: 'current', market: 'myket' }, 'invalidResponse'],
  ['myket', { state: 'downloaded' }, 'invalidResponse'],
  ['myket', { state: 'handoff' }, 'handoff'],
  ['myket', { state: 'store_missing' }, 'storeMissing'],
])('%s says %j', async (market, said, expected) => {
  // `said` is spread last, so a row can also replace the schema version or the market.
  const { controller } = open(market, async () => ({ schema_version: 1, market, ...said }));
  await controller.check();
  expect(controller.result?.state ?? controller.failure).toBe(expected);
  expect(controller.canInstall).toBe(expected === 'downloaded');
});

test('a silent market is given up after 15 seconds, and told so', async () => {
  const { controller, calls, clock } = open('bazaar', (method) =>
    method === 'checkMarketplaceUpdate' ? new Promise(() => undefined) : Promise.resolve(null),
  );
  // Not awaited yet: the check can end only once the clock has moved.
  const check = controller.check();
  await clock.advance(15_000);
  await check;
  expect([controller.failure, controller.busy]).toEqual(['timedOut', false]);
  // Both calls must carry the same argument, and with it the same request id. The id is new on
  // each run, so it is taken from the first call.
  expect(calls).toEqual([
    ['checkMarketplaceUpdate', calls[0]?.[1]],
    ['cancelMarketplaceUpdate', calls[0]?.[1]],
  ]);
});

test('whoever leaves ends the request at once; its late answer changes nothing', async () => {
  let answer: (value: HostValue) => void = () => undefined;
  const { controller } = open('bazaar', (method) =>
    method === 'checkMarketplaceUpdate'
      ? new Promise((resolve) => {
          answer = resolve;
        })
      : Promise.resolve(null),
  );
  const check = controller.check();
  // This alone settles the check; neither an answer nor the clock is needed.
  controller.setForeground(false);
  await check;
  expect([controller.busy, controller.canCheck]).toEqual([false, false]);
  // The wait was settled by the cancellation, so this answer finds nobody to take it.
  answer({ schema_version: 1, market: 'bazaar', state: 'downloaded' });
  controller.setForeground(true);
  await Promise.resolve();
  expect([controller.result, controller.failure, controller.canCheck]).toEqual([undefined, undefined, true]);
});
