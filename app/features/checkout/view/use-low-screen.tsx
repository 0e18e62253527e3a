import { useSyncExternalStore } from 'react';

const lowScreen = matchMedia('(max-height: 599.98px)');

/** There is little room from top to bottom: on a small phone, one that lies on its side, or above a keyboard. */
export function useLowScreen(): boolean {
  return useSyncExternalStore(subscribe, () => lowScreen.matches);
}

function subscribe(listener: () => void): () => void {
  lowScreen.addEventListener('change', listener);
  return () => lowScreen.removeEventListener('change', listener);
}
