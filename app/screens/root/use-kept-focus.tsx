import { useLayoutEffect } from 'react';
import { afterFrame } from '../../toolkit/frames.ts';

/**
 * Restores the focus after the store was locked for a moment, as when the shopper comes back with a code that she has
 * looked up: she goes on in the same field, if nobody else has the focus by then.
 */
export function useKeptFocus(isLocked: boolean): void {
  useLayoutEffect(() => {
    const focused = document.activeElement;
    if (!isLocked || !(focused instanceof HTMLElement)) return;
    return () => {
      afterFrame(() => {
        if (document.activeElement === document.body) focused.focus({ preventScroll: true });
      });
    };
  }, [isLocked]);
}
