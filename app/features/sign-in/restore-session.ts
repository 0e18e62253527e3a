/*
 * Brings the stored record back into the shared session after the merge and the Google step of the
 * last run. The session takes it first, because the merges are then given its account id. A record
 * of a signed-out merge ends the run early, without a session.
 */
import type { AccountData } from '../../data/session/account-data.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import type { NativeAccountAccess } from '../../data/session/native-account-access.ts';
import { readSessionRecord } from '../../data/session/session-record.ts';
import type { GooglePhoneContinuation } from './google-phone-continuation.ts';

/** Restores the stored session, unless it has expired or somebody signs in meanwhile. */
export async function restoreSession(parts: {
  readonly session: AuthSession;
  readonly access: NativeAccountAccess;
  readonly google: GooglePhoneContinuation;
  readonly data: AccountData;
  /** Restores the account merge of the last run; never fails. */
  restoreMerge(): Promise<void>;
}): Promise<void> {
  const { session, access, google, data } = parts;
  const { merges } = session;
  // Taken before the first wait, so that a sign-in during the reads below is noticed before the
  // old record is used.
  const isUntouched = session.watchSignIns();
  await parts.restoreMerge();
  await google.restore();
  const text = await session.store((storage) => storage.read());
  const record = readSessionRecord(text ?? '{}');
  if (!isUntouched()) return;

  if (record.signedOutMergeOperation !== undefined) {
    try {
      await merges.discardAuthority();
      // Reached only once the authority is discarded. If either step fails, the marker keeps the
      // merge in mind.
      if (isUntouched()) await session.store((storage) => storage.clear());
    } catch {
      merges.signedOutMergeMarker = true;
    }
    return;
  }
  session.takeRecord(record);
  access.bind({ messenger: record.messenger, restriction: record.restriction });
  merges.holdRestored(session.accountId);
  if (session.expiresAt === undefined || session.expiresAt <= session.clock.now()) {
    await session.clear();
    return;
  }
  session.scheduleExpiry();
  await google.cancel().catch(() => undefined); // what it leaves behind expires by itself
  session.changed();
  if (!merges.unfinished) await data.refreshProfile();
}
