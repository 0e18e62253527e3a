import { type RefObject, useLayoutEffect, useRef } from 'react';

/**
 * For a page that leads through steps. `place` holds what belongs to the present `step`: the next one has its `name`
 * said, and whoever reads or uses keys goes on at its beginning. Before the first one is there, `step` is undefined.
 */
export function useNextStep(
  place: RefObject<HTMLElement | null>,
  step: string | number | undefined,
  name: string,
): void {
  const last = useRef(step);
  useLayoutEffect(() => {
    const isNext = last.current !== undefined && last.current !== step;
    last.current = step;
    if (isNext && place.current) begin(place.current, name);
  }, [place, step, name]);
}

function begin(place: HTMLElement, name: string): void {
  place.tabIndex = -1;
  place.style.outline = 'none'; // nobody can do anything with the step itself
  place.setAttribute('role', 'group');
  // Only with the focus: the same place may hold another step later.
  place.ariaLabel = name;
  const forget = () => {
    place.ariaLabel = null;
  };
  place.addEventListener('blur', forget, { once: true });
  place.focus({ preventScroll: true });
}
