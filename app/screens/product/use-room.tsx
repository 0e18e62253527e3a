import { screenResized } from '../../toolkit/screen-resized.ts';
import { useListenable } from '../../toolkit/use-listenable.tsx';

interface Room {
  readonly width: number;
  readonly height: number;
}

/** Asking the window has the whole page laid out: it is asked once, and when it has changed. */
let room: Room | undefined;
screenResized.addListener(() => {
  room = undefined;
});

/** The screen without what the phone's own edges take at its sides, in points. */
export function useRoom(): Room {
  return useListenable(screenResized, () => {
    room ??= { width: window.innerWidth - sideInsets(), height: window.innerHeight };
    return room;
  });
}

function sideInsets(): number {
  const style = getComputedStyle(document.documentElement);
  const inset = (name: string) => Number.parseFloat(style.getPropertyValue(name)) || 0;
  return inset('--safe-start') + inset('--safe-end');
}
