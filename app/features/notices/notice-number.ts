import type { JsonValue } from '../../base/json.ts';

/**
 * The digits in the name of a notification, such as "wp-panel:12": the higher, the newer. Nothing for any other name.
 * They can be more than a number holds exactly.
 */
export function noticeNumber(eventId: JsonValue | undefined): string | undefined {
  return typeof eventId === 'string' ? /^wp-panel:([1-9][0-9]*)$/.exec(eventId)?.[1] : undefined;
}
