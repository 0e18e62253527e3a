import { ConnectionError, TimeoutError } from '../base/errors.ts';
import { AuthFailure } from './session/auth-failure.ts';
import { StoreException } from './store-exception.ts';

// What a failed request to the shop means. What only one kind of request is told by its status is read there.

/** The shop has too much to do, or was asked too early. */
const busy = [408, 425, 429];

/** Whether the shop has answered with one of these statuses, or the application has in its place. */
export function hasStatus(error: unknown, ...statuses: readonly number[]): boolean {
  const status = statusOf(error);
  return status !== undefined && statuses.includes(status);
}

/**
 * Whether the same may succeed later without anybody doing anything: the shop was out of reach or busy. What it has
 * refused, and an answer that makes no sense, would only come again.
 */
export function isPassing(error: unknown): boolean {
  if (!(error instanceof AuthFailure)) return isTransientCatalogFailure(error);
  return error.status >= 500 || busy.includes(error.status);
}

/** The same for what is read of the catalog, which may also have changed during the reading. */
export function isTransientCatalogFailure(error: unknown): boolean {
  if (error instanceof StoreException) {
    const { statusCode } = error;
    return (statusCode >= 500 && statusCode <= 599) || busy.includes(statusCode) || isOvertaken(error);
  }
  return error instanceof TimeoutError || error instanceof ConnectionError;
}

/**
 * Whether the shop has decided, so that no copy may stand in for its answer and nothing was written. `undecided` are
 * the statuses below 500 that leave it open for this request.
 */
export function isRefusal(error: unknown, ...undecided: readonly number[]): boolean {
  const status = statusOf(error);
  return status !== undefined && status < 500 && !undecided.includes(status);
}

/** The shop has no such thing, or no longer. */
export function isMissing(error: unknown): boolean {
  return hasStatus(error, 404);
}

/**
 * Whether the shop, asked for a write that has no answer, has never heard of it. Asking again then tells nothing new:
 * the way on is to send the same once more. Under its id it counts once, should it arrive after all.
 */
export function neverArrived(error: unknown): boolean {
  return isMissing(error);
}

/** The shop has forgotten what it keeps only for a while, such as a cart or an upload: it is begun anew. */
export function isForgotten(error: unknown): boolean {
  return hasStatus(error, 404, 410);
}

/** Something has changed since it was last read, elsewhere or during this very request: it is read again first. */
export function isOvertaken(error: unknown): boolean {
  return hasStatus(error, 409);
}

function statusOf(error: unknown): number | undefined {
  if (error instanceof AuthFailure) return error.status;
  return error instanceof StoreException ? error.statusCode : undefined;
}
