import { screenResized } from '../../../toolkit/screen-resized.ts';
import { useListenable } from '../../../toolkit/use-listenable.tsx';

// Asking the window has the whole page laid out, which then happens again at once.
let width = window.innerWidth;
screenResized.addListener(() => {
  width = window.innerWidth;
});

/** The width of the whole screen, in points. */
export function useScreenWidth(): number {
  return useListenable(screenResized, () => width);
}
