import { hasStatus, isMissing } from '../shop-failures.ts';

/** Fallback to the store's public API, when the shop lacks the application's own route or can't serve it now. */
export async function orStoreApi<T>(read: () => Promise<T>, readTwin: () => Promise<T>): Promise<T> {
  try {
    return await read();
  } catch (error) {
    if (!hasStatus(error, 404, 503)) throw error;
    return await readTwin().catch((second: unknown) => {
      // A shop without the twin is still only busy, not without the thing that was asked for.
      throw hasStatus(error, 503) && isMissing(second) ? error : second;
    });
  }
}
