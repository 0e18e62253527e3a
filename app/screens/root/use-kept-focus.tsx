import { useLayoutEffect } from 'react';
import { afterFrame } from '../../toolkit/frames.ts';

/**
 * Whoever comes back finds the store locked for a moment, which takes the focus from the field that she was writing
 * in, such as for the code that she has just looked up. It has it again afterwards, if nobody else has.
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
