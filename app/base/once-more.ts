import { isLost } from './is-lost.ts';

/**
 * A weak line loses single requests, and no shopper needs to look after each: what it has lost is sent once more, as long
 * as `isWanted`. For what only asks: a write that is sent again at once may count twice.
 */
export async function onceMore<T>(send: () => Promise<T>, isWanted = () => true): Promise<T> {
  try {
    return await send();
  } catch (error) {
    if (!isLost(error) || !isWanted()) throw error;
    return send();
  }
}
