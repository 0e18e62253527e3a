import { type Clock, systemClock } from '../../base/clock.ts';
import { within } from '../../base/time-limit.ts';
import type { LandingShopPeer } from './landing-shop-peer.ts';

const limitMs = 4000;

/**
 * Tells the shop that the application has opened for this visitor; true when the shop has taken note. Never fails,
 * and never lasts longer than its limit.
 */
export async function confirmLandingShop(
  peer: LandingShopPeer,
  id: string,
  stillWanted: () => boolean,
  clock: Clock = systemClock,
): Promise<boolean> {
  let isLate = false;
  const confirm = async () => {
    if (!/^[0-9a-f]{32}$/.test(id) || !stillWanted()) return false;
    await peer.connect();
    if (isLate || !stillWanted()) return false;
    const answer = await peer.exchange(JSON.stringify({ op: 'opened', id }));
    if (isLate || answer !== '{"event":"received"}') return false;
    peer.close();
    return true;
  };
  try {
    return await within(clock, limitMs, confirm(), 'The shop took too long');
  } catch {
    return false; // the shopper is in the shop either way
  } finally {
    isLate = true;
    peer.abort();
  }
}
