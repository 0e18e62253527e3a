import { waitsForShop } from '../../../app-state/collections/collections.ts';
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { Clock, Timer } from '../../../base/clock.ts';
import { Generation, type Run } from '../../../base/generation.ts';
import { parseInstant } from '../../../base/instant.ts';
import { isOneOf } from '../../../base/is-one-of.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { requestUuid } from '../../../base/uuid.ts';
import { errorMessage } from '../../../data/error-message.ts';
import type { AccountMerge } from '../../../data/session/account-merges.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { isPassing } from '../../../data/shop-failures.ts';
import { RequestFormSchema } from '../../requests/request-form-schema.ts';
import { AuthController } from '../../sign-in/auth-controller.ts';
import { AbandonedCheckout, MergeDraftFailure } from '../merge-draft-failure.ts';
import { MergeDrafts, type SecureMergeDraftVault } from '../merge-drafts.ts';
import {
  checkMergePlan,
  describeMergePlan,
  type MergePhase,
  MergeReviewModel,
  provenUntil,
  readMergeTarget,
} from '../merge-review-model.ts';

/** Sends everything of the account that still waits on this device to the shop. */
type Flush = () => Promise<void>;

const phases: Readonly<Record<string, MergePhase>> = {
  proof_required: 'proofRequired',
  review_required: 'review',
  blocked: 'blocked',
};

/**
 * The steps of one merge: the shop's plan, both proofs, the shopper's consent, and the outcome. It acts only for the
 * session that was signed in when it was made.
 */
export class MergeController extends ChangeNotifier {
  readonly auth: AuthController;
  readonly drafts: MergeDrafts;
  readonly sourceSessionId: string | undefined;
  readonly sourceUserId: number;
  phase: MergePhase = 'loading';
  busy = false;
  /** The merge for which this device's drafts are staged. */
  operationId: string | undefined;
  stagedDrafts: number | undefined;
  /** The phone of the account that remains. */
  planPhone: string | undefined;
  message: string | undefined;
  pendingMerge: AccountMerge | undefined;
  private readonly _prepare: Flush;
  private readonly _onCompleted: () => Promise<void>;
  private readonly _clock: Clock;
  private readonly _refreshes = new Generation();
  private readonly _authChanged = () => this._followAuth();
  private _plan: JsonObject = {};
  private _refreshing = false;
  private _abandonedCheckout: AbandonedCheckout | undefined;
  private _isPlanMissing = false;
  private _proofTimer: Timer | undefined;

  constructor(
    auth: AuthController,
    prepare: Flush,
    onCompleted: () => Promise<void>,
    { vault }: { readonly vault: SecureMergeDraftVault },
  ) {
    super();
    this.auth = auth;
    this.drafts = new MergeDrafts(vault, (form, values) => new RequestFormSchema(form).isFilled(values));
    this.sourceSessionId = auth.sessionIdentity;
    this.sourceUserId = auth.accountId;
    this._prepare = prepare;
    this._onCompleted = onCompleted;
    this._clock = auth.shopClock;
    auth.addListener(this._authChanged);
  }

  get model(): MergeReviewModel {
    const { phase, busy, message, stagedDrafts, pendingMerge: merge } = this;
    if (!this._isViewAllowed) return this._signInModel;
    return new MergeReviewModel({
      ...describeMergePlan(this._plan, this._clock.now()),
      phase,
      emailMasked: this.auth.emailMasked || undefined,
      stagedDrafts,
      message,
      busy,
      canRetry: !busy && merge !== undefined && (merge.canSubmit || merge.canRetrySubmission),
      canRevise: !busy && merge?.status === 'rejected' && !merge.running,
      needsSignIn: merge?.status === 'requiresLogin' && !merge.canRecover,
      canDiscardCheckout: !busy && phase === 'blocked' && this._abandonedCheckout !== undefined,
    });
  }

  /** The session is still the one for which this controller was made. */
  get sourceCurrent(): boolean {
    const { auth } = this;
    return (
      !this.disposed &&
      auth.hasAccount &&
      auth.sessionIdentity === this.sourceSessionId &&
      auth.accountId === this.sourceUserId
    );
  }

  /** Goes on with the merge of an earlier time, or asks for a plan. */
  async initialize(): Promise<void> {
    const merge = this.auth.pendingMerge;
    const isOpen = merge !== undefined && merge.status !== 'completed' && !merge.forsaken;
    const isOwn = merge?.sourceUserId === this.sourceUserId || merge?.targetUserId === this.sourceUserId;
    if (!isOpen || !(merge.canRecover || isOwn)) {
      await this.refresh();
      return;
    }
    this.operationId = merge.operationId;
    await this._recover(merge);
  }

  /** The shop could not be asked for a plan, or has not told yet what has become of a merge. */
  get isCutOff(): boolean {
    const { pendingMerge: merge } = this;
    return !this.busy && (merge ? merge.isCutOff && merge.canRecover : this._isPlanMissing);
  }

