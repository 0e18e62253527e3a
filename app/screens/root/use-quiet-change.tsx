import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';
import { isOneOf } from '../../base/is-one-of.ts';
import type { StackRoute } from '../../toolkit/pages/stack-route.ts';
import type { ZelvoraAppState } from './zelvora-app-state.ts';

/**
 * Defers a layout shift: a bar above the pages comes and goes with a change of page, or while nobody looks. A page that
 * is being left stays where it was.
 */
export function useQuietChange<T>(
  { navigator, platform: { device } }: ZelvoraAppState,
  wanted: T | undefined,
): T | undefined {
  const [shown, setShown] = useState<T>();
  const isDue = (wanted === undefined) !== (shown === undefined);
  useEffect(() => {
    if (!isDue && shown === undefined) return;
    const change = () => isDue && setShown(() => wanted);
    const changePage = ({ kind, name }: StackRoute) => {
      if (kind !== 'page') return;
      // The page of updates has no bar.
      if (isDue || name === '#update') keepInPlace(navigator);
      change();
    };
    const look = () => {
      if (isOneOf(device.state, 'hidden', 'paused')) change();
    };
    look(); // news arrive in the background, too
    device.addListener(look);
    const stop = navigator.observe({ pushed: changePage, replaced: changePage, popped: changePage });
    return () => {
      device.removeListener(look);
      stop();
    };
  }, [navigator, device, isDue, wanted, shown]);
  return shown && (wanted ?? shown);
}

/** Has the pages begin below `bar`, which stands right before them. */
export function useRoomAbove(bar: RefObject<HTMLElement | null>, isThere: boolean): void {
  useLayoutEffect(() => {
    const pages = bar.current?.nextElementSibling;
    if (!isThere || !bar.current || !(pages instanceof HTMLElement)) return;
    const { current } = bar;
    const measure = () => pages.style.setProperty('--above', `${current.offsetHeight}px`);
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current);
    return () => {
      observer.disconnect();
      pages.style.removeProperty('--above');
    };
  }, [bar, isThere]);
}

/** Until the next page covers it, or it is gone. */
function keepInPlace(navigator: ZelvoraAppState['navigator']): void {
  const pages = document.querySelectorAll<HTMLElement>('[data-kind=page]:not([data-still])');
  const places = ['--above', '--safe-top'];
  for (const page of pages) {
    const present = getComputedStyle(page);
    for (const place of places) page.style.setProperty(place, present.getPropertyValue(place) || '0px');
  }
  const release = () => {
    if (!navigator.top.isSettled) return;
    navigator.removeListener(release);
    for (const page of pages) for (const place of places) page.style.removeProperty(place);
  };
  navigator.addListener(release);
}
