import { StateError } from './errors.ts';

/** Exhaustiveness check: ends a `switch` over a union, which then does not compile with a member missing. */
export function unreachable(_: never): never {
  throw new StateError('A case was forgotten');
}
