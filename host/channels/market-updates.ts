import { objectMap } from '../../app/base/json.ts';
import { HostError, type HostValue } from '../../app/platform/platform.ts';
import type { Host } from '../host.ts';

/** The markets' own applications, asked for an update of this one. */
export function marketUpdates({ channels, phone }: Host): void {
  /** Ends the request that waits for a market. */
  const waiting = new Map<unknown, () => void>();
  const answer =
    (isInstallation: boolean) =>
    (argument: HostValue): HostValue | Promise<HostValue> => {
      const { market, request_id: id } = objectMap(argument);
      if (market !== 'myket' && market !== 'bazaar') throw new HostError('unknown_market');
      const isThere = phone.markets.includes(market);
      const said = phone.marketAnswers[market];
      if (isThere && said === 'silence')
        return new Promise((_, reject) => waiting.set(id, () => reject(new HostError('cancelled'))));
      const state = !isThere ? 'store_missing' : isInstallation || market === 'myket' ? 'handoff' : said;
      return { schema_version: 1, market, state: state ?? 'current' };
    };
  channels.answer('zelvora/platform', {
    checkMarketplaceUpdate: answer(false),
    installMarketplaceUpdate: answer(true),
    cancelMarketplaceUpdate: (argument) => {
      const { request_id: id } = objectMap(argument);
      waiting.get(id)?.();
      waiting.delete(id);
      return null;
    },
  });
}
