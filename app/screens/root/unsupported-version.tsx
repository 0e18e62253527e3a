/*
 * Connects the screen for an unsupported version to the application's state: the support
 * controller, the distribution policy, the update service and whether an update manifest is
 * configured. Its retry first reconnects, then asks about support again.
 */
import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import { useDistributionPolicy } from '../../features/updates/view/distribution-scope.tsx';
import { UnsupportedVersionScreen } from '../../features/updates/view/unsupported-version-screen.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** Lies over everything while the shop no longer serves this version. */
export function UnsupportedVersion({ root }: { root: ZelvoraAppState }) {
  const hub = useAppState();
  const hasManifest = useHub((hub) => hub.directUpdateConfiguration.manifest !== undefined);
  // Listens to the services rather than reading once, so that an update service that arrives later
  // still reaches the screen.
  const updates = useListenable(root.services, () => root.updateService);
  return (
    <UnsupportedVersionScreen
      controller={hub.clientSupport}
      policy={useDistributionPolicy()}
      updates={updates}
      hasManifest={hasManifest}
      onRetry={async () => {
        await hub.retryConnection().catch(() => undefined); // the shop may still be there for this question
        await hub.clientSupport.refresh();
      }}
    />
  );
}
