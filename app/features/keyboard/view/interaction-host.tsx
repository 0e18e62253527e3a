import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { KeyboardScroll } from './keyboard-scroll.ts';
import { isPageCovered, isPlainKey } from './plain-key.ts';
import { WayToBar } from './way-to-bar.ts';

/** Keyboard shortcuts: F2 starts a search, F6 leads to the bar at the bottom and back, arrows scroll the list. */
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
  const handle = useEffectEvent((event: KeyboardEvent, scroll: KeyboardScroll, bar: WayToBar): boolean => {
    if (!enabled || isPageCovered()) return false;
    // It writes nothing, so it leads on from a text field, too.
    if (event.key === 'F6' && !event.ctrlKey && !event.altKey) return event.repeat || bar.go();
    if (!isPlainKey(event)) return false;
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
    const bar = new WayToBar();
    const onKeyDown = (event: KeyboardEvent) => {
      if (handle(event, scroll, bar)) event.preventDefault();
    };
    document.addEventListener('keydown', onKeyDown);
    return () => {
      document.removeEventListener('keydown', onKeyDown);
      scroll.dispose();
    };
  }, []);
  return children;
}
