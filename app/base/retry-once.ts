import { isLost } from './is-lost.ts';

/** Retries a read once when the line has lost it. Not for writes: one that is sent again may count twice. */
export async function retryOnce<T>(send: () => Promise<T>, isWanted = () => true): Promise<T> {
  try {
    return await send();
  } catch (error) {
    if (!isLost(error) || !isWanted()) throw error;
    return send();
  }
}
