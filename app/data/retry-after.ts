import { parseHttpDate } from '../base/http-date.ts';

const longest = 86_400_000;

/** How long a refused client is asked to wait, in milliseconds; nothing for more than a day. */
export function retryAfter(headers: ReadonlyMap<string, string>, now: number): number | undefined {
  const text = headers.get('retry-after');
  if (text === undefined || text.length > 128) return undefined;
  const until = parseHttpDate(text);
  const delay = /^[0-9]{1,5}$/.test(text)
    ? Number(text) * 1000
    : until === undefined
      ? undefined
      : until - (parseHttpDate(headers.get('date')) ?? now);
  return delay === undefined || delay > longest ? undefined : Math.max(0, delay);
}
