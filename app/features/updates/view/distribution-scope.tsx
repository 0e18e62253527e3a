import { createContext, type ReactNode, use } from 'react';
import { DistributionPolicy } from '../distribution-policy.ts';

const PolicyContext = createContext<DistributionPolicy | undefined>(undefined);

/** Provider of the distribution policy: how this installation may be updated. */
export function DistributionScope({ policy, children }: { policy: DistributionPolicy; children: ReactNode }) {
  return <PolicyContext value={policy}>{children}</PolicyContext>;
}

/** The policy of the nearest scope, or the one in force. */
export function useDistributionPolicy(): DistributionPolicy {
  return use(PolicyContext) ?? DistributionPolicy.current;
}
