const weekday = /^(Mon|Tue|Wed|Thu|Fri|Sat|Sun),/;

/** Reads a date as the headers of HTTP have it, in milliseconds since 1970. A weekday that doesn't fit is no matter. */
export function parseHttpDate(text = ''): number | undefined {
  const time = Date.parse(text);
  // JavaScript reads nearly everything as a date.
  const isDate = weekday.test(text) && !Number.isNaN(time);
  return isDate && new Date(time).toUTCString().slice(4) === text.slice(4) ? time : undefined;
}
