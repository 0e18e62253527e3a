import { ConnectionError, TimeoutError } from '../base/errors.ts';
import { StoreException } from './store-exception.ts';

const passing = [408, 409, 425, 429];

/** Whether a read that failed like this may succeed a moment later. */
export function isTransientCatalogFailure(error: unknown): boolean {
  if (error instanceof StoreException) {
    const { statusCode } = error;
    return (statusCode >= 500 && statusCode <= 599) || passing.includes(statusCode);
  }
  return error instanceof TimeoutError || error instanceof ConnectionError;
}
