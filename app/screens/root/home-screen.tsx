import { useListenable } from '../../toolkit/use-listenable.tsx';
import { StoreScreen } from '../store-screen.tsx';
import { WelcomeScreen } from '../welcome/welcome-screen.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/** The first page: the store, or the welcome for who has not seen it yet. */
export function HomeScreen({ root }: { root: ZelvoraAppState }) {
  const showsStore = useListenable(root.gates, (gates) => gates.showsStore);
  return showsStore ? (
    <StoreScreen state={root.hub} catalogDialog={root.catalogDialog} />
  ) : (
    <WelcomeScreen state={root.hub} />
  );
}
