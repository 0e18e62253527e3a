import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { KeyboardScroll } from './keyboard-scroll.ts';
import { isPageCovered, isPlainKey } from './plain-key.ts';

/** For shoppers with a keyboard: F2 starts a search, the arrows scroll the list in front of them. */
export function ZvInteractionHost({
  onSearch,
  enabled,
  children = null,
}: {
  onSearch: () => void;
  enabled: boolean;
  /** It may stand around the pages as well as beside them. */
  children?: ReactNode;
}) {
  const handle = useEffectEvent((event: KeyboardEvent, scroll: KeyboardScroll): boolean => {
    if (!enabled || !isPlainKey(event) || isPageCovered()) return false;
    switch (event.key) {
      case 'F2':
        if (!event.repeat) onSearch();
        return true;
      case 'ArrowDown':
        return scroll.move(1);
      case 'ArrowUp':
        return scroll.move(-1);
      default:
        return false;
    }
  });
  useEffect(() => {
    const scroll = new KeyboardScroll();
    const onKeyDown = (event: KeyboardEvent) => {
      if (handle(event, scroll)) event.preventDefault();
    };
    document.addEventListener('keydown', onKeyDown);
    return () => {
      document.removeEventListener('keydown', onKeyDown);
      scroll.dispose();
    };
  }, []);
  return children;
}
