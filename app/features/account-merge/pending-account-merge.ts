import type { Timer } from '../../base/clock.ts';
import { StateError } from '../../base/errors.ts';
import { type JsonObject, textForm } from '../../base/json.ts';
import type { AccountMerge, AccountMergeStatus, PreserveDrafts } from '../../data/session/account-merges.ts';
import type { AccountRequests } from '../../data/session/account-requests.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import type { SessionStorage } from '../../data/session/session-storage.ts';
import { isPassing } from '../../data/shop-failures.ts';
import { isFinal, type MergeRecord, mergeChoices, writeMergeJournal } from './merge-journal.ts';
import { checkReceiptOwner, compactReceipt, isRejection, readHandedSession } from './merge-receipt.ts';

/** The controller to whose session the merge belongs. */
export interface MergeOwner {
  readonly session: AuthSession;
  readonly requests: AccountRequests;
  /** The session of the merged account has been taken: what was known of the former one is forgotten. */
  adopted(): void;
}

interface Run {
  /** With a fresh session of the account that remains; else with the source session's authority. */
  readonly inTargetMode: boolean;
  readonly send: boolean;
  readonly preserve: PreserveDrafts;
  /** Nobody has signed in or out since it began, and whoever began it still waits. */
  isWanted(): boolean;
  isCurrent(): boolean;
}

/**
 * One merge of two accounts. It is recorded before it is sent, under one id (idempotency key), and after a lost
 * answer its outcome is read: the accounts are merged once or not at all.
 */
export class PendingAccountMerge implements AccountMerge {
  readonly operationId: string;
  readonly planId: string;
  readonly revision: string;
  readonly sourceUserId: number;
  readonly targetUserId: number;
  readonly sourceSessionId: string;
  recoveryUntil: number;
  sourceToken: string | undefined;
  /** The shop's word that the accounts are one, until its session has been taken. */
  receipt: JsonObject | undefined;
  status: AccountMergeStatus;
  message: string | undefined;
  running = false;
  sourceMerged: boolean;
  abandoned: boolean;
  submitted: boolean;
  isCutOff = false;
  private readonly _owner: MergeOwner;
  private _authorityTimer: Timer | undefined;
  private _authorityGeneration = 0;

  constructor(owner: MergeOwner, record: MergeRecord) {
    this._owner = owner;
    this.operationId = record.operationId;
    this.planId = record.planId;
    this.revision = record.revision;
    this.sourceUserId = record.sourceUserId;
    this.targetUserId = record.targetUserId;
    this.sourceSessionId = record.sourceSessionId;
    this.recoveryUntil = record.recoveryUntil;
    this.sourceToken = record.sourceToken;
    this.receipt = record.receipt;
    this.status = record.status;
    this.sourceMerged = record.sourceMerged;
    this.abandoned = record.abandoned;
    this.submitted = record.submitted;
  }

  get canSubmit(): boolean {
    return !this.running && this.status === 'prepared' && this._sourceAuthorityCurrent;
  }

  get canRetrySubmission(): boolean {
    return !this.running && this.status === 'uncertain' && !this.sourceMerged && this._sourceAuthorityCurrent;
  }

  get canRecover(): boolean {
    return (
      !this.running &&
      !this._session.disposed &&
      !isFinal(this.status) &&
      (this._hasSourceRecoveryAuthority || this._hasFreshTargetSession)
    );
  }

  get blocksMutations(): boolean {
    return !isFinal(this.status) && (this.submitted || this.sourceMerged);
  }

  get forsaken(): boolean {
    return !isFinal(this.status) && !this.submitted && !this.sourceMerged && !this._authorityHolds;
  }

  /** Sends the merge. */
  submit(preserve: PreserveDrafts, isActive: () => boolean): Promise<boolean> {
    return this._run(preserve, isActive, () => this.status === 'prepared');
  }

  /** Asks what has become of the merge, and finishes it. */
  recover(preserve: PreserveDrafts, isActive: () => boolean): Promise<boolean> {
    return this._run(preserve, isActive);
  }

  /** Sends the same merge again, which the shop knows by its id. */
  async retrySubmission(preserve: PreserveDrafts, isActive: () => boolean): Promise<boolean> {
    return this.canRetrySubmission && this._run(preserve, isActive, () => true);
  }

  /** Forgets a merge that the shop has refused. */
  async discardRejected(): Promise<void> {
    if (this.running || this.status !== 'rejected') {
      throw new AuthFailure(409, 'نتیجه درخواست هنوز قطعی نیست.');
    }
    await this._forget();
    this._session.changed();
  }

  async discardAuthority(): Promise<void> {
    this._authorityGeneration++;
    this.abandoned = true;
    this.sourceToken = undefined;
    this.receipt = undefined;
    if (!isFinal(this.status)) this.status = 'requiresLogin';
    await this.persist();
  }

