import { FormatError } from '../../base/errors.ts';
import { instantText, parseInstant } from '../../base/instant.ts';
import {
  intValue,
  isInteger,
  type JsonObject,
  type JsonValue,
  objectMap,
  textForm,
} from '../../base/json.ts';
import { requestUuid } from '../../base/uuid.ts';
import { normalizePhone } from './normalize-phone.ts';

/** One issued code. Instants are milliseconds since 1970. */
export interface OtpChallenge {
  readonly id: string;
  readonly phone: string;
  readonly deliveryStatus: string;
  /** Seconds between two messages. */
  readonly retryAfter: number;
  readonly expiresAt: number;
  readonly resendAt: number;
}

/** The code that the shop's answer tells of; it comes to `phone` and can be typed until `expiresAt`. */
export function issuedChallenge(
  answer: JsonObject,
  { id, phone, expiresAt }: Pick<OtpChallenge, 'id' | 'phone' | 'expiresAt'>,
  now: number,
): OtpChallenge {
  const retryAfter = Math.min(300, Math.max(1, intValue(answer.retry_after, 60)));
  const deliveryStatus = textForm(answer.delivery_status, 'pending');
  return { id, phone, deliveryStatus, retryAfter, expiresAt, resendAt: now + retryAfter * 1000 };
}

/** How long the shopper must wait for another message, 0 without a code. */
export function secondsUntilResend(challenge: OtpChallenge | undefined, now: number): number {
  if (!challenge) return 0;
  return Math.min(3600, Math.max(0, Math.ceil((challenge.resendAt - now) / 1000)));
}

/**
 * The request for a code. Its id is an idempotency key: when the answer was lost, the shopper's next press sends the
 * same request, and no second message comes.
 */
export class OtpRequest {
  phone: string | undefined;
  requestId: string | undefined;
  /** The message is written so that the phone can read the code by itself. */
  androidSms = false;
  challenge: OtpChallenge | undefined;

  /**
   * Begins a request for another code, or for another phone, and returns its id. The last challenge stays until the
   * next comes.
   */
  begin(phone: string, androidSms: boolean): string {
    const requestId = requestUuid();
    this.phone = phone;
    this.requestId = requestId;
    this.androidSms = androidSms;
    return requestId;
  }

  forget(): void {
    this.phone = undefined;
    this.requestId = undefined;
    this.challenge = undefined;
  }

  /** What the record keeps of all this over a restart. */
  journal(): JsonObject {
    const { phone, requestId, androidSms, challenge } = this;
    return {
      phone: phone ?? null,
      request_id: requestId ?? null,
      ...(requestId !== undefined && androidSms && { sms_format: 'android_hash' }),
      ...(challenge && {
        challenge: {
          id: challenge.id,
          phone: challenge.phone,
          expires_at: instantText(challenge.expiresAt),
          retry_at: instantText(challenge.resendAt),
          retry_after: challenge.retryAfter,
          delivery_status: challenge.deliveryStatus,
        },
      }),
    };
  }

  /** Goes on where the last run ended; fails when the record is broken. */
  restoreJournal(record: JsonObject, now: number): void {
    const phone = readText(record.phone);
    const requestId = readText(record.request_id);
    this.challenge = readStoredChallenge(objectMap(record.challenge), now);
    this.phone = phone;
    // A request whose code has expired is over.
    this.requestId = 'challenge' in record && !this.challenge ? undefined : requestId;
    this.androidSms = record.sms_format === 'android_hash';
  }
}

function readText(value: JsonValue | undefined): string | undefined {
  if (value === undefined || value === null) return undefined;
  if (typeof value !== 'string') throw new FormatError('The request for a code is no text');
  return value;
}

/** Nothing when there is none, or none that could still be typed. */
function readStoredChallenge(stored: JsonObject, now: number): OtpChallenge | undefined {
  const { id, phone, retry_after: retryAfter } = stored;
  const expiresAt = parseInstant(stored.expires_at);
  const resendAt = parseInstant(stored.retry_at);
  if (typeof id !== 'string' || typeof phone !== 'string' || !normalizePhone(phone)) return undefined;
  if (expiresAt === undefined || expiresAt <= now || resendAt === undefined) return undefined;
  return {
    id,
    phone,
    deliveryStatus: textForm(stored.delivery_status, 'pending'),
    retryAfter: isInteger(retryAfter) ? retryAfter : 60,
    expiresAt,
    resendAt,
  };
}
