import { screenResized } from './screen-resized.ts';
import { useListenable } from './use-listenable.tsx';

/** Whether the screen is as large as the media query wants it. */
export function useMedia(query: string): boolean {
  return useListenable(screenResized, () => matchMedia(query).matches);
}
