import { use, useLayoutEffect } from 'react';
import { EntranceContext } from './route-layer.tsx';

/**
 * Keeps the route that opens with this view at the door, unseen, for as long as `isHeld`. What opens over it meanwhile
 * comes in alone.
 */
export function useHeldEntrance(isHeld: boolean): void {
  const entrance = use(EntranceContext);
  useLayoutEffect(() => (isHeld ? entrance?.hold() : undefined), [isHeld, entrance]);
}
