import { StateError } from './errors.ts';

/** Ends a `switch` over a union: with a member that was forgotten there it does not compile. */
export function unreachable(_: never): never {
  throw new StateError('A case was forgotten');
}
