import type { Preferences } from '../../../platform/platform.ts';
import type { DistributionPolicy } from '../distribution-policy.ts';

/** Asks the application's market for an update now and then; stands beside the store. It never asks: @notAvailable */
export function MarketUpdateLaunchGate(_: {
  policy: DistributionPolicy;
  preferences: Preferences;
  enabled: boolean;
}) {
  return null;
}
