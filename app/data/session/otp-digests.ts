import { sha256 } from '@noble/hashes/sha2.js';
import { hex } from '../../base/random.ts';
import { encodeUtf8 } from '../../base/utf8.ts';

/** A step of the witness could not be recorded, so nothing may be sent without it. */
export class NativeOtpWitnessUnavailable extends Error {
  override readonly name = 'NativeOtpWitnessUnavailable';

  override toString(): string {
    return this.name;
  }
}

/** The shop's own reference of a sign-in step, from a response header. */
export function nativeOtpAuditReference(text: string | null | undefined): string | undefined {
  return text && /^[a-f0-9]{24}$/.test(text) ? text : undefined;
}

/** The hash that stands for a phone number in the audit trail. */
export function nativeOtpRecipientDigest(phone: string): string {
  if (!/^\+989[0-9]{9}$/.test(phone)) throw new NativeOtpWitnessUnavailable();
  return hex(sha256(encodeUtf8(phone)));
}

/** The hash that stands for an issued code in the audit trail. */
export function nativeOtpChallengeDigest(challengeId: string): string {
  if (!/^[a-f0-9]{32}$/.test(challengeId)) throw new NativeOtpWitnessUnavailable();
  return hex(sha256(encodeUtf8(`zelvora-native-otp-challenge/v1:${challengeId}`)));
}
