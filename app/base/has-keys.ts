import { isJsonObject, type JsonObject } from './json.ts';

/** Whether it is an object with all of these keys and no others, as a strict reader demands. */
export function hasKeys(value: unknown, keys: readonly string[]): value is JsonObject {
  return (
    isJsonObject(value) &&
    Object.keys(value).length === keys.length &&
    keys.every((key) => Object.hasOwn(value, key))
  );
}
