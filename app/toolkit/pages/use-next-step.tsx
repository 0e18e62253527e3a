import { type RefObject, useLayoutEffect, useRef } from 'react';
import { readFrom } from './read-from.ts';

/**
 * Focus management for a page that leads through steps. `place` holds what belongs to the present `step`: when the next
 * one comes, screen readers say its `name`, and the focus goes to its beginning. Before the first one is there, `step`
 * is undefined. One without a name takes the focus into a field by itself.
 */
export function useNextStep(
  place: RefObject<HTMLElement | null>,
  step: string | number | undefined,
  name: string | undefined,
): void {
  const last = useRef(step);
  useLayoutEffect(() => {
    const isNext = last.current !== undefined && last.current !== step;
    last.current = step;
    if (isNext && name !== undefined && place.current) readFrom(place.current, name);
  }, [place, step, name]);
}
