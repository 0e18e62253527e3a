import { isJsonObject, type JsonObject } from '../../base/json.ts';
import { plainJson, readOrderedJson, writeOrderedJson } from '../../base/ordered-json.ts';

/** In characters, each of which is one byte. */
export const longestFrame = 512;

/**
 * Reads a frame of the other application: an object in printable ASCII, written exactly as this application would
 * write it, so that there is one way to say a thing. Nothing when it is anything else.
 */
export function readPeerFrame(frame: string | Uint8Array): JsonObject | undefined {
  if (typeof frame !== 'string' || frame.length > longestFrame || !/^[\x20-\x7e]+$/.test(frame)) {
    return undefined;
  }
  const value = readOrderedJson(frame);
  if (value === undefined || writeOrderedJson(value) !== frame) return undefined;
  const object = plainJson(value);
  return isJsonObject(object) ? object : undefined;
}

export type Offer =
  | { readonly kind: 'product'; readonly value: string }
  | { readonly kind: SettingKey; readonly value: boolean };

/** What the other application may propose to change. */
const settingKeys = ['audio', 'haptics', 'reduced_motion'] as const;
export type SettingKey = (typeof settingKeys)[number];

export function isProductId(text: unknown): text is string {
  return typeof text === 'string' && /^[1-9][0-9]{0,14}$/.test(text);
}

/** What a request offers; nothing when it has another form. */
export function readOffer(request: JsonObject, allowSettings: boolean): Offer | undefined {
  const members = Object.keys(request).length;
  const { op, product_id: productId, key, value } = request;
  if (op === 'product' && members === 3 && isProductId(productId))
    return { kind: 'product', value: productId };
  const setting = settingKeys.find((known) => known === key);
  if (op === 'set' && members === 4 && allowSettings && setting && typeof value === 'boolean') {
    return { kind: setting, value };
  }
  return undefined;
}
