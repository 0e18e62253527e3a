import { useSyncExternalStore } from 'react';

// Asking the window has the whole page laid out, which then happens again at once.
let width = window.innerWidth;
window.addEventListener('resize', () => {
  width = window.innerWidth;
});

/** The width of the whole screen, in points. */
export function useScreenWidth(): number {
  return useSyncExternalStore(subscribe, () => width);
}

function subscribe(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}
