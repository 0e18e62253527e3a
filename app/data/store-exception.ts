/** The shop refused a request, or answered with something that cannot be used. */
export class StoreException extends Error {
  override readonly name = 'StoreException';
  /** The HTTP status of the answer, or the one that describes an unusable answer best. */
  readonly statusCode: number;

  constructor(statusCode: number) {
    super(`Store request failed (${statusCode})`);
    this.statusCode = statusCode;
  }

  override toString(): string {
    return this.message;
  }
}

/**
 * True when the shop has decided and no copy may stand in for its answer. Overload and failures of the shop
 * or the network are no refusals; nor are the statuses named in `passing`.
 */
export function isRefusal(error: unknown, ...passing: readonly number[]): error is StoreException {
  return error instanceof StoreException && error.statusCode < 500 && !passing.includes(error.statusCode);
}

/**
 * Reads the application's own route, or its older twin in the store's public API when the shop lacks the
 * first or can't serve it now.
 */
export async function orStoreApi<T>(read: () => Promise<T>, readTwin: () => Promise<T>): Promise<T> {
  try {
    return await read();
  } catch (error) {
    const status = error instanceof StoreException ? error.statusCode : undefined;
    if (status !== 404 && status !== 503) throw error;
    return await readTwin().catch((second: unknown) => {
      // A shop without the twin is still only busy, not without the thing that was asked for.
      const hasNoTwin = second instanceof StoreException && second.statusCode === 404;
      throw status === 503 && hasNoTwin ? error : second;
    });
  }
}
