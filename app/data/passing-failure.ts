import { AuthFailure } from './session/auth-failure.ts';
import { isTransientCatalogFailure } from './transient-catalog-failure.ts';

const passing = [408, 425, 429];

/**
 * Whether the same may succeed later without anybody doing anything: the shop was out of reach or busy. What it has
 * refused, and an answer that makes no sense, would only come again.
 */
export function isPassing(error: unknown): boolean {
  if (!(error instanceof AuthFailure)) return isTransientCatalogFailure(error);
  return error.status >= 500 || passing.includes(error.status);
}
