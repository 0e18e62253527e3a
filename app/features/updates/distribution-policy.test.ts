/*
 * Checks how the phone's answer about distribution becomes the policy in force, and that
 * unfitting, late or failing answers end in a denial. The start-up check writes the policy to
 * module state, so the tests that run it also look at what `DistributionPolicy.current` gives
 * afterwards; the others hand answers straight to `fromNative`. The time limit runs on a fake
 * clock, so nothing waits in real time.
 */
import { expect, test } from 'vitest';
import { createTestPlatform } from '../../../host/test-platform.testing.ts';
import { FakeClock } from '../../base/fake-clock.testing.ts';
import type { HostValue } from '../../platform/platform.ts';
import { DistributionDenied, DistributionPolicy, verifyDistributionStartup } from './distribution-policy.ts';

const direct = { schema_version: 1, distribution: 'direct', installer_market: null };
const bazaar = { schema_version: 2, distribution: 'store', installer_market: 'myket', marketplace: 'bazaar' };

test('the phone confirms a build that updates itself', async () => {
  const { platform, dispose } = createTestPlatform();
  const policy = await verifyDistributionStartup(true, () =>
    platform.channels.invoke('zelvora/platform', 'getDistributionContext'),
  );
  expect(policy).toMatchObject({ distribution: 'direct', directUpdates: true, verified: true });
  expect(policy.updateMarkets).toEqual([]);
  expect(DistributionPolicy.current).toBe(policy);
  await dispose();
});

test('an answer that does not fit the build is refused', () => {
  // A row without a flavour passes undefined, so the flavour of the build itself applies. The
  // refusals cover surplus keys, a number sent as a string, an installer that is missing rather
  // than null, and a market other than the one built for.
  const refused: [HostValue, flavour?: string][] = [
    [null],
    [[]],
    [{}],
    [{ ...direct, marketplace: null }],
    [{ ...direct, schema_version: 2 }],
    [{ ...direct, schema_version: '1' }],
    [{ ...direct, installer_market: 'google' }],
    [{ schema_version: 1, distribution: 'direct' }],
    [{ schema_version: 1, distribution: 'direct', marketplace: 'myket' }],
    [bazaar],
    [bazaar, 'myket'],
    [direct, 'bazaar'],
    [direct, 'beta'],
  ];
  for (const [value, flavour] of refused) {
    const read = () => DistributionPolicy.fromNative(value, flavour);
    expect(read, JSON.stringify([value, flavour])).toThrow(DistributionDenied);
  }
});

test('a market build is updated by its own market, wherever it was installed from', () => {
  const policy = DistributionPolicy.fromNative(bazaar, 'bazaar');
  expect(policy).toMatchObject({ distribution: 'store', installerMarket: 'myket', directUpdates: false });
  expect(policy.updateMarkets).toEqual(['bazaar']);
  // With neither a requested nor an installing market known, both remain possible.
  expect(new DistributionPolicy({ distribution: 'store', verified: true }).updateMarkets).toEqual([
    'myket',
    'bazaar',
  ]);
});

test('without a timely answer nothing may be updated', async () => {
  const clock = new FakeClock();
  const silent = verifyDistributionStartup(true, () => new Promise(() => undefined), clock);
  // The handler is attached before the clock moves, so the rejection is already caught when it
  // comes.
  const outcome = silent.catch((error: unknown) => error);
  await clock.advance(4000);
  expect(await outcome).toBeInstanceOf(DistributionDenied);
  // Throws at once instead of returning a rejected promise; both must end in the same denial.
  const broken = () => {
    throw new Error('no channel');
  };
  await expect(verifyDistributionStartup(true, broken)).rejects.toThrow('distribution_unavailable');
  // The check puts the policy without updates in force before it asks, so a failure leaves that
  // one behind.
  expect(DistributionPolicy.current).toMatchObject({ directUpdates: false, verified: false });

  // Away from phones nobody is asked.
  expect(await verifyDistributionStartup(false, broken)).toMatchObject({
    directUpdates: true,
    verified: true,
  });
});
