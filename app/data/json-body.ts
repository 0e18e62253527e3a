import { FormatError } from '../base/errors.ts';
import { decodeUtf8, type JsonValue, parseJson } from '../base/json.ts';

/** The text of an answer; fails when it is not UTF-8. */
export function textBody(body: Uint8Array): string {
  const text = decodeUtf8(body);
  if (text === undefined) throw new FormatError('Answer is not text');
  return text;
}

/** The JSON value of an answer; fails when it is none. */
export function jsonBody(body: Uint8Array): JsonValue {
  const value = parseJson(textBody(body));
  if (value === undefined) throw new FormatError('Answer is not JSON');
  return value;
}