  /** Ends the source session's authority when its time is over, whatever the phone's clock says by then. */
  scheduleAuthorityExpiry(): void {
    this._authorityTimer?.cancel();
    if (isFinal(this.status)) return;
    const { phone } = this._session.clock;
    this._authorityTimer = phone.after(this.recoveryUntil - phone.now(), () => {
      this.recoveryUntil = 0;
      // The next start finds the time over and writes it down then.
      if (!this.abandoned) this.discardAuthority().catch(() => undefined);
      this._session.changed();
    });
  }

  /** Writes the journal, and makes sure that it can be read again. */
  persist(): Promise<void> {
    const text = writeMergeJournal(this);
    const { merges } = this._session;
    return this._session.store(async () => {
      await merges.storage.write(text);
      if ((await merges.storage.read()) !== text) {
        throw new StateError('Secure merge journal readback failed');
      }
      // Whatever kept the start from settling the journal is over.
      merges.signedOutMergeMarker = false;
    });
  }

  dispose(): void {
    this._authorityTimer?.cancel();
  }

  private get _session(): AuthSession {
    return this._owner.session;
  }

  private get _authorityHolds(): boolean {
    return (
      !this.abandoned &&
      this.sourceToken !== undefined &&
      this.recoveryUntil > this._session.clock.phone.now()
    );
  }

  private get _holdsSourceSession(): boolean {
    const { accessToken, sessionId, accountId } = this._session;
    return (
      accessToken === this.sourceToken &&
      sessionId === this.sourceSessionId &&
      accountId === this.sourceUserId
    );
  }

  private get _hasSourceRecoveryAuthority(): boolean {
    return this._authorityHolds && (this._session.accessToken === undefined || this._holdsSourceSession);
  }

  private get _sourceAuthorityCurrent(): boolean {
    const { disposed, hasAccount } = this._session;
    return !disposed && hasAccount && this._authorityHolds && this._holdsSourceSession;
  }

  private get _hasFreshTargetSession(): boolean {
    const { accessToken, expiresAt, accountId, clock } = this._session;
    return (
      accessToken !== undefined &&
      expiresAt !== undefined &&
      expiresAt > clock.now() &&
      accountId === this.targetUserId
    );
  }

  /** With `maySend` the merge is sent, else its outcome is read. */
  private async _run(
    preserve: PreserveDrafts,
    isActive: () => boolean,
    maySend?: () => boolean,
  ): Promise<boolean> {
    const session = this._session;
    if (this.running || session.disposed || !isActive() || this.status === 'rejected') return false;
    if (this.status === 'completed') return session.hasAccount && session.accountId === this.targetUserId;

    const inTargetMode = this._hasFreshTargetSession;
    const hasAuthority = this._hasSourceRecoveryAuthority;
    const isBarred = maySend !== undefined && !(maySend() && hasAuthority && session.hasAccount);
    if (isBarred || (!hasAuthority && !inTargetMode)) {
      this.message = 'برای بازیابی نتیجه، وارد حساب شماره همراه شوید.';
      if (!hasAuthority && !inTargetMode) this.status = 'requiresLogin';
      session.changed();
      return false;
    }
    const isCurrent = this._watch(inTargetMode);
    const run: Run = {
      inTargetMode,
      send: maySend !== undefined,
      preserve,
      isCurrent,
      isWanted: () => isCurrent() && isActive(),
    };
    this.running = true;
    this.isCutOff = false;
    this.message = undefined;
    try {
      return await this._settle(run);
    } catch (error) {
      if (!isCurrent()) return false;
      this.isCutOff = isPassing(error);
      await this._explain(error, run);
      return false;
    } finally {
      this.running = false;
      session.changed();
    }
  }

  /** Returns a check: may the answer to a request of this moment still be used? */
  private _watch(inTargetMode: boolean): () => boolean {
    const session = this._session;
    const { signInGeneration, accessToken, sessionId } = session;
    const authority = this._authorityGeneration;
    return () => {
      if (session.disposed || session.signInGeneration !== signInGeneration) return false;
      if (!inTargetMode) return this._authorityGeneration === authority;
      const isSame = session.accessToken === accessToken && session.sessionId === sessionId;
      return isSame && this._hasFreshTargetSession;
    };
  }

  private async _settle(run: Run): Promise<boolean> {
    let answer = run.inTargetMode ? undefined : this.receipt;
    if (!answer) {
      if (run.send) {
        this.submitted = true;
        this.status = 'uncertain';
        await this.persist();
        if (!run.isWanted()) return false;
      }
      answer = await this._ask(run);
    }
    if (!run.isCurrent()) return false;
    if (answer.operation_id !== this.operationId) {
      throw new AuthFailure(502, 'شناسه نتیجه درخواست معتبر نیست.');
    }
    if (answer.status === 'merged') return this._takeMerged(run, answer);

    if (await this._acceptRejection(answer)) {
      this.message = textForm(answer.message) || 'این درخواست انجام نشد. اطلاعات را بازبینی کنید.';
    } else {
      this.status = 'uncertain';
      this.isCutOff = true;
      this.message = 'نتیجه درخواست هنوز قطعی نیست. دوباره نتیجه را بررسی کنید.';
      await this.persist();
    }
    return false;
  }

