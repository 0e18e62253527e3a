import { useEffect, useEffectEvent, useState } from 'react';
import type { Healing } from './events/recovery.ts';
import { useAppState } from './hub-scope.tsx';

/** What a page shows of the shop. */
export interface PageData extends Healing {
  dispose(): void;
}

/**
 * Holds what a page reads of the shop for as long as the page is there. `begin` starts it, and may give what is to be
 * done at its end. What the shop could not be asked for is read again by itself: no page has to think of it.
 */
// biome-ignore lint/suspicious/noConfusingVoidType: as an effect
export function usePageData<T extends PageData>(create: () => T, begin: (data: T) => void | (() => void)): T {
  const { recovery } = useAppState();
  const [data] = useState(create);
  const start = useEffectEvent(begin);
  useEffect(() => {
    const end = start(data);
    const stopHealing = recovery.keep(data);
    return () => {
      stopHealing();
      end?.();
      data.dispose();
    };
  }, [recovery, data]);
  return data;
}
