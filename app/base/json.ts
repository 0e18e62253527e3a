/** What `JSON.parse` can give. */
export type JsonValue = null | boolean | number | string | JsonValue[] | JsonObject;
export type JsonObject = { [key: string]: JsonValue };

export function isJsonObject(value: unknown): value is JsonObject {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** Whether it is an object that says something. */
export function isFilledObject(value: unknown): value is JsonObject {
  return isJsonObject(value) && Object.keys(value).length > 0;
}

/** A copy of the value when it is an object, else a new empty one. */
export function objectMap(value: unknown): JsonObject {
  return isJsonObject(value) ? { ...value } : {};
}

/** Copies of the objects in a list, in order; anything else gives an empty list. */
export function objectList(value: unknown): JsonObject[] {
  return Array.isArray(value) ? value.filter(isJsonObject).map((item) => ({ ...item })) : [];
}

/** A whole number from a number or its text; `fallback` for fractions, letters and what a number cannot hold exactly. */
export function intValue(value: unknown, fallback = 0): number {
  if (typeof value === 'number') return Number.isSafeInteger(value) ? value : fallback;
  if (typeof value !== 'string') return fallback;
  return parseInteger(value) ?? fallback;
}

/** Reads a text that is a decimal integer and nothing else (white space around it is allowed). */
export function parseInteger(text: string): number | undefined {
  if (!/^\s*[+-]?[0-9]+\s*$/.test(text)) return undefined;
  const number = Number(text);
  return Number.isSafeInteger(number) ? number : undefined;
}

/** Reads a text that is a decimal number and nothing else: "35.7", "-.5", "1e3" (white space around it is allowed). */
export function parseDecimal(text: string): number | undefined {
  if (!/^\s*[+-]?(?:[0-9]+\.?[0-9]*|\.[0-9]+)(?:e[+-]?[0-9]+)?\s*$/i.test(text)) return undefined;
  const number = Number(text);
  return Number.isFinite(number) ? number : undefined;
}

/** True for a JSON integer that a number holds exactly; 3.0 is 3. */
export function isInteger(value: unknown): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value);
}

/** The value as text: a number gives its digits, nothing gives the fallback. */
export function textForm(value: unknown, fallback = ''): string {
  if (value === null || value === undefined) return fallback;
  if (typeof value === 'string') return value;
  return typeof value === 'object' ? JSON.stringify(value) : String(value);
}

/** Parses a text that comes from outside; nothing when it is not JSON. */
export function parseJson(text: string): JsonValue | undefined {
  if (text === '') return undefined; // mostly what was never stored, and a failure costs time
  try {
    return JSON.parse(text) as JsonValue;
  } catch {
    return undefined; // broken text is an ordinary answer here: callers decide what it means
  }
}

/** Strict UTF-8: broken bytes are refused instead of being mended. */
export function decodeUtf8(bytes: Uint8Array): string | undefined {
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    return undefined; // the same: not text
  }
}

/** The object that a JSON text or its bytes hold; an empty one for anything else. */
export function parseObject(text: string | Uint8Array | undefined): JsonObject {
  const value = parseJson((typeof text === 'object' ? decodeUtf8(text) : text) ?? '');
  return isJsonObject(value) ? value : {};
}
