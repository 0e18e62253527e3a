import { type RefCallback, useCallback, useLayoutEffect, useRef } from 'react';
import type { PressNews, PressWishes } from './press.ts';
import { watchPresses } from './watch-presses.ts';

/**
 * Recognises gestures on a view; give the result to its `ref`. A wish for long presses turns off the browser's own
 * menu and, for fingers, the selection of text; a wish for swipes leaves the browser the scrolling up and down.
 */
export function usePress<E extends HTMLElement = HTMLDivElement>(
  { longPressMs, fingersOnly = false, doubleTap = false, swipe = false, pinch = false }: PressWishes,
  tell: (news: PressNews) => void,
): RefCallback<E> {
  const latest = useRef(tell);
  useLayoutEffect(() => {
    latest.current = tell;
  });
  return useCallback(
    (element: E) => {
      const { style } = element;
      if (swipe || pinch) style.touchAction = pinch ? 'none' : 'pan-y';
      if (longPressMs !== undefined && matchMedia('(pointer: coarse)').matches) style.userSelect = 'none';
      const stop = watchPresses(element, { longPressMs, fingersOnly, doubleTap, swipe, pinch }, (news) =>
        latest.current(news),
      );
      return () => {
        stop();
        style.touchAction = '';
        style.userSelect = '';
      };
    },
    [longPressMs, fingersOnly, doubleTap, swipe, pinch],
  );
}
