import { parseInstant } from '../../base/instant.ts';
import { persianDate, persianTime } from '../../base/persian-dates.ts';

/** Formats an ISO date as a day of the Persian calendar, or as a time of day; empty when it can't be read. */
export function messageDate(value: unknown, time = false): string {
  const instant = parseInstant(value);
  if (instant === undefined) return '';
  return time ? persianTime(instant) : persianDate(instant);
}
