/*
 * Sets up the session's pending merge, either from an intent that was just confirmed or from the
 * journal text of an earlier run. A new merge is written to the journal first and becomes
 * `pendingMerge` only if the session is still the same afterwards. A restored one first loses the
 * token and receipt whose time is over. On both ways the expiry is scheduled last, once the merge
 * is in place.
 */
import { parseInstant } from '../../base/instant.ts';
import { textForm } from '../../base/json.ts';
import type { AccountMerge } from '../../data/session/account-merges.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import {
  checkIntent,
  isFinal,
  type MergeIntent,
  type MergeRecord,
  readMergeJournal,
} from './merge-journal.ts';
import { checkReceiptOwner, readHandedSession } from './merge-receipt.ts';
import { type MergeOwner, PendingAccountMerge } from './pending-account-merge.ts';

/** How long the source session may ask for the outcome. */
const recoveryTime = 900_000;

/** Records a merge that the shopper has confirmed, or returns it if it is recorded already. Nothing is sent yet. */
export async function prepareAccountMerge(owner: MergeOwner, intent: MergeIntent): Promise<AccountMerge> {
  const { session } = owner;
  // Read before the first `await`, so that the session can be compared with these values once the
  // journal is written.
  const { merges, sessionId, accessToken, signInGeneration, clock } = session;
  const isSource = session.hasAccount && session.accountId === intent.sourceUserId;
  if (merges.signedOutMergeMarker || merges.preparing || !isSource || !sessionId) throw changedSession();
  checkIntent(intent);
  const former = merges.pendingMerge;
  // Confirming the same merge twice gives the same object back, with its first `recoveryUntil`.
  if (former && isSameMerge(former, intent)) return former;
  if (former && !givesWay(former, intent)) {
    throw new AuthFailure(409, 'ابتدا نتیجه درخواست قبلی را بررسی کنید.');
  }

  const merge = new PendingAccountMerge(owner, {
    ...intent,
    sourceSessionId: sessionId,
    recoveryUntil: clock.phone.now() + recoveryTime,
    status: 'prepared',
    abandoned: false,
    sourceMerged: false,
    submitted: false,
    sourceToken: accessToken,
    receipt: undefined,
  });
  // Until the write ends, a second call fails at the check above. `finally` frees the flag after a
  // failed write too, and the former merge is then still pending.
  merges.preparing = true;
  try {
    await merge.persist();
  } finally {
    merges.preparing = false;
  }
  // The shopper may have signed out or changed accounts during the write.
  const isSameSession =
    !session.disposed &&
    session.signInGeneration === signInGeneration &&
    session.hasAccount &&
    session.sessionId === sessionId;
  if (!isSameSession) {
    // The journal already holds the source's token, so that authority is given up before the call
    // fails.
    await merge.discardAuthority();
    throw changedSession();
  }
  // The former merge is disposed of only here, so each failure above leaves it in place.
  former?.dispose();
  merges.pendingMerge = merge;
  merge.scheduleAuthorityExpiry();
  session.changed();
  return merge;
}

/** Restores the merge of an earlier run; fails when its journal can't be read. */
export async function restoreAccountMerge(owner: MergeOwner, journal: string): Promise<void> {
  const { clock, merges } = owner.session;
  const now = clock.phone.now();
  // Throws before `pendingMerge` is set when the journal or its receipt is refused.
  const merge = restoredMerge(owner, readMergeJournal(journal, now));
  merges.pendingMerge = merge;
  if (merge.recoveryUntil <= now && !isFinal(merge.status)) await merge.discardAuthority();
  merge.scheduleAuthorityExpiry();
}

/** The recorded merge, with as much authority as is left of it. */
function restoredMerge(owner: MergeOwner, record: MergeRecord): PendingAccountMerge {
  const { clock } = owner.session;
  let { receipt, status, sourceToken, sourceMerged } = record;
  if (receipt) {
    checkReceiptOwner(receipt, record);
    const expiresAt = parseInstant(textForm(receipt.expires_at));
    // A receipt is measured by `clock.now()`, but `recoveryUntil` below by `clock.phone`, the
    // clock it was made with.
    if (expiresAt === undefined || expiresAt <= clock.now()) {
      receipt = undefined;
      status = 'requiresLogin';
    } else readHandedSession(receipt, record, clock.now());
    // Even an expired receipt shows that the source was merged; only the session it hands over is
    // lost.
    sourceMerged = true;
  }
  if (record.abandoned || record.recoveryUntil <= clock.phone.now()) {
    sourceToken = undefined;
    receipt = undefined;
    // A final status outlives the recovery time; any other one turns into `requiresLogin`.
    if (!isFinal(status)) status = 'requiresLogin';
  }
  const submitted = record.submitted || sourceMerged;
  return new PendingAccountMerge(owner, { ...record, receipt, status, sourceToken, sourceMerged, submitted });
}

function isSameMerge(merge: AccountMerge, intent: MergeIntent): boolean {
  return (
    merge.status !== 'completed' &&
    merge.operationId === intent.operationId &&
    merge.planId === intent.planId &&
    merge.revision === intent.revision &&
    isSamePair(merge, intent)
  );
}

function isSamePair(merge: AccountMerge, intent: MergeIntent): boolean {
  return merge.sourceUserId === intent.sourceUserId && merge.targetUserId === intent.targetUserId;
}

/** Whether nothing is lost when another merge takes its place in the journal. */
function givesWay(merge: AccountMerge, intent: MergeIntent): boolean {
  // A rejected merge of 7 into 9 gives way to one of 7 into 8, but not to another plan for 7 into
  // 9, even when it is forsaken.
  if (merge.status === 'rejected') return !isSamePair(merge, intent);
  return merge.status === 'completed' || merge.forsaken;
}

function changedSession(): AuthFailure {
  return new AuthFailure(409, 'نشست حساب تغییر کرده است.');
}