  /** The merge has its own authority, also while the account may not be changed. */
  private _ask({ send, inTargetMode }: Run): Promise<JsonObject> {
    const { requests, session } = this._owner;
    const token = inTargetMode ? session.accessToken : this.sourceToken;
    const asMerge = { authenticated: false, extraHeaders: { Authorization: `Bearer ${token}` } };
    if (!send) return requests.request('GET', `/account/merge/operations/${this.operationId}`, asMerge);
    return requests.request('POST', '/account/merge', {
      ...asMerge,
      body: {
        operation_id: this.operationId,
        plan_id: this.planId,
        revision: this.revision,
        choices: mergeChoices,
        consent: true,
        device_name: 'Zelvora Android',
      },
    });
  }

  private async _takeMerged(run: Run, answer: JsonObject): Promise<boolean> {
    checkReceiptOwner(answer, this);
    this.sourceMerged = true;
    this.status = 'uncertain';
    if (!run.inTargetMode) {
      // The source session is over at the shop: nobody is signed in until the new one is taken.
      this._session.holdFor(this);
      await this.persist();
      if (!run.isCurrent()) return false;
      if (answer.requires_target_login === true) {
        this.message = 'حساب‌ها یکپارچه شده‌اند. برای ادامه وارد حساب شماره همراه شوید.';
        await this.discardAuthority();
        return false;
      }
      readHandedSession(answer, this, this._session.clock.now());
      this.receipt = compactReceipt(answer, this.targetUserId);
    }
    await this.persist();
    if (!run.isWanted()) return false;
    await run.preserve();
    if (!run.isWanted()) return false;
    return this._session.store((storage) => this._adopt(run, answer, storage));
  }

  /** Runs while no other record of the session can be written. */
  private async _adopt(run: Run, answer: JsonObject, storage: SessionStorage): Promise<boolean> {
    if (!run.isWanted()) return false;
    const session = this._session;
    if (!run.inTargetMode) {
      const read = () => readHandedSession(answer, this, session.clock.now());
      const { access_token, session_id, expires_at } = answer;
      const record = JSON.stringify({ access_token, session_id, expires_at, profile: read().profile });
      await storage.write(record);
      if ((await storage.read()) !== record) throw new StateError('Target session storage readback failed');
      const next = read();
      if (!run.isWanted()) {
        await storage.clear();
        return false;
      }
      session.generation++;
      session.signInGeneration++;
      session.take(next);
      this._owner.adopted();
    }
    session.merges.heldMerge = undefined;
    session.scheduleExpiry();
    this.status = 'completed';
    this._authorityTimer?.cancel();
    this.sourceToken = undefined;
    this.receipt = undefined;
    // Should it fail, the next start asks the shop once more and comes to the same end.
    await session.merges.storage.write(writeMergeJournal(this)).catch(() => undefined);
    return true;
  }

  private async _acceptRejection(answer: JsonObject): Promise<boolean> {
    if (this.sourceMerged || !isRejection(answer, this.operationId)) return false;
    const { sourceToken } = this;
    this.sourceToken = undefined;
    this.status = 'rejected';
    try {
      await this.persist();
    } catch (error) {
      this.sourceToken = sourceToken;
      this.status = 'uncertain';
      throw error;
    }
    this._authorityTimer?.cancel();
    return true;
  }

  /** Turns a failed run into what the shopper is told; the journal keeps the operation for the next one. */
  private async _explain(error: unknown, { send }: Run): Promise<void> {
    if (!(error instanceof AuthFailure)) {
      this.message = 'نتیجه درخواست محفوظ است؛ برای تکمیل بازیابی دوباره تلاش کنید.';
      return;
    }
    const { status, body, message } = error;
    // A refusal that can't be written down is met again by the next run.
    if ([400, 409, 422].includes(status)) await this._acceptRejection(body).catch(() => undefined);
    // Nobody can send it any more: what the shop does not know now never happened.
    const isOver = !send && !this.sourceMerged && this.recoveryUntil <= this._session.clock.phone.now();
    if (status === 404 && isOver) await this._forget().catch(() => undefined);
    this.message = message;
    if (status === 401 || status === 403) this.status = 'requiresLogin';
  }

  /** Removes the journal of a merge that did not happen: both accounts may be changed again. */
  private async _forget(): Promise<void> {
    const { merges } = this._session;
    await this._session.store(() => merges.storage.clear());
    this.status = 'rejected';
    if (merges.pendingMerge === this) merges.pendingMerge = undefined;
  }
}
