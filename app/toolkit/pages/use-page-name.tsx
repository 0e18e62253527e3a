import { type RefObject, useLayoutEffect, useRef } from 'react';
import { usePlace } from './place.tsx';

/**
 * Accessible name of a page, for its title, which bears the same words: screen readers say them. Of several titles, as
 * of a store with tabs, the one in sight counts.
 */
export function usePageName(): RefObject<HTMLHeadingElement | null> {
  const title = useRef<HTMLHeadingElement>(null);
  const [isSetAside] = usePlace(({ setAside, offstage }) => [setAside, offstage]);
  // After every drawing, as a title can be any view, and whenever it comes back into sight.
  useLayoutEffect(() => {
    const page = title.current?.closest('[role=main]');
    const name = wordsOf(title.current);
    if (!page || isSetAside) return;
    page.ariaLabel = name;
    return () => {
      // Another title may have come by now.
      if (page.ariaLabel === name) page.ariaLabel = null;
    };
  });
  return title;
}

/** It may be a picture, such as the shop's name on the front page. */
function wordsOf(title: Element | null): string | null {
  return title?.textContent || title?.querySelector('[aria-label]')?.ariaLabel || null;
}
