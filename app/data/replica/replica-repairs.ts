import type { Clock } from '../../base/clock.ts';
import type { CatalogReplicaOutcome, CatalogValidationIssue } from './replica-outcome.ts';

/** After the first, second and every further failure. */
const delaysMs = [60_000, 300_000, 900_000] as const;
const longestMs = 900_000;

/** Decides what a failure of the offline catalog means: another try by itself, one by the shopper's hand, or none. */
export class ReplicaRepairs {
  outcome: CatalogReplicaOutcome = 'idle';
  private readonly _clock: Clock;
  private _validation: CatalogValidationIssue | undefined;
  private _lastFailure: CatalogReplicaOutcome | undefined;
  private _blocked = false;
  private _retryAt: number | undefined;
  private _retries = 0;
  private _manualRetryAt: number | undefined;
  private _manualRepairs = 0;
  /** A failed connection is forgiven once for each state of the catalog that is seen. */
  private _forgivenRevision: string | undefined;

  constructor(clock: Clock) {
    this._clock = clock;
  }

  get validation(): CatalogValidationIssue | undefined {
    return this._validation;
  }

  /** No run starts before a repair by hand or a change of the catalog. */
  get blocked(): boolean {
    return this._blocked;
  }

  /** False when only a change of the catalog can help. */
  get repairable(): boolean {
    return !this._blocked || this._validation !== undefined || this._ranOutOfRetries;
  }

  /** Milliseconds until the next try by itself; nothing when none is planned. */
  get retryAfter(): number | undefined {
    return this._blocked ? undefined : this._until(this._retryAt);
  }

  /** Milliseconds until the shopper may try; nothing when she may not, or at once. */
  get manualRetryAfter(): number | undefined {
    if (!this.repairable) return undefined;
    const wait = this._blocked ? this._until(this._manualRetryAt) : undefined;
    return wait ?? this.retryAfter;
  }

  fail(outcome: CatalogReplicaOutcome, validation?: CatalogValidationIssue): void {
    this._validation = validation;
    this._lastFailure = outcome;
    this.outcome = outcome;
    const passing = outcome === 'transientFailure' || outcome === 'storageFailure';
    const delay = passing ? delaysMs[this._retries] : undefined;
    if (delay === undefined) {
      if (passing) this.outcome = 'retryExhausted';
      this._retryAt = undefined;
      this._blocked = true;
    } else {
      this._retryAt = this._clock.now() + delay;
      this._retries++;
    }
    const cooldown = delaysMs[this._manualRepairs - 1];
    if (this._blocked && cooldown !== undefined && this.repairable) {
      this._manualRetryAt = this._clock.now() + cooldown;
    }
  }

  /** The shopper's own try: lifts a block that she may lift, and counts it. */
  begin(): boolean {
    if (!this.repairable || (this.manualRetryAfter ?? 0) > 0) return false;
    if (!this._blocked) return true;
    this._manualRepairs = Math.min(delaysMs.length, this._manualRepairs + 1);
    this._blocked = false;
    this._validation = undefined;
    this.outcome = 'idle';
    return true;
  }

  /** The shop was seen at this revision: what stopped the last run is over. False when there was nothing to forgive. */
  forgive(revision: string): boolean {
    const failed = this._lastFailure === 'transientFailure' && this._retries > 0;
    if (!failed || this._forgivenRevision === revision) return false;
    this._forgivenRevision = revision;
    this._retries = 0;
    this._blocked = false;
    this._retryAt = undefined;
    this._lastFailure = undefined;
    this.outcome = 'idle';
    return true;
  }

  /** Everything starts again, as after a success; the outcome stays. */
  reset(): void {
    this._validation = undefined;
    this._manualRetryAt = undefined;
    this._manualRepairs = 0;
    this._retries = 0;
    this._blocked = false;
    this._retryAt = undefined;
    this._lastFailure = undefined;
    this._forgivenRevision = undefined;
  }

  private get _ranOutOfRetries(): boolean {
    return this.outcome === 'retryExhausted' && this._lastFailure === 'transientFailure';
  }

  /** A wait longer than any that is given means that the phone's clock was set back: it is over. */
  private _until(time: number | undefined): number | undefined {
    if (time === undefined) return undefined;
    const left = time - this._clock.now();
    return left > longestMs ? 0 : Math.max(0, left);
  }
}
