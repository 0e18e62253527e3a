/*
 * Turns an unknown value into the number readUtcTime gives, throwing FormatError where that gives
 * undefined.
 */
import { FormatError } from '../../base/errors.ts';
import { readUtcTime } from '../../base/utc-time.ts';

export function contentUtcTime(value: unknown): number {
  const time = readUtcTime(value);
  if (time === undefined) throw new FormatError('Invalid content timestamp');
  return time;
}
