import { buildSettings } from '../../base/build-settings.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { isJsonObject } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import type { HostValue } from '../../platform/platform.ts';

export type AppDistribution = 'direct' | 'store';
export type InstallerMarket = 'myket' | 'bazaar';

/** The phone does not say how this installation was distributed, or says something that this build is not. */
export class DistributionDenied extends Error {
  override readonly name = 'DistributionDenied';

  constructor() {
    super('distribution_unavailable');
  }
}

const markets: readonly InstallerMarket[] = ['myket', 'bazaar'];
const flavours: readonly string[] = ['direct', 'store', ...markets];

/** How this installation came to the phone, and so how it may be updated. */
export class DistributionPolicy {
  readonly distribution: AppDistribution | undefined;
  /** The market that installed the application. */
  readonly installerMarket: InstallerMarket | undefined;
  /** The market that the build is made for. */
  readonly requestedMarket: InstallerMarket | undefined;
  /** The application may fetch its own updates from the shop. */
  readonly directUpdates: boolean;
  /** The phone has confirmed it. */
  readonly verified: boolean;

  constructor(policy: Partial<DistributionPolicy>) {
    this.distribution = policy.distribution;
    this.installerMarket = policy.installerMarket;
    this.requestedMarket = policy.requestedMarket;
    this.directUpdates = policy.directUpdates ?? false;
    this.verified = policy.verified ?? false;
  }

  /** The policy in force: one object from the end of the start-up check on. */
  static get current(): DistributionPolicy {
    return current;
  }

  /** Allows no update at all. */
  static unavailable(): DistributionPolicy {
    return new DistributionPolicy({ distribution: buildSettings.flavour === 'direct' ? undefined : 'store' });
  }

  /** Reads the phone's answer, which must fit this build exactly. */
  static fromNative(value: HostValue, flavour: string = buildSettings.flavour): DistributionPolicy {
    const requestedMarket = markets.find((market) => market === flavour);
    const expected = requestedMarket
      ? { schema_version: 2, distribution: 'store', marketplace: requestedMarket }
      : { schema_version: 1, distribution: 'direct' };
    if (!flavours.includes(flavour) || !isJsonObject(value)) throw new DistributionDenied();
    const { installer_market: installer, ...others } = value;
    const installerMarket = markets.find((market) => market === installer);
    const fits =
      (installerMarket || installer === null) &&
      Object.keys(others).length === Object.keys(expected).length &&
      Object.entries(expected).every(([key, wanted]) => others[key] === wanted);
    if (!fits) throw new DistributionDenied();
    return new DistributionPolicy({
      distribution: requestedMarket ? 'store' : 'direct',
      installerMarket,
      requestedMarket,
      directUpdates: !requestedMarket,
      verified: true,
    });
  }

  /** The markets that may hand over updates. */
  get updateMarkets(): readonly InstallerMarket[] {
    if (!this.verified || this.distribution !== 'store') return [];
    const market = this.requestedMarket ?? this.installerMarket;
    return market ? [market] : markets;
  }
}

let current = new DistributionPolicy({ distribution: 'direct', directUpdates: true });

/**
 * Asks the phone, before anything else starts, how this installation was distributed, and puts the policy
 * in force that follows from it. Fails with `DistributionDenied`; then no update is allowed.
 */
export async function verifyDistributionStartup(
  onAndroid: boolean,
  readContext: () => Promise<HostValue>,
  clock: Clock = systemClock,
): Promise<DistributionPolicy> {
  current = DistributionPolicy.unavailable();
  if (!onAndroid) {
    current = new DistributionPolicy({ distribution: 'direct', directUpdates: true, verified: true });
    return current;
  }
  try {
    current = DistributionPolicy.fromNative(
      await within(clock, 4000, readContext(), 'No distribution context'),
    );
    return current;
  } catch {
    throw new DistributionDenied(); // whatever went wrong, the answer is the same
  }
}
