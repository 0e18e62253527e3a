import type { JsonObject } from '../../base/json.ts';
import type { SessionStorage } from './session-storage.ts';

export type AccountMergeStatus = 'prepared' | 'uncertain' | 'completed' | 'requiresLogin' | 'rejected';

/** One merge of two accounts, as far as the session must know it. */
export interface PendingAccountMerge {
  readonly operationId: string;
  readonly sourceUserId: number;
  readonly targetUserId: number;
  readonly status: AccountMergeStatus;
  readonly submitted: boolean;
  readonly sourceMerged: boolean;
  readonly abandoned: boolean;
  readonly receipt: JsonObject | undefined;
  readonly canRecover: boolean;
  /** Whether the accounts may not be changed until the outcome is known. */
  readonly blocksMutations: boolean;
  /** Gives up the right to read the outcome with the source session. */
  discardAuthority(): Promise<void>;
  dispose(): void;
}

/** What an account merge means for the session: whether it counts as signed in, and what must be settled first. */
export class AccountMerges {
  pendingMerge: PendingAccountMerge | undefined;
  /** A merge that has consumed the held session: nobody counts as signed in until it is finished. */
  heldMerge: PendingAccountMerge | undefined;
  /** The outcome of a merge could not be read or settled. */
  signedOutMergeMarker = false;
  preparing = false;
  private readonly _storage: SessionStorage;

  constructor(storage: SessionStorage) {
    this._storage = storage;
  }

  get unfinished(): PendingAccountMerge | undefined {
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

  /** This version begins no merges and can't read the journal of one: where one lies, accounts stay unchanged. */
  async restore(): Promise<void> {
    try {
      this.signedOutMergeMarker = (await this._storage.read()) !== undefined;
    } catch {
      this.signedOutMergeMarker = true;
    }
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
