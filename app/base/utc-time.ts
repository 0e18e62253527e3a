import { instantText, isCalendarDay, parseInstant } from './instant.ts';

const shape = /^(\d{4}-\d{2}-\d{2})T(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.(\d{1,6}))?(?:Z|\+00:00)$/;

/**
 * An instant in UTC, in milliseconds since 1970; microseconds are its fraction. Nothing for a day or an hour
 * that does not exist.
 */
export function readUtcTime(value: unknown): number | undefined {
  const match = typeof value === 'string' && value.length <= 35 ? shape.exec(value) : null;
  const time = match && isCalendarDay(match[1] ?? '') ? parseInstant(value) : undefined;
  if (time === undefined) return undefined;
  const microseconds = Number((match?.[2] ?? '').padEnd(6, '0').slice(3));
  return time + microseconds / 1000;
}

/** Writes an instant so that reading it gives the same one. */
export function utcTimeText(time: number): string {
  const whole = Math.floor(time);
  const microseconds = Math.round((time - whole) * 1000);
  const text = instantText(whole);
  return microseconds === 0 ? text : `${text.slice(0, -1)}${String(microseconds).padStart(3, '0')}Z`;
}
