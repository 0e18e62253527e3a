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
 * The view model of a page, created and disposed with it. `begin` starts it, and may return a clean-up. While the page is
 * seen, it is revalidated by itself: after an outage, and when there is `news` of these kinds.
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
