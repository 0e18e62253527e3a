/*
 * Puts the steps of a sign-in by one-time code on record with the native host, over the
 * `zelvora/platform` channel. A begin call sends its event first and gets back a sequence number,
 * from which it makes an attempt. The later calls for response and outcome repeat the attempt's
 * id, kind and number, which ties them to that begin event. The attempt also remembers the HTTP
 * status and whether it is closed, and `OtpAuditStep` reads both to decide how a failed step ends.
 */
import { isUuid } from '../../base/uuid.ts';
import { NativeOtpWitnessUnavailable, nativeOtpAuditReference } from '../../data/session/otp-digests.ts';
import type { OtpWitness, PhoneCallOn } from '../../platform/phone-methods.ts';
import type { Channels, HostValue } from '../../platform/platform.ts';

export type OtpStep = 'request' | 'verify';
export type OtpOutcome =
  | 'challenge_received'
  | 'authenticated'
  | 'registration_required'
  | 'response_unusable'
  | 'stale'
  | 'transport_unknown'
  | 'http_error';

/** Audit record of one code request or code check, from before it is sent until its outcome is known. */
export class NativeOtpWitnessAttempt {
  readonly requestId: string;
  readonly kind: OtpStep;
  readonly sequence: number;
  /**
   * Stays undefined until `response` runs. `OtpAuditStep.settle` takes undefined as
   * `transport_unknown`, and a status such as 429 as `http_error`.
   */
  httpStatus: number | undefined;
  finished = false;

  constructor(requestId: string, kind: OtpStep, sequence: number) {
    const isStep = kind === 'request' || kind === 'verify';
    // `!(sequence >= 1)` also turns away NaN, which `sequence < 1` would let through. The kind is
    // checked at run time because a cast can get past its type.
    if (!isUuid(requestId) || !isStep || !(sequence >= 1)) throw new NativeOtpWitnessUnavailable();
    this.requestId = requestId;
    this.kind = kind;
    this.sequence = sequence;
  }

  /**
   * Keeps the request id out of any text made by converting an attempt to a string.
   */
  toString(): string {
    return 'NativeOtpWitnessAttempt(private)';
  }
}

/**
 * The audit trail of every code request and check. It lies outside the application, without a phone number or a code
 * in clear. Every step fails with `NativeOtpWitnessUnavailable` when it was not recorded.
 */
export interface NativeOtpWitness {
  beginRequest(request: {
    readonly format: 'android_hash' | 'default';
    readonly recipientDigest: string;
    readonly requestId: string;
    readonly resend: boolean;
  }): Promise<NativeOtpWitnessAttempt>;
  beginVerify(check: {
    readonly challengeDigest: string;
    readonly requestId: string;
  }): Promise<NativeOtpWitnessAttempt>;
  response(attempt: NativeOtpWitnessAttempt, status: number, reference: string | undefined): Promise<void>;
  outcome(attempt: NativeOtpWitnessAttempt, outcome: OtpOutcome, challengeDigest?: string): Promise<void>;
  retrieverAutofilled(requestId: string, challengeDigest: string): Promise<void>;
}

/** The audit trail that the native host keeps. */
export class PlatformNativeOtpWitness implements NativeOtpWitness {
  private readonly _channels: Channels;

  constructor(channels: Channels) {
    this._channels = channels;
  }

  async beginRequest(request: Parameters<NativeOtpWitness['beginRequest']>[0]) {
    // Awaited before the attempt is made: without a valid number from the host there is no
    // attempt, and the caller gets the error instead.
    const sequence = await this._record({
      event: 'begin_request',
      request_id: request.requestId,
      recipient_sha256: request.recipientDigest,
      format: request.format,
      resend: request.resend,
    });
    return new NativeOtpWitnessAttempt(request.requestId, 'request', sequence);
  }

  async beginVerify({ challengeDigest, requestId }: Parameters<NativeOtpWitness['beginVerify']>[0]) {
    const sequence = await this._record({
      event: 'begin_verify',
      request_id: requestId,
      challenge_digest: challengeDigest,
    });
    return new NativeOtpWitnessAttempt(requestId, 'verify', sequence);
  }

  async response(attempt: NativeOtpWitnessAttempt, status: number, reference: string | undefined) {
    // Set before the host is asked, so the status is kept even if recording it fails.
    attempt.httpStatus = status;
    await this._record({
      event: 'headers',
      ...names(attempt),
      http_status: status,
      reference: nativeOtpAuditReference(reference) ?? null,
    });
  }

  async outcome(attempt: NativeOtpWitnessAttempt, outcome: OtpOutcome, challengeDigest?: string) {
    // A second outcome is refused before it reaches the host.
    if (attempt.finished) throw new NativeOtpWitnessUnavailable();
    await this._record({
      event: 'outcome',
      ...names(attempt),
      outcome,
      challenge_digest: challengeDigest ?? null,
    });
    // Set after the host has taken the outcome; if `_record` throws, the attempt stays open.
    attempt.finished = true;
  }

  async retrieverAutofilled(requestId: string, challengeDigest: string): Promise<void> {
    // Uses a host method of its own and ignores the answer, so null will do here, while `_record`
    // would reject it.
    await this._invoke('recordNativeOtpAutofill', {
      request_id: requestId,
      challenge_digest: challengeDigest,
    });
  }

  private async _record(event: OtpWitness): Promise<number> {
    const sequence = await this._invoke('recordNativeOtpWitness', event);
    // The host may answer with any value: null, 0, 1.5 and 2 ** 53 fail here, 1 passes.
    if (typeof sequence !== 'number' || !Number.isSafeInteger(sequence) || sequence < 1) {
      throw new NativeOtpWitnessUnavailable();
    }
    return sequence;
  }

  private async _invoke(...call: PhoneCallOn<'zelvora/platform'>): Promise<HostValue> {
    try {
      // The `await` matters: returning the bare promise would let a rejection get past the
      // `catch`.
      return await this._channels.invoke('zelvora/platform', ...call);
    } catch {
      throw new NativeOtpWitnessUnavailable(); // whatever failed, the step is not on record
    }
  }
}

function names({ requestId, kind, sequence }: NativeOtpWitnessAttempt) {
  return { request_id: requestId, kind, sequence };
}
