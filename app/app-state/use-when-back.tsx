import { useEffect, useEffectEvent, useReducer } from 'react';
import { useAppState } from './hub-scope.tsx';

/**
 * Does `again` by itself what has `failed` for want of the shop, until it succeeds: when the line is back, and now and
 * then for a shop that is busy. What the shop has refused has not failed in this sense.
 */
export function useWhenBack(failed: boolean, again: () => unknown): void {
  const hub = useAppState();
  const [tries, countTry] = useReducer((count: number) => count + 1, 0);
  const act = useEffectEvent(async () => {
    await again();
    countTry();
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: what has failed again waits anew
  useEffect(() => (failed ? hub.whenBack(() => void act()) : undefined), [hub, failed, tries]);
}
