import { parseInstant } from '../../base/instant.ts';
import { persianDate, persianTime } from '../../base/persian-dates.ts';

/** The day of an instant as the phone's calendar has it, or its time of day; the empty text when there is none. */
export function messageDate(value: unknown, time = false): string {
  const instant = parseInstant(value);
  if (instant === undefined) return '';
  return time ? persianTime(instant) : persianDate(instant);
}
