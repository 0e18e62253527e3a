import { use, useLayoutEffect } from 'react';
import { EntranceContext } from './route-layer.tsx';

/**
 * Keeps the route that opens with this view at the door, unseen, for as long as `isHeld`, but no longer than `mostMs`.
 * What opens over it meanwhile comes in alone.
 */
export function useHeldEntrance(isHeld: boolean, mostMs?: number): void {
  const entrance = use(EntranceContext);
  useLayoutEffect(() => {
    if (!isHeld || !entrance) return;
    const open = entrance.hold();
    const timer = mostMs === undefined ? undefined : setTimeout(open, mostMs);
    return () => {
      clearTimeout(timer);
      open();
    };
  }, [isHeld, mostMs, entrance]);
}
