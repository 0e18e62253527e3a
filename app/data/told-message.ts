import { NotStored } from './not-stored.ts';
import { AuthFailure } from './session/auth-failure.ts';

/** What the shopper is told of a failure: its own words where it has some for her, else `otherwise`. */
export function toldMessage(error: unknown, otherwise: string): string {
  return error instanceof AuthFailure || error instanceof NotStored ? error.message : otherwise;
}
