/*
 * Answers the application's questions about the catalog topic and keeps two flags, `requested` and
 * `retiring`, in the stored notification state.
 */
import type { Host } from '../host.ts';
import { topics } from '../phone-notifications.ts';

/** The daily renewal of the offline catalog: the developer sends its message with "push catalog". */
export function catalogRefresh({ channels, notifications, phone }: Host) {
  const isAuthorized = () => phone.mayRefreshCatalog;
  return channels.answer('zelvora/catalog_refresh', {
    ready: () => null,
    status: () => ({
      topic: topics.catalog,
      available: notifications.available,
      ...notifications.kept.catalog,
    }),
    setRequested: (argument) => {
      const requested = argument === true;
      // Switching off while the topic is still among the kept ones sets `retiring`, which stays
      // until `retired` clears it. With no such topic there is nothing to retire, and both flags
      // are false at once.
      const retiring = !requested && notifications.kept.topics.includes(topics.catalog);
      notifications.keep({ catalog: { requested, retiring } });
      return true;
    },
    retired: () => {
      notifications.keep({ catalog: { ...notifications.kept.catalog, retiring: false } });
      return true;
    },
    authorized: isAuthorized,
    trialAuthorized: isAuthorized,
  });
}
