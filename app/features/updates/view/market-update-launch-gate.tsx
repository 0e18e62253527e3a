import { useEffect, useLayoutEffect, useState } from 'react';
import { useAppState } from '../../../app-state/hub-scope.tsx';
import { systemClock } from '../../../base/clock.ts';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import { usePlace } from '../../../toolkit/pages/place.tsx';
import { MarketUpdateLaunch, type MarketUpdateLaunchSettings } from './market-update-launch.ts';

/** Asks the application's market for an update now and then; stands beside the store. */
export function MarketUpdateLaunchGate({
  navigator,
  policy,
  preferences,
  enabled,
}: MarketUpdateLaunchSettings & {
  /** The pages whose first one is the store. */
  navigator: PageStackController;
}) {
  const { channels } = useAppState().platform;
  const place = usePlace();
  const { applicationState } = place;
  const [launch] = useState(
    () =>
      new MarketUpdateLaunch(
        { policy, preferences, enabled },
        { navigator, channels, place, clock: systemClock },
      ),
  );
  useLayoutEffect(
    () => launch.update({ policy, preferences, enabled }),
    [launch, policy, preferences, enabled],
  );
  useEffect(() => launch.attach(), [launch]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another state is the reason
  useEffect(() => launch.lifecycle(), [launch, applicationState]);
  return null;
}
