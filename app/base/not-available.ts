import { StateError } from './errors.ts';

/**
 * The failure of what this version does not have yet. A stand-in that does nothing instead says `@notAvailable`
 * in its comment, so that `git grep -i notAvailable` lists all that is missing.
 */
export function notAvailable(what: string): StateError {
  return new StateError(`Not available yet: ${what}`);
}
