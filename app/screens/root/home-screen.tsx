import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { StoreScreen } from '../store/store-screen.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

const WelcomeScreen = lazyScreen(
  async () => (await import('../../features/welcome/view/welcome-screen.tsx')).WelcomeScreen,
);

/** The first page: the store, or the welcome for who has not seen it yet. */
export function HomeScreen({ root }: { root: ZelvoraAppState }) {
  const showsStore = useListenable(root.gates, (gates) => gates.showsStore);
  return showsStore ? <StoreScreen catalogDialog={root.catalogDialog} /> : <WelcomeScreen />;
}
