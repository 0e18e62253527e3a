import { ChangeNotifier } from '../../../base/change-notifier.ts';
import type { Clock, Timer } from '../../../base/clock.ts';
import { nextTask } from '../../../base/next-task.ts';
import type { VerifiedCatalogStatus } from '../../../data/replica/catalog-replica.ts';
import { freshnessMs } from '../../../data/replica/reading/replica-calendar.ts';
import type { CatalogReplicaOutcome, CatalogValidationIssue } from '../../../data/replica/replica-outcome.ts';
import type { StoreRepository } from '../../../data/store-repository.ts';
import type { IconName } from '../../../toolkit/controls/icon-names.ts';

/** What the shopper can do about the offline catalog: begin a download now, or only from a moment on. */
export type OfflineCatalogAction = { readonly label: string } | { readonly possibleAt: number };

type Replica = Pick<
  StoreRepository,
  | 'replicaDisposed'
  | 'catalogReplicaCanRepair'
  | 'catalogReplicaChanges'
  | 'catalogReplicaEligible'
  | 'catalogReplicaManualRetryAfter'
  | 'catalogReplicaOutcome'
  | 'catalogReplicaSyncing'
  | 'catalogValidationIssue'
  | 'verifiedCatalogStatus'
>;

/** Added to every wait, so that its end has surely come. */
const margin = 50;

/** How a renewal has ended, if it is worth a word. What is wrong with an answer has words of its own. */
const problems: Readonly<Record<CatalogReplicaOutcome, string | undefined>> = {
  idle: undefined,
  fresh: undefined,
  committed: undefined,
  paused: undefined,
  invalidResponse: undefined,
  transientFailure: 'دریافت فهرست کامل نشد.',
  capacityExceeded: 'حجم فهرست از حد مجاز ذخیره بیشتر است.',
  storageFailure: 'ذخیرهٔ فهرست کامل نشد.',
  retryExhausted: 'تلاش‌های خودکار برای دریافت فهرست به پایان رسید.',
  superseded: 'فهرست هنگام دریافت تغییر کرد.',
};

const invalidAnswers: Readonly<Record<CatalogValidationIssue, string>> = {
  pagination: 'یکی از صفحه‌های فهرست ناقص بود.',
  productIdentity: 'شناسه‌های کالا در فهرست هم‌خوانی نداشتند.',
  overlap: 'شناسه‌های کالا در فهرست هم‌خوانی نداشتند.',
  models: 'اطلاعات مدل‌ها با فهرست کالاها هم‌خوانی نداشت.',
  modelIdentity: 'اطلاعات مدل‌ها با فهرست کالاها هم‌خوانی نداشت.',
  metadata: 'فهرست دریافتی قابل تأیید نبود.',
  payload: 'فهرست دریافتی قابل تأیید نبود.',
};

/** What there is to tell about the offline catalog at this moment. Gives notice also when mere time changes it. */
export class OfflineCatalogState extends ChangeNotifier {
  private readonly _replica: Replica;
  private readonly _clock: Clock;
  private _status: VerifiedCatalogStatus | undefined;
  private _isAttached = false;
  private _isInspecting = false;
  private _hasFailed = false;
  /** Rises with every change: what was read before counts no more. */
  private _changes = 0;
  private _boundary: Timer | undefined;

  constructor(replica: Replica, clock: Clock) {
    super();
    this._replica = replica;
    this._clock = clock;
  }

  /** Follows the offline catalog. Returns the function that stops it. */
  attach(): () => void {
    const { catalogReplicaChanges } = this._replica;
    this._isAttached = true;
    catalogReplicaChanges.addListener(this._changed);
    this._changed();
    return () => {
      catalogReplicaChanges.removeListener(this._changed);
      this._isAttached = false;
      this._boundary?.cancel();
    };
  }

  get icon(): IconName {
    if (this._replica.catalogReplicaSyncing) return 'sync';
    return this._isUpToDate && this._problem === undefined ? 'offline_pin' : 'cloud_download';
  }

