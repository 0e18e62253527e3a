/** Reads a date as the headers of HTTP have it, in milliseconds since 1970. */
export function parseHttpDate(text = ''): number | undefined {
  const time = Date.parse(text);
  // JavaScript reads nearly everything as a date.
  return !Number.isNaN(time) && new Date(time).toUTCString() === text ? time : undefined;
}
