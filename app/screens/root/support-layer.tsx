import type { ReactNode } from 'react';
import { useAppState, useHub } from '../../app-state/hub-scope.tsx';
import { AccountSuspensionScreen } from '../../features/account/view/account-suspension-screen.tsx';
import { useDistributionPolicy } from '../../features/updates/view/distribution-scope.tsx';
import { UnsupportedVersionScreen } from '../../features/updates/view/unsupported-version-screen.tsx';
import { UpdateVisitCheckScreen } from '../../features/updates/view/update-visit-check-screen.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { CoveredLayer } from './covered-layer.tsx';
import type { SupportGate } from './gates.ts';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** Covers the application while the shop keeps the store closed for this version or this account. */
export function SupportLayer({ root, children }: { root: ZelvoraAppState; children: ReactNode }) {
  const hub = useAppState();
  const gate = useListenable(root.gates, ({ support }) => support);
  const covers: Readonly<Record<SupportGate, () => ReactNode>> = {
    checking: () => <UpdateVisitCheckScreen checkingVersion />,
    suspended: () => <AccountSuspensionScreen auth={hub.auth} />,
    update: () => <UnsupportedVersion root={root} />,
  };
  return (
    <CoveredLayer cover={gate && { key: gate, view: covers[gate] }} isBrief={gate === 'checking'}>
      {children}
    </CoveredLayer>
  );
}

function UnsupportedVersion({ root }: { root: ZelvoraAppState }) {
  const hub = useAppState();
  const hasManifest = useHub((state) => state.directUpdateConfiguration.manifest !== undefined);
  return (
    <UnsupportedVersionScreen
      controller={hub.clientSupport}
      policy={useDistributionPolicy()}
      updates={root.updateService}
      hasManifest={hasManifest}
      onRetry={async () => {
        await hub.retryConnection().catch(() => undefined); // the shop may still be there for this question
        await hub.clientSupport.refresh();
      }}
    />
  );
}
