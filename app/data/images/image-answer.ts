/*
 * Works out how many bytes an answer carries and how many the whole picture has. `imageSizes`
 * weighs the content length, the media host's own count and the content range, and gives no total
 * where they contradict each other. The parsers below turn malformed values into undefined, so a
 * bad header counts as a missing one.
 */
import { isCompressed } from '../response-body.ts';

/** What the answers of the media host and of the proxies before it say about a picture. */

type Headers = ReadonlyMap<string, string>;

/**
 * Undefined means unknown; a size is never zero.
 */
export interface ImageSizes {
  /** Bytes of this answer's body. */
  readonly contentLength: number | undefined;
  /** Bytes of the whole picture. */
  readonly total: number | undefined;
}

export function isReadyMedia(headers: Headers): boolean {
  return (
    headers.get('x-zelvora-media-state') === 'ready' &&
    headers.get('x-zelvora-media-event') === 'preview.ready'
  );
}

export function imageSizes(status: number, headers: Headers): ImageSizes {
  // Such an answer has no body, whatever length it declares.
  if (status === 304) return { contentLength: undefined, total: undefined };
  const compressed = isCompressed(headers);
  const length = compressed ? undefined : sizeOf(headers.get('content-length'));
  const media = isReadyMedia(headers) ? sizeOf(headers.get('x-zelvora-media-bytes')) : undefined;
  if (status !== 206) {
    const disagree = length !== undefined && media !== undefined && length !== media;
    // With 5000 declared and 6000 from the media host, the body keeps 5000 and the total stays
    // open.
    return { contentLength: length ?? media, total: disagree ? undefined : (media ?? length) };
  }
  const range = rangeOf(headers.get('content-range'));
  const part = range && range.last - range.first + 1;
  if (!range || (length !== undefined && length !== part) || (media !== undefined && media !== range.whole)) {
    return { contentLength: length, total: undefined };
  }
  return {
    contentLength: compressed ? undefined : part,
    total: compressed && media === undefined ? undefined : range.whole,
  };
}

function sizeOf(text: string | undefined): number | undefined {
  // Zero stands for unreadable text and is refused below like a real zero.
  const size = text !== undefined && /^[0-9]+$/.test(text) ? Number(text) : 0;
  return size >= 1 && Number.isSafeInteger(size) ? size : undefined;
}

function rangeOf(text = ''): { first: number; last: number; whole: number } | undefined {
  const match = /^bytes ([0-9]+)-([0-9]+)\/([0-9]+)$/.exec(text);
  if (!match) return undefined;
  const [first, last, whole] = [Number(match[1]), Number(match[2]), sizeOf(match[3])];
  // `last` stays below a safe integer, so the numbers are exact.
  return whole !== undefined && last >= first && last < whole ? { first, last, whole } : undefined;
}
