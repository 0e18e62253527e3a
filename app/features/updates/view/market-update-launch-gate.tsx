import type { ReactNode } from 'react';
import type { Preferences } from '../../../platform/platform.ts';
import type { DistributionPolicy } from '../distribution-policy.ts';

/** Asks the application's market for an update now and then. Shows the store alone: @notAvailable */
export function MarketUpdateLaunchGate({
  children,
}: {
  policy: DistributionPolicy;
  preferences: Preferences;
  enabled: boolean;
  children: ReactNode;
}) {
  return children;
}
