import { afterFrame } from '../../../toolkit/frames.ts';
import { readFrom } from '../../../toolkit/pages/read-from.ts';

/** Moves the focus to where it is told what has become of a message, so that a screen reader reads it out. */
export function readOutcome(place: { readonly current: HTMLElement | null }): void {
  afterFrame(() => {
    // biome-ignore lint/performance/useDomNodeTextContent: the words of two lines must not run together
    if (place.current) readFrom(place.current, place.current.innerText);
  });
}
