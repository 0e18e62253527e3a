import {
  NativeOtpWitnessUnavailable,
  nativeOtpChallengeDigest,
  nativeOtpRecipientDigest,
} from '../../data/session/otp-digests.ts';
import type { NativeOtpWitness, NativeOtpWitnessAttempt, OtpOutcome } from './native-otp-witness.ts';
import type { OtpChallenge } from './otp-request.ts';

/**
 * Lets no code be requested or checked without its record in the audit trail. Once one is missing, nothing more is
 * sent.
 */
export class OtpAudit {
  blocked = false;
  private readonly _witness: NativeOtpWitness | undefined;

  constructor(witness: NativeOtpWitness | undefined) {
    this._witness = witness;
  }

  /** A record for the next step; nothing where no witness is kept. */
  step(): OtpAuditStep | undefined {
    return this._witness && new OtpAuditStep(this, this._witness);
  }

  /** Notes that the phone itself filled in the code. */
  async autofilled(requestId: string, challenge: OtpChallenge): Promise<void> {
    try {
      await this._witness?.retrieverAutofilled(requestId, nativeOtpChallengeDigest(challenge.id));
    } catch {
      this.blocked = true;
    }
  }
}

/** The record of one code request or check. */
export class OtpAuditStep {
  private readonly _audit: OtpAudit;
  private readonly _witness: NativeOtpWitness;
  private _attempt: NativeOtpWitnessAttempt | undefined;
  private _challengeDigest: string | undefined;

  constructor(audit: OtpAudit, witness: NativeOtpWitness) {
    this._audit = audit;
    this._witness = witness;
  }

  get blocked(): boolean {
    return this._audit.blocked;
  }

  async beginRequest(phone: string, requestId: string, androidSms: boolean, resend: boolean): Promise<void> {
    this._attempt = await this._witness.beginRequest({
      format: androidSms ? 'android_hash' : 'default',
      recipientDigest: nativeOtpRecipientDigest(phone),
      requestId,
      resend,
    });
  }

  async beginVerify(challenge: OtpChallenge, requestId: string | undefined): Promise<void> {
    if (requestId === undefined) throw new NativeOtpWitnessUnavailable();
    const challengeDigest = nativeOtpChallengeDigest(challenge.id);
    this._challengeDigest = challengeDigest;
    this._attempt = await this._witness.beginVerify({ challengeDigest, requestId });
  }

  /** Called with the head of the shop's answer. */
  readonly onOtpResponse = async (status: number, reference: string | undefined): Promise<void> => {
    if (this._attempt) await this._witness.response(this._attempt, status, reference);
  };

  async received(challenge: OtpChallenge): Promise<void> {
    this._challengeDigest = nativeOtpChallengeDigest(challenge.id);
    await this.outcome('challenge_received');
  }

  async outcome(outcome: OtpOutcome): Promise<void> {
    if (this._attempt) await this._witness.outcome(this._attempt, outcome, this._challengeDigest);
  }

  /** Closes the record of a step that failed; a gap in the records blocks all further steps. */
  async settle(error: unknown): Promise<void> {
    if (error instanceof NativeOtpWitnessUnavailable) this._audit.blocked = true;
    else if (this._attempt && !this._attempt.finished) {
      const status = this._attempt.httpStatus;
      const answered = status !== undefined && status >= 200 && status <= 299;
      try {
        await this.outcome(
          status === undefined ? 'transport_unknown' : answered ? 'response_unusable' : 'http_error',
        );
      } catch {
        this._audit.blocked = true;
      }
    }
  }
}
