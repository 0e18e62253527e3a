import { FormatError } from '../base/errors.ts';
import { type JsonObject, objectList } from '../base/json.ts';

/** The objects of a list in an answer. Something else in the list's place fails: it does not say that there are none. */
export function listedObjects(value: unknown): JsonObject[] {
  if (value !== undefined && value !== null && !Array.isArray(value))
    throw new FormatError('Expected a list');
  return objectList(value);
}
