import { use, useEffect, useEffectEvent, useState } from 'react';
import { PlaceContext } from '../toolkit/pages/place.tsx';
import { whileSeen } from '../toolkit/pages/while-seen.ts';
import { followNews, type News, type Renewable } from './events/follow-news.ts';
import type { Healing } from './events/recovery.ts';
import { useAppState } from './hub-scope.tsx';

/** What a page shows of the shop, or does there. */
export interface PageData extends Healing {
  dispose(): void;
}

// biome-ignore lint/suspicious/noConfusingVoidType: as an effect
type Begin<T> = (data: T) => void | (() => void);

/**
 * Holds what a page reads of the shop for as long as the page is there. `begin` starts it, and may give what is to be
 * done at its end. What the shop could not be asked for is read again by itself, and so is what `news` concern, once
 * the page is seen: no page has to think of it.
 */
export function usePageData<T extends PageData>(
  create: () => T,
  begin: Begin<T>,
  news: T extends Renewable ? readonly News[] : readonly [],
): T {
  const hub = useAppState();
  const place = use(PlaceContext);
  const [data] = useState(create);
  const [kinds] = useState<readonly News[]>(news);
  const start = useEffectEvent(begin);
  useEffect(() => {
    const end = start(data);
    const stopHealing = whileSeen(place, () => hub.recovery.keep(data));
    const stopFollowing = isRenewable(data) && kinds.length > 0 && followNews(hub, place, kinds, data);
    return () => {
      if (stopFollowing) stopFollowing();
      stopHealing();
      end?.();
      data.dispose();
    };
  }, [hub, place, data, kinds]);
  return data;
}

function isRenewable(data: PageData): data is PageData & Renewable {
  return 'renew' in data;
}
