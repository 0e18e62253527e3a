import { persianDate, persianTime } from '../../base/persian-dates.ts';

/** Formats an instant as a day of the Persian calendar, or as a time of day; empty when the shop has told none. */
export function messageDate(instant: number | undefined, time = false): string {
  if (instant === undefined) return '';
  return time ? persianTime(instant) : persianDate(instant);
}
