/*
 * Answers checks and installations for two markets with what the phone is set to say. A request
 * that meets 'silence' waits under its `request_id` until a cancellation with the same id rejects
 * it.
 */
import type { MarketAnswer, MarketRequest, Unread } from '../../app/platform/phone-methods.ts';
import { HostError } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';

/** The markets' own applications, asked for an update of this one. */
export function marketUpdates({ channels, phone }: Host) {
  /** Ends the request that waits for a market. */
  const waiting = new Map<unknown, () => void>();
  const answer =
    (isInstallation: boolean) =>
    (argument: Unread<MarketRequest>): MarketAnswer | Promise<MarketAnswer> => {
      const { market, request_id: id } = argument ?? {};
      if (market !== 'myket' && market !== 'bazaar') throw new HostError('unknown_market');
      const isThere = phone.markets.includes(market);
      // Comes before the setting is read, so a missing market answers at once even when set to
      // 'silence'.
      if (!isThere) return { schema_version: 1, market, state: 'store_missing' };
      const said = phone.marketAnswers[market] ?? 'current';
      if (said === 'silence')
        return new Promise((_, reject) => waiting.set(id, () => reject(new HostError('cancelled'))));
      // A check at bazaar passes on what was set, such as 'current'; a check at myket and every
      // installation that gets here say 'handoff'.
      const state = isInstallation || market === 'myket' ? 'handoff' : said;
      return { schema_version: 1, market, state };
    };
  return channels.answer('zelvora/platform', {
    checkMarketplaceUpdate: answer(false),
    installMarketplaceUpdate: answer(true),
    cancelMarketplaceUpdate: (argument) => {
      const { request_id: id } = argument ?? {};
      // An id that isn't waiting is passed over quietly.
      waiting.get(id)?.();
      waiting.delete(id);
      return null;
    },
  });
}
