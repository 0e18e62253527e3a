import { AuthFailure } from './auth-failure.ts';

/**
 * Whether the shop, asked for a write that has no answer, has never heard of it. Asking again then tells nothing new:
 * the way on is to send the same once more. Under its id it counts once, should it arrive after all.
 */
export function neverArrived(error: unknown): boolean {
  return error instanceof AuthFailure && error.status === 404;
}