  /** Asks for that again; never sends a merge. */
  async heal(): Promise<void> {
    const { pendingMerge: merge, message } = this;
    if (merge) await this._recover(merge, message);
    else await this.refresh({ quietly: true });
  }

  /** Asks for a fresh plan. A second time takes the place of the first. `quietly` shows nothing before there is one. */
  async refresh({ quietly = false } = {}): Promise<void> {
    if ((this.busy && !this._refreshing) || !this.sourceCurrent || this.pendingMerge) return;
    const run = this._refreshes.next();
    const { message } = this;
    this._proofTimer?.cancel();
    this._refreshing = true;
    this._isPlanMissing = false;
    if (!quietly) this.phase = 'loading';
    this.operationId = undefined;
    this.stagedDrafts = undefined;
    this._plan = {};
    this._abandonedCheckout = undefined;
    this._begin(quietly ? message : undefined);
    try {
      await this._prepare();
      if (this._isWanted(run)) await this._review(run);
      if (this._isWanted(run)) this.message = undefined;
    } catch (error) {
      if (this._isWanted(run)) {
        this._isPlanMissing =
          isPassing(error) || (error instanceof AuthFailure && error.body.code === waitsForShop);
        this._tell(error);
        this.phase = 'blocked';
        if (error instanceof AbandonedCheckout) this._abandonedCheckout = error;
      }
    }
    if (this.disposed || run.stale) return;
    this._refreshing = false;
    this.busy = false;
    this._watchProofExpiry();
    this.notifyListeners();
  }

  /** Proves anew that the Google account is the shopper's. */
  async verifyGoogle(): Promise<void> {
    if (this.busy || !this.sourceCurrent) return;
    this._begin();
    const isProven = await this.auth.reauthenticateGoogle();
    if (this.disposed) return;
    this.busy = false;
    if (isProven && this.sourceCurrent) {
      await this.refresh();
      return;
    }
    this.message = this.auth.error;
    this.notifyListeners();
  }

  /** Merges the accounts as the plan says. */
  async confirm(): Promise<void> {
    const { operationId, sourceUserId } = this;
    const { planId, revision } = this.model;
    const isReady = !this.busy && this.sourceCurrent && this.model.ready(this._clock.now());
    if (!isReady || operationId === undefined || planId === undefined || revision === undefined) return;
    const target = readMergeTarget(this._plan, sourceUserId);
    this.phase = 'committing';
    this._proofTimer?.cancel();
    await this._act(async () => {
      await this._prepare();
      await this.drafts.verify(operationId, sourceUserId, target);
      if (!this.sourceCurrent) return;
      const { auth } = this;
      const merge = await auth.prepareAccountMerge(operationId, planId, revision, sourceUserId, target);
      if (this.disposed) return;
      this.pendingMerge = merge;
      await this._afterOperation(await merge.submit(this._preserve(merge), this._isActive));
    });
  }

  /** Asks what has become of the merge, and finishes it. Never sends a merge. */
  async recover(): Promise<void> {
    const merge = this.pendingMerge ?? this.auth.pendingMerge;
    if (!this.busy && merge) await this._recover(merge);
  }

  /** Sends the same merge once more. */
  async retryOperation(): Promise<void> {
    const merge = this.pendingMerge;
    if (this.disposed || this.busy || !merge || !(merge.canSubmit || merge.canRetrySubmission)) return;
    this.phase = 'committing';
    await this._act(async () => {
      const preserve = this._preserve(merge);
      if (merge.canSubmit) {
        await this.drafts.verify(merge.operationId, merge.sourceUserId, merge.targetUserId);
        await this._afterOperation(await merge.submit(preserve, this._isActive));
      } else await this._afterOperation(await merge.retrySubmission(preserve, this._isActive));
    });
  }

  /** Forgets a merge that the shop has refused, and asks for a fresh plan. */
  async reviseRejected(): Promise<void> {
    const merge = this.pendingMerge;
    if (this.busy || merge?.status !== 'rejected' || merge.running || !this.sourceCurrent) return;
    this.busy = true;
    try {
      await merge.discardRejected();
      this.pendingMerge = undefined;
    } catch (error) {
      this._tell(error);
    }
    this.busy = false;
    if (this.pendingMerge) this.notifyListeners();
    else await this.refresh();
  }

  /** Puts away the purchase that stands in the way, and looks again. */
  async discardCheckout(): Promise<void> {
    const checkout = this._abandonedCheckout;
    if (this.busy || !checkout || !this.sourceCurrent) return;
    this._begin();
    try {
      await this.drafts.discardCheckout(checkout.owner);
      this._abandonedCheckout = undefined;
    } catch (error) {
      this._tell(error);
    }
    this.busy = false;
    if (this._abandonedCheckout) this.notifyListeners();
    else await this.refresh();
  }

  override dispose(): void {
    this._refreshes.end();
    this._proofTimer?.cancel();
    this.auth.removeListener(this._authChanged);
    this.auth.cancelGoogleReauthentication();
    super.dispose();
  }

  private readonly _isActive = () => !this.disposed;

