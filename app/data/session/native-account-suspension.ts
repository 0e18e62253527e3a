import { instantText, isCalendarDay, parseInstant } from '../../base/instant.ts';
import { isJsonObject, type JsonObject } from '../../base/json.ts';

const untilShape =
  /^\d{4}-\d\d-\d\dT(?:[01]\d|2[0-3]):[0-5]\d:[0-5]\d(?:\.\d{1,6})?(?:Z|[+-](?:0\d|1[0-3]):[0-5]\d|[+-]14:00)$/;
/** Persian letters with their joiner, spaces and punctuation: nothing that could be a link, a number or markup. */
const reasonShape = /^[آ-غف-ی \u200cءأؤإئىةۀ،.؟!()–-]+$/;
const digit = /[0-9\u06f0-\u06f9\u0660-\u0669]/;

/** The shop has suspended the account, until an instant or until further notice. */
export class NativeAccountSuspension {
  readonly until: number | undefined;
  /** In Persian, for the shopper. */
  readonly reason: string | undefined;

  private constructor(until: number | undefined, reason: string | undefined) {
    this.until = until;
    this.reason = reason;
  }

  /** Reads the shop's account state or a stored one; nothing when it is no suspension that can be understood. */
  static parse(value: unknown): NativeAccountSuspension | undefined {
    if (!isJsonObject(value) || value.status !== 'suspended' || !('until' in value)) return undefined;
    const { until, reason } = value;
    if (until === null) return new NativeAccountSuspension(undefined, readReason(reason));
    const instant = readUntil(until);
    return instant === undefined ? undefined : new NativeAccountSuspension(instant, readReason(reason));
  }

  /** What is kept over a restart; the reason is not. */
  stored(): JsonObject {
    return { status: 'suspended', until: this.until === undefined ? null : instantText(this.until) };
  }
}

function readUntil(until: unknown): number | undefined {
  if (typeof until !== 'string' || !untilShape.test(until)) return undefined;
  return isCalendarDay(until.slice(0, 10)) ? parseInstant(until) : undefined;
}

function readReason(reason: unknown): string | undefined {
  if (typeof reason !== 'string' || reason.length > 180 || reason.trim() === '') return undefined;
  return reasonShape.test(reason) && !digit.test(reason) ? reason.trim() : undefined;
}
