import { useEffect, useState } from 'react';
import { lazyScreen } from '../../toolkit/pages/lazy-screen.tsx';
import { useRoute } from '../../toolkit/pages/page-stack-view.tsx';
import { useListenable } from '../../toolkit/use-listenable.tsx';
import { StoreScreen } from '../store/store-screen.tsx';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

const WelcomeScreen = lazyScreen(
  async () => (await import('../../features/welcome/view/welcome-screen.tsx')).WelcomeScreen,
);

/** By then the page above has its photos. */
const restMs = 3000;

/**
 * First page: the store, or the welcome for who has not seen it yet. Who comes by a notification gets its page first:
 * this one is built behind it, or when she goes back.
 */
export function HomeScreen({ root }: { root: ZelvoraAppState }) {
  const showsStore = useListenable(root.gates, (gates) => gates.showsStore);
  const { isCurrent } = useRoute();
  const [isDue, setDue] = useState(isCurrent);
  useEffect(() => {
    if (isDue) return;
    if (isCurrent) setDue(true);
    else {
      const timer = setTimeout(() => setDue(true), restMs);
      return () => clearTimeout(timer);
    }
  }, [isDue, isCurrent]);
  if (!isDue && !isCurrent) return null;
  return showsStore ? <StoreScreen catalogDialog={root.catalogDialog} /> : <WelcomeScreen />;
}
