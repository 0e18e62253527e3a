/*
 * Translates between the texts of the catalog websocket and typed values, without keeping any
 * state. Outgoing reads become `catalog.read` commands under an id that the caller chooses.
 * Incoming texts are first sorted by kind, and a reply carries that id back with a `read`
 * function, so its contents are examined only when somebody calls it. Whatever breaks the limits
 * on status, body or headers then comes out as `malformed` instead of as an exception.
 */
import { isInteger, isJsonObject, type JsonObject, objectMap, parseJson, textForm } from '../../base/json.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import type { CompleteResponse } from '../bounded-http.ts';

const heartbeatId = 'catalog-heartbeat';
export const pingFrame = JSON.stringify({ id: heartbeatId, command: 'ping' });

/** In characters. */
export const longestFrame = 4_194_304;
const longestBody = 4_194_304;
const mostHeaders = 32;
const keptHeaders = new Set(['etag', 'content-type', 'cache-control', 'retry-after']);

export interface CatalogRead {
  readonly query: ReadonlyMap<string, string>;
  /** The shop may answer "not modified" to it. */
  readonly etag: string | undefined;
  readonly intent: string;
  readonly background: boolean;
}

export type CatalogReply =
  | { readonly kind: 'answer'; readonly response: CompleteResponse }
  | { readonly kind: 'refusal'; readonly code: string }
  | { readonly kind: 'malformed' };

export type CatalogFrame =
  | { readonly kind: 'connected'; readonly valid: boolean }
  | { readonly kind: 'pong' }
  | { readonly kind: 'reply'; readonly id: string; readonly read: () => CatalogReply }
  | { readonly kind: 'other' };

export function readFrame(id: string, read: CatalogRead): string {
  return JSON.stringify({
    id,
    command: 'catalog.read',
    data: {
      operation: 'products',
      query: Object.fromEntries(read.query),
      etag: read.etag,
      intent: read.intent,
      intent_mode: read.background ? 'background' : 'foreground',
    },
  });
}

/** Reads a frame of the server; nothing when it is not JSON, after which the connection can't be trusted. */
export function parseFrame(message: string | Uint8Array): CatalogFrame | undefined {
  // Bytes and overlong texts are set aside before any parsing. They give `other`, not `undefined`,
  // which is kept for text that is not JSON.
  if (typeof message !== 'string' || message.length > longestFrame) return { kind: 'other' };
  const frame = parseJson(message);
  if (frame === undefined) return undefined;
  if (!isJsonObject(frame)) return { kind: 'other' };
  const { event, id } = frame;
  if (event === 'pong' && id === heartbeatId) return { kind: 'pong' };
  if (event === 'connected') return { kind: 'connected', valid: isGreeting(objectMap(frame.data)) };
  return typeof id === 'string' ? { kind: 'reply', id, read: () => readReply(frame) } : { kind: 'other' };
}

function isGreeting({ principal, catalog_schema: schema, operations }: JsonObject): boolean {
  return (
    principal === 'catalog_reader' &&
    schema === 1 &&
    Array.isArray(operations) &&
    operations.includes('products')
  );
}

function readReply({ success, data, error }: JsonObject): CatalogReply {
  if (success !== true) {
    // The error may be an object with a `code` or the bare code itself; both end up as text.
    return { kind: 'refusal', code: textForm(isJsonObject(error) ? error.code : error) };
  }
  const { status, body, headers } = objectMap(data);
  if (!isInteger(status) || status < 200 || status > 599) return { kind: 'malformed' };
  if (typeof body !== 'string' || !isJsonObject(headers)) return { kind: 'malformed' };
  const bytes = encodeUtf8(body);
  const entries = Object.entries(headers);
  // The body is measured in bytes, after encoding: 1,500,000 characters of three bytes each make
  // 4,500,000 bytes and are too many, although the frame passed its limit in characters.
  if (bytes.length > longestBody || entries.length > mostHeaders) return { kind: 'malformed' };
  // Names are compared and kept in lower case, so `ETag` is found as `etag`. If two names differ
  // only in case, the later value wins in the map.
  const kept = entries.flatMap(([name, value]): [string, string][] =>
    typeof value === 'string' && keptHeaders.has(name.toLowerCase()) ? [[name.toLowerCase(), value]] : [],
  );
  return { kind: 'answer', response: { status, headers: new Map(kept), body: bytes } };
}
