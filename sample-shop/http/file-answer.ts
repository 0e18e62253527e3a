/*
 * Answers a file request with 304, 200, 206 or 416. The entity tag comes from the bytes
 * themselves, so it changes when the content does.
 */
import { type Answer, emptyAnswer } from './answer.ts';
import type { ShopRequest } from './shop-request.ts';
import { entityTag, holdsVersion } from './tagged.ts';

/** Serves a file with conditional and range requests, so that a client can revalidate it or resume a download. */
export function fileAnswer(
  request: ShopRequest,
  bytes: Uint8Array,
  type: string,
  headers: Record<string, string> = {},
): Answer {
  const etag = entityTag(bytes);
  const common = { 'content-type': type, 'accept-ranges': 'bytes', etag, ...headers };
  if (holdsVersion(request.header('if-none-match'), etag)) return emptyAnswer(304, common);
  // Other forms, such as "bytes=-500" or several ranges, do not match and get the whole file.
  const range = /^bytes=([0-9]{1,15})-([0-9]{0,15})$/.exec(request.header('range'));
  const condition = request.header('if-range');
  const first = Number(range?.[1]);
  const backwards = range?.[2] && Number(range[2]) < first;
  // A differing If-Range means the client's part belongs to other content, so it gets everything
  // anew.
  if (!range || backwards || (condition && condition !== etag))
    return { status: 200, headers: common, body: bytes };
  // Of 1000 bytes, "bytes=900-" ends at 999, while a start of 1000 gives 416.
  const last = Math.min(range[2] ? Number(range[2]) : Number.POSITIVE_INFINITY, bytes.length - 1);
  if (first > last) return emptyAnswer(416, { ...common, 'content-range': `bytes */${bytes.length}` });
  return {
    status: 206,
    headers: { ...common, 'content-range': `bytes ${first}-${last}/${bytes.length}` },
    body: bytes.subarray(first, last + 1),
  };
}
