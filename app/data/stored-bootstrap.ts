import { type JsonObject, parseObject } from '../base/json.ts';
import { firstText } from '../platform/contract.ts';
import type { Preferences } from '../platform/platform.ts';

/** Where the shop's last description of itself is kept. It travels with the page. */
export const bootstrapKey = firstText;

/** The description that was kept last, or an empty one. */
export function readStoredBootstrap(preferences: Preferences): JsonObject {
  return parseObject(preferences.getString(bootstrapKey));
}
