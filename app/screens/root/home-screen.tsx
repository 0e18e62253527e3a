import { DirectUpdateOffer } from '../../features/updates/view/direct-update-offer.tsx';
import { useDistributionPolicy } from '../../features/updates/view/distribution-scope.tsx';
import { MarketUpdateLaunchGate } from '../../features/updates/view/market-update-launch-gate.tsx';
import { WelcomeScreen } from '../../features/welcome/view/welcome-screen.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { StoreScreen } from '../store/store-screen.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** The first page: the store, or the welcome for who has not seen it yet. */
export function HomeScreen({ root }: { root: ZelvoraAppState }) {
  const showsStore = useListenable(root.gates, (gates) => gates.showsStore);
  return showsStore ? <Store root={root} /> : <WelcomeScreen />;
}

function Store({ root }: { root: ZelvoraAppState }) {
  const { gates, updates, catalogDialog, platform } = root;
  const { preferences } = platform;
  const policy = useDistributionPolicy();
  // The gates pass on every notice of what this hangs on.
  const isAtRest = useListenable(gates, () => root.isAtRest);
  const isClear = useListenable(gates, (state) => state.isClear);
  const store = <StoreScreen catalogDialog={catalogDialog} />;
  return (
    <MarketUpdateLaunchGate policy={policy} preferences={preferences} enabled={isAtRest}>
      {updates ? (
        <DirectUpdateOffer
          enabled={isAtRest && isClear}
          preferences={preferences}
          controller={updates.service}
          onDownload={(requestDownloadSha) => updates.open({ requestDownloadSha })}
        >
          {store}
        </DirectUpdateOffer>
      ) : (
        store
      )}
    </MarketUpdateLaunchGate>
  );
}
