import { buildSettings } from '../base/build-settings.ts';
import { FormatError } from '../base/errors.ts';
import { parseExactJson } from '../base/exact-json.ts';
import { decodeUtf8, isJsonObject, type JsonObject } from '../base/json.ts';
import type { Uri } from '../base/uri.ts';
import { utf8Length } from '../base/utf8.ts';
import type { HttpHead } from '../platform/platform.ts';
import type { CompleteResponse } from './bounded-http.ts';

/** Whether an address names one of the shop's own servers and nothing on it. */
export function isShopBase({ scheme, host, port, userInfo, path, query, fragment }: Uri): boolean {
  return (
    scheme === 'https' &&
    (host === buildSettings.storeHost || host === buildSettings.webAppHost) &&
    port === 443 &&
    !userInfo &&
    (path === '' || path === '/') &&
    query === undefined &&
    fragment === undefined
  );
}

/** Refuses an answer whose headers are too many, too long or broken. */
export function checkHeaderBounds({ headerList }: HttpHead): void {
  const bytes = headerList.reduce((sum, [name, value]) => sum + utf8Length(name) + utf8Length(value), 0);
  const isBroken = headerList.some((header) => /[\r\n]/.test(header.join('')));
  if (headerList.length > 64 || bytes > 32_768 || isBroken)
    throw new FormatError('Headers exceeded their bounds');
}

/** The object in an answer that says it is JSON, and is. In it 5.0 is no whole number. */
export function answeredObject({ headers, body }: CompleteResponse): JsonObject | undefined {
  const type = (headers.get('content-type') ?? '').split(';', 1)[0]?.trim().toLowerCase() ?? '';
  if (type !== 'application/json' && !/^application\/.*\+json$/.test(type)) return undefined;
  const value = parseExactJson(decodeUtf8(body) ?? '');
  return isJsonObject(value) ? value : undefined;
}
