import { useEffect, useRef } from 'react';
import { useHub } from '../../app-state/hub-scope.tsx';
import { afterFrame } from '../../toolkit/frames.ts';
import type { PageStackController } from '../../toolkit/pages/page-stack.ts';
import { focusPage } from '../../toolkit/pages/route-focus.ts';

/** The bar's button that was pressed keeps the focus, and a field has just been opened to write in. */
const atHome = 'nav [aria-current], input, textarea';

/**
 * Who comes to another tab by a category, the drawer or the way back is told where she is, as on a page that opens:
 * the focus goes to the store, which bears the name of the tab.
 */
export function useTabFocus(navigator: PageStackController): void {
  const tab = useHub((hub) => hub.tab);
  const shown = useRef(tab);
  useEffect(() => {
    if (tab === shown.current) return;
    shown.current = tab;
    return afterFrame(() => {
      const store = document.querySelector<HTMLElement>('[data-kind=page]');
      const isAtHome = document.activeElement?.matches(atHome) && document.activeElement.checkVisibility();
      if (store && !navigator.canPop && !isAtHome) focusPage(store);
    });
  }, [tab, navigator]);
}
