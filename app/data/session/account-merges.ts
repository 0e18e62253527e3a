import type { JsonObject } from '../../base/json.ts';
import type { SessionStorage } from './session-storage.ts';

export type AccountMergeStatus = 'prepared' | 'uncertain' | 'completed' | 'requiresLogin' | 'rejected';

/** Copies the drafts that only this device has from the merged account to the one that remains. */
export type PreserveDrafts = () => Promise<void>;

/**
 * One merge of two accounts, as the session and the pages see it. Its requests resolve to true when the accounts are
 * one.
 */
export interface AccountMerge {
  readonly operationId: string;
  readonly planId: string;
  readonly revision: string;
  readonly sourceUserId: number;
  readonly targetUserId: number;
  readonly status: AccountMergeStatus;
  /** What the last run has to tell the shopper. */
  readonly message: string | undefined;
  readonly running: boolean;
  /** The shop was out of reach, busy, or still at work on it: to ask again may bring the outcome. */
  readonly isCutOff: boolean;
  readonly sourceMerged: boolean;
  readonly abandoned: boolean;
  readonly receipt: JsonObject | undefined;
  readonly canSubmit: boolean;
  readonly canRetrySubmission: boolean;
  readonly canRecover: boolean;
  /** Whether the accounts may not be changed until the outcome is known. */
  readonly blocksMutations: boolean;
  /** It was never sent, and can't be sent any more: it counts as if it had never been. */
  readonly forsaken: boolean;
  submit(preserve: PreserveDrafts, isActive: () => boolean): Promise<boolean>;
  recover(preserve: PreserveDrafts, isActive: () => boolean): Promise<boolean>;
  retrySubmission(preserve: PreserveDrafts, isActive: () => boolean): Promise<boolean>;
  discardRejected(): Promise<void>;
  /** Gives up the right to read the outcome with the source session. */
  discardAuthority(): Promise<void>;
  dispose(): void;
}

/** What an account merge means for the session: whether it counts as signed in, and what must be settled first. */
export class AccountMerges {
  pendingMerge: AccountMerge | undefined;
  /** A merge that has consumed the held session: nobody counts as signed in until it is finished. */
  heldMerge: AccountMerge | undefined;
  /** The outcome of a merge could not be read or settled. */
  signedOutMergeMarker = false;
  preparing = false;
  /** Holds the journal of the pending merge. */
  readonly storage: SessionStorage;

  constructor(storage: SessionStorage) {
    this.storage = storage;
  }

  get unfinished(): AccountMerge | undefined {
    const merge = this.pendingMerge;
    return merge?.status === 'completed' || merge?.status === 'rejected' ? undefined : merge;
  }

  /** Whether the account (0: nobody's) must wait until a merge is settled. */
  needsRecovery(accountId: number): boolean {
    if (this.signedOutMergeMarker) return true;
    const merge = this.pendingMerge;
    if (!merge?.blocksMutations) return false;
    return accountId === 0 || accountId === merge.sourceUserId || accountId === merge.targetUserId;
  }

  async discardAuthority(): Promise<void> {
    await this.pendingMerge?.discardAuthority();
  }

  /** Decides whether a restored session has been consumed by the merge that was restored before it. */
  holdRestored(accountId: number): void {
    const merge = this.unfinished;
    if (!merge?.sourceMerged || merge.abandoned) return;
    const isSource = accountId === merge.sourceUserId;
    if (isSource || (accountId === merge.targetUserId && merge.receipt)) this.heldMerge = merge;
  }
}
