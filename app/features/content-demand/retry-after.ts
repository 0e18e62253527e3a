/*
 * Works out a wait from the retry-after header, which holds either whole seconds or an HTTP date.
 */
import { readContentTime } from './content-time.ts';

const longest = 86_400_000;
const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];

/** How long a refused client is asked to wait, in milliseconds; nothing for more than a day. */
export function retryAfter(headers: ReadonlyMap<string, string>, now: number): number | undefined {
  const text = headers.get('retry-after');
  if (text === undefined || text.length > 128) return undefined;
  const until = httpDate(text);
  // "120" gives 120,000 ms. A date is measured against the response's own date header where that
  // can be read, so a wrong clock on the phone does not distort the wait.
  const delay = /^[0-9]{1,5}$/.test(text)
    ? Number(text) * 1000
    : until === undefined
      ? undefined
      : until - (httpDate(headers.get('date') ?? '') ?? now);
  // A date already past gives 0, not a negative wait.
  return delay === undefined || delay > longest ? undefined : Math.max(0, delay);
}

function httpDate(text: string): number | undefined {
  const match =
    /^(?:Mon|Tue|Wed|Thu|Fri|Sat|Sun), (\d{2}) ([A-Z][a-z]{2}) (\d{4}) (\d{2}:\d{2}:\d{2}) GMT$/.exec(text);
  if (!match) return undefined;
  const [, day = '', month = '', year = '', time = ''] = match;
  // "Mar" is at index 2 and becomes "03"; a month not in the list becomes "00".
  const number = String(months.indexOf(month) + 1).padStart(2, '0');
  return readContentTime(`${year}-${number}-${day}T${time}Z`);
}