  get message(): string {
    const { catalogReplicaSyncing, catalogReplicaEligible, catalogReplicaOutcome, replicaDisposed } =
      this._replica;
    if (catalogReplicaSyncing) {
      const isMoving = !replicaDisposed && catalogReplicaEligible && catalogReplicaOutcome !== 'paused';
      return isMoving ? 'در حال همگام‌سازی فهرست…' : 'همگام‌سازی موقتاً متوقف است';
    }
    if (this._isChecking) return 'در حال بررسی فهرست ذخیره‌شده…';
    if (this._hasFailed) return 'خواندن فهرست ذخیره‌شده ممکن نشد.';
    if (this._problem !== undefined) return this._problem;
    if (this._isUpToDate) return 'فهرست به‌روز است';
    return this._status
      ? 'فهرست ذخیره‌شده به‌روزرسانی می‌خواهد.'
      : 'فهرست کامل برای استفادهٔ آفلاین در دسترس نیست.';
  }

  /** What is stored, as it was last read. */
  get stored(): VerifiedCatalogStatus | undefined {
    return this._status;
  }

  /** `stored` is just being looked at. */
  get isChecking(): boolean {
    return this._isChecking && !this._replica.catalogReplicaSyncing;
  }

  /** Nothing while nothing needs to be done, or can be. */
  get action(): OfflineCatalogAction | undefined {
    const replica = this._replica;
    const isOpen =
      !replica.replicaDisposed && replica.catalogReplicaEligible && replica.catalogReplicaCanRepair;
    const isBusy = replica.catalogReplicaSyncing || this._isChecking;
    const hasProblem = this._problem !== undefined;
    if (!isOpen || isBusy || (this._isUpToDate && !hasProblem)) return undefined;
    const wait = replica.catalogReplicaManualRetryAfter ?? 0;
    if (wait > 0) return { possibleAt: this._clock.now() + wait };
    if (hasProblem || this._hasFailed) return { label: 'تلاش دوباره' };
    return { label: this._status ? 'به‌روزرسانی فهرست' : 'دریافت فهرست' };
  }

  /** Also in the very first frame: before anything was read there is nothing to tell or to offer. */
  private get _isChecking(): boolean {
    return !this._isAttached || this._isInspecting;
  }

  private get _isUpToDate(): boolean {
    if (!this._status?.fresh) return false;
    const age = this._clock.now() - this._status.savedAt;
    return age >= 0 && age < freshnessMs;
  }

  private get _problem(): string | undefined {
    const { catalogReplicaOutcome, catalogValidationIssue } = this._replica;
    if (catalogReplicaOutcome !== 'invalidResponse') return problems[catalogReplicaOutcome];
    return catalogValidationIssue ? invalidAnswers[catalogValidationIssue] : 'دریافت فهرست از سرور ممکن نشد.';
  }

  private readonly _changed = (): void => {
    this._changes++;
    this._boundary?.cancel();
    if (!this._isInspecting) void this._inspect();
  };

  /** Reads what is stored, anew after every change that comes meanwhile. */
  private async _inspect(): Promise<void> {
    this._isInspecting = true;
    let changes: number;
    do {
      changes = this._changes;
      const isCurrent = () => changes === this._changes;
      this._hasFailed = false;
      // Changes come in swarms: one reading is enough for all of them.
      await nextTask();
      if (!isCurrent() || this._replica.catalogReplicaSyncing) continue;
      this.notifyListeners();
      try {
        const status = await this._replica.verifiedCatalogStatus();
        if (isCurrent()) this._status = status;
      } catch {
        if (!isCurrent()) continue;
        this._status = undefined;
        this._hasFailed = true;
      }
    } while (this._isAttached && changes !== this._changes);
    this._isInspecting = false;
    if (!this._isAttached) return;
    this.notifyListeners();
    this._scheduleBoundary();
  }

  /** Rings when a wait has ended or the stored catalog has grown old. */
  private _scheduleBoundary(): void {
    this._boundary?.cancel();
    const age = this._status?.fresh ? this._status.savedAt + freshnessMs - this._clock.now() : 0;
    const waits = [this._replica.catalogReplicaManualRetryAfter ?? 0, age].filter((wait) => wait > 0);
    if (waits.length === 0) return;
    this._boundary = this._clock.after(Math.min(...waits) + margin, () => {
      this.notifyListeners();
      this._scheduleBoundary();
    });
  }
}
