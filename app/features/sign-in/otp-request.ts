import { requestUuid } from '../../base/random.ts';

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

/** How long the shopper must wait for another message, 0 without a code. */
export function secondsUntilResend(challenge: OtpChallenge | undefined, now: number): number {
  if (!challenge) return 0;
  return Math.min(3600, Math.max(0, Math.ceil((challenge.resendAt - now) / 1000)));
}

/**
 * The code that the shopper asked for. One id serves all repetitions for one phone, so that the shop
 * knows a repeated request whose answer was lost.
 */
export class OtpRequest {
  phone: string | undefined;
  requestId: string | undefined;
  /** The message is written so that the phone can read the code by itself. */
  androidSms = false;
  challenge: OtpChallenge | undefined;

  /** The request for another code, or for another phone; gives its id. The last challenge stays until the next comes. */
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
}
