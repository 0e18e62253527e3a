import type { Listenable } from '../../base/change-notifier.ts';
import { Throttle } from '../../base/throttle.ts';
import type { Place } from '../../toolkit/pages/view-place.ts';
import { whileSeen } from '../../toolkit/pages/while-seen.ts';
import type { AppState } from '../app-state.ts';

type Hub = Pick<
  AppState,
  | 'auth'
  | 'accountEventRevision'
  | 'inboxRevision'
  | 'messageRevision'
  | 'catalogChangeCount'
  | 'addListener'
  | 'removeListener'
>;

/** What happens in the shop and to the account, by what tells that there is more of it. */
const news = {
  /** Rises with other events of the account, too, such as a new notification. */
  orders: ({ auth }) => auth.accountRevision,
  notices: ({ accountEventRevision, inboxRevision }) => `${accountEventRevision} ${inboxRevision}`,
  /** That some were missed only the account's revision tells. */
  messages: ({ messageRevision, auth }) => `${messageRevision} ${auth.accountRevision}`,
  /** What may concern all products, as the exchange rates do. */
  catalog: ({ catalogChangeCount }) => catalogChangeCount.value,
} satisfies Record<string, (hub: Hub) => unknown>;

export type News = keyof typeof news;

/** What shows something of which there can be news. */
export interface Renewable {
  /** Reads it again, and shows nothing of that until it is there. */
  renew(): unknown;
}

/** A storm of news is read once at its beginning, then once in so long. */
const pauseMs = 1000;

/** Renews `data` whenever there is news of these kinds; an unseen page waits. Returns the function that ends that. */
export function followNews(
  hub: Hub,
  place: Place & Listenable,
  kinds: readonly News[],
  data: Renewable,
): () => void {
  const read = () => kinds.map((kind) => news[kind](hub)).join();
  let known = read();
  const renewal = new Throttle(hub.auth.shopClock, pauseMs, () => void data.renew());
  const look = () => {
    if (known === read()) return;
    known = read();
    renewal.request();
  };
  const sources = [hub, ...(kinds.includes('catalog') ? [hub.catalogChangeCount] : [])];
  return whileSeen(place, () => {
    look();
    for (const source of sources) source.addListener(look);
    return () => {
      for (const source of sources) source.removeListener(look);
    };
  });
}
