import { useSyncExternalStore } from 'react';

interface Room {
  readonly width: number;
  readonly height: number;
}

/** Asking the window has the whole page laid out: it is asked once, and when it has changed. */
let room: Room | undefined;
window.addEventListener('resize', () => {
  room = undefined;
});

/** The screen without what the phone's own edges take at its sides, in points. */
export function useRoom(): Room {
  return useSyncExternalStore(subscribe, () => {
    room ??= { width: window.innerWidth - sideInsets(), height: window.innerHeight };
    return room;
  });
}

function subscribe(listener: () => void): () => void {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

function sideInsets(): number {
  const style = getComputedStyle(document.documentElement);
  const inset = (name: string) => Number.parseFloat(style.getPropertyValue(name)) || 0;
  return inset('--safe-start') + inset('--safe-end');
}