  private get _isViewAllowed(): boolean {
    const { auth, pendingMerge: merge } = this;
    if (this.sourceCurrent) return true;
    // While the accounts are being joined nobody is signed in for a moment, and nothing private is shown.
    if (merge?.canRecover || merge?.running) return true;
    return merge?.status === 'completed' && auth.hasAccount && auth.accountId === merge.targetUserId;
  }

  private get _signInModel(): MergeReviewModel {
    const message = this.auth.mergeJournalUnreadable
      ? 'اطلاعات بازیابی حساب از ذخیره امن خوانده نشد. برنامه را دوباره باز کنید.'
      : (this.pendingMerge?.message ?? 'برای بررسی حساب و نتیجه ادغام، دوباره وارد حساب شماره همراه شوید.');
    return new MergeReviewModel({ phase: 'uncertain', needsSignIn: true, busy: this.busy, message });
  }

  private _isWanted(run: Run): boolean {
    return !run.stale && this.sourceCurrent;
  }

  /** Reads the plan, and stages this device's drafts when it can be confirmed. */
  private async _review(run: Run): Promise<void> {
    const plan = await this.auth.request('GET', '/account/merge/plan');
    if (!this._isWanted(run)) return;
    checkMergePlan(plan);
    this._plan = plan;
    this.planPhone = AuthController.normalizePhone(textForm(plan.phone));
    this.phase = phases[textForm(plan.status)] ?? 'blocked';
    if (this.phase !== 'review') return;
    const target = readMergeTarget(plan, this.sourceUserId);
    const operationId = requestUuid();
    this.operationId = operationId;
    const staged = await this.drafts.stage(operationId, this.sourceUserId, target);
    if (!run.stale) this.stagedDrafts = staged;
  }

  private async _recover(merge: AccountMerge, message?: string): Promise<void> {
    if (this.disposed) return;
    this.pendingMerge = merge;
    this.phase = 'uncertain';
    const recover = () => merge.recover(this._preserve(merge), this._isActive);
    await this._act(async () => this._afterOperation(await recover()), message);
  }

  /** Runs one step that ends in an outcome; a failure leaves what is open as uncertain. */
  private async _act(step: () => Promise<void>, message?: string): Promise<void> {
    this._begin(message);
    try {
      await step();
    } catch (error) {
      this._tell(error);
      this.phase = this.pendingMerge ? 'uncertain' : 'blocked';
    }
    this.busy = false;
    this.notifyListeners();
  }

  private async _afterOperation(isMerged: boolean): Promise<void> {
    if (this.disposed) return;
    if (!isMerged) {
      this.phase = 'uncertain';
      this.message =
        this.pendingMerge?.message ??
        'نتیجه درخواست هنوز تأیید نشده است. بررسی دوباره، درخواست ادغام تازه‌ای ارسال نمی‌کند.';
      return;
    }
    this.phase = 'completed';
    this.message = undefined;
    // A page below may have stored a draft just while the accounts were joined. It stays where it is if this fails.
    if (this.pendingMerge) await this._preserve(this.pendingMerge)().catch(() => undefined);
    try {
      await this._onCompleted();
    } catch {
      this.message = 'حساب‌ها ادغام شدند؛ دریافت آخرین اطلاعات با اتصال دوباره ادامه پیدا می‌کند.';
    }
  }

  private _preserve({ operationId, sourceUserId, targetUserId }: AccountMerge): () => Promise<void> {
    return () => this.drafts.carryOver(operationId, sourceUserId, targetUserId);
  }

  /** Notices when a proof or the plan runs out under the shopper's eyes. */
  private _watchProofExpiry(): void {
    this._proofTimer?.cancel();
    if (this.pendingMerge || this.busy || !isOneOf(this.phase, 'review', 'proofRequired')) return;
    const now = this._clock.now();
    const ends = [
      provenUntil(this._plan, 'google'),
      provenUntil(this._plan, 'phone'),
      parseInstant(textForm(this._plan.expires_at)),
    ].filter((end) => end !== undefined && end > now) as number[];
    if (ends.length === 0) return;
    this._proofTimer = this._clock.after(Math.min(...ends) - now, () => {
      if (!this.sourceCurrent || this.pendingMerge) return;
      const { googleProven, phoneProven } = this.model;
      if (!googleProven || !phoneProven) {
        this.phase = 'proofRequired';
        this.message = 'مهلت یکی از تأییدها تمام شد. پیش از ادامه، همان مرحله را دوباره تأیید کنید.';
      }
      this.notifyListeners();
      this._watchProofExpiry();
    });
  }

  private _followAuth(): void {
    if (!this._isViewAllowed) {
      this._plan = {};
      this.planPhone = undefined;
    }
    this.notifyListeners();
  }

  private _begin(message?: string): void {
    this.busy = true;
    this.message = message;
    this.notifyListeners();
  }

  private _tell(error: unknown): void {
    this.message =
      error instanceof MergeDraftFailure
        ? error.message
        : errorMessage(error, 'بررسی و نگهداری امن اطلاعات انجام نشد. دوباره تلاش کنید.');
  }
}
