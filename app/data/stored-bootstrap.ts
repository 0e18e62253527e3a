import { type JsonObject, parseObject } from '../base/json.ts';
import type { Preferences } from '../platform/platform.ts';

/** Where the shop's last description of itself is kept. It travels with the page: the first screen needs it. */
export const bootstrapKey = 'bootstrap';

/** The description that was kept last, or an empty one. */
export function readStoredBootstrap(preferences: Preferences): JsonObject {
  return parseObject(preferences.getString(bootstrapKey));
}
