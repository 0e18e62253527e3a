import { NotStored } from './not-stored.ts';
import { AuthFailure } from './session/auth-failure.ts';

/** Error message for the shopper: the shop's own words where it has some for her, else `otherwise`. */
export function errorMessage(error: unknown, otherwise: string): string {
  return error instanceof AuthFailure || error instanceof NotStored ? error.message : otherwise;
}
