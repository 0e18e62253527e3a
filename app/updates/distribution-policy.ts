export type AppDistribution = 'direct' | 'store';
export type InstallerMarket = 'myket' | 'bazaar';

/** How this installation came to the phone, and so how it may be updated. */
export class DistributionPolicy {
  /** The policy in force. */
  static readonly current = new DistributionPolicy();

  readonly distribution: AppDistribution | undefined = 'direct';
  readonly installerMarket: InstallerMarket | undefined;
  readonly requestedMarket: InstallerMarket | undefined;
  /** The application may fetch its own updates from the shop. */
  readonly directUpdates = true;
  /** The phone has confirmed it. */
  readonly verified = false;
}
