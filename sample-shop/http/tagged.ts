import { createHash } from 'node:crypto';
import type { JsonValue } from '../../app/base/json.ts';
import { type Answer, emptyAnswer, jsonAnswer } from './answer.ts';

/** A strong entity tag of exactly these bytes. */
export function entityTag(bytes: Uint8Array | string): string {
  return `"${createHash('sha1').update(bytes).digest('base64url')}"`;
}

/** Whether an `If-None-Match` header names this entity tag. */
export function holdsVersion(ifNoneMatch: string, tag: string): boolean {
  const held = ifNoneMatch.split(',').map((one) => one.trim().replace(/^W\//, ''));
  return held.includes(tag) || held.includes('*');
}

/** Answers a conditional request: JSON with its entity tag, or "not modified". */
export function taggedJson(
  ifNoneMatch: string,
  value: JsonValue,
  headers: Record<string, string> = {},
): Answer {
  const answer = jsonAnswer(value);
  const tagged = { 'cache-control': 'no-cache', etag: entityTag(answer.body), ...headers };
  if (ifNoneMatch && holdsVersion(ifNoneMatch, tagged.etag)) return emptyAnswer(304, tagged);
  return { ...answer, headers: { ...answer.headers, ...tagged } };
}
