const shape =
  /^([+-]?\d{4,6})-?(\d\d)-?(\d\d)(?:[T ](\d\d)(?::?(\d\d)(?::?(\d\d)(?:[.,](\d+))?)?)?\s*(Z|z|[+-]\d\d(?::?\d\d)?)?)?$/;

/**
 * Reads an instant as milliseconds since 1970. A text without a zone means the phone's local time,
 * a bare date its local midnight; numbers out of range (a 13th month) roll over, as calendars count.
 */
export function parseInstant(text: unknown): number | undefined {
  if (typeof text !== 'string') return undefined;
  const match = shape.exec(text);
  if (!match) return undefined;
  const [, year = '', month = '', day = '', hour = '0', minute = '0', second = '0', fraction = '', zone] =
    match;
  const milliseconds = Math.trunc(Number(`0.${fraction || '0'}`) * 1000);
  const parts = [
    Number(year),
    Number(month) - 1,
    Number(day),
    Number(hour),
    Number(minute),
    Number(second),
  ] as const;
  if (zone === undefined) {
    const local = new Date(2000, 0, 1);
    local.setFullYear(parts[0], parts[1], parts[2]);
    local.setHours(parts[3], parts[4], parts[5], milliseconds);
    return valid(local.getTime());
  }
  const utc = new Date(0);
  utc.setUTCFullYear(parts[0], parts[1], parts[2]);
  utc.setUTCHours(parts[3], parts[4], parts[5], milliseconds);
  return valid(utc.getTime() - zoneOffset(zone));
}

/** True for a day that the calendar has, written as yyyy-mm-dd: the 30th of February would roll over into March. */
export function isCalendarDay(text: string): boolean {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(text)) return false;
  const midnight = parseInstant(`${text}T00:00:00Z`);
  return midnight !== undefined && instantText(midnight).startsWith(text);
}

/** The one way in which instants are written: UTC with "Z". */
export function instantText(milliseconds: number): string {
  return new Date(milliseconds).toISOString();
}

function zoneOffset(zone: string): number {
  if (zone === 'Z' || zone === 'z') return 0;
  const digits = zone.slice(1).replace(':', '');
  const minutes = Number(digits.slice(0, 2)) * 60 + Number(digits.slice(2) || '0');
  return (zone.startsWith('-') ? -1 : 1) * minutes * 60_000;
}

function valid(time: number): number | undefined {
  return Number.isNaN(time) ? undefined : time;
}
