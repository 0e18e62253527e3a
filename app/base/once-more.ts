import { isLost } from './is-lost.ts';

/**
 * A weak line loses single requests, and no shopper needs to look after each: what it has lost is sent once more, as long
 * as `isWanted`. For reads, and for writes that count once however often they arrive.
 */
export async function onceMore<T>(send: () => Promise<T>, isWanted = () => true): Promise<T> {
  try {
    return await send();
  } catch (error) {
    if (!isLost(error) || !isWanted()) throw error;
    return send();
  }
}
