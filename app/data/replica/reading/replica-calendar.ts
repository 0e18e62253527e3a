import type { Clock } from '../../../base/clock.ts';
import { intValue, type JsonObject } from '../../../base/json.ts';
import type { CatalogReplicaOutcome, CatalogValidationIssue } from '../replica-outcome.ts';
import type { RunEnd } from '../run-end.ts';

/** A stored snapshot of this age is renewed even if nothing is known to have changed. No rest is longer. */
export const freshnessMs = 6 * 3_600_000;
/** A changed one is read again by itself when it is so old, and the later the longer it is: an hour costs the same. */
const restMs = 1_800_000;
const restPerPageMs = 20_000;
/** After the first, second and every further failure. */
const retriesMs = [60_000, 300_000, 900_000] as const;
const longestRetryMs = 900_000;

/**
 * Back-off of the replica: when the next synchronisation may begin by itself, when by the shopper's hand, and when not
 * before the catalog has changed. However often it does, it is not read again and again.
 */
export class ReplicaCalendar {
  outcome: CatalogReplicaOutcome = 'idle';
  private readonly _clock: Clock;
  /** Until then nothing is read for which nobody asks; all times are in milliseconds since 1970. */
  private _restsUntil = 0;
  /** How many readings in a row the shop has overtaken. */
  private _overtaken = 0;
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

  /** Milliseconds until the next reading by itself; nothing when none is planned. */
  get retryAfter(): number | undefined {
    const rest = this._left(this._restsUntil, freshnessMs);
    return this._blocked || rest === 0 ? this._retryAfter : Math.max(rest, this._retryAfter ?? 0);
  }

  /** Milliseconds until the shopper may try; nothing when she may not, or at once. */
  get manualRetryAfter(): number | undefined {
    if (!this.repairable) return undefined;
    const at = this._blocked ? this._manualRetryAt : undefined;
    return at === undefined ? this._retryAfter : this._left(at, longestRetryMs);
  }

  /** `sparing`: nobody asks for the reading. */
  mayRead(sparing: boolean): boolean {
    return !this._blocked && ((sparing ? this.retryAfter : this._retryAfter) ?? 0) <= 0;
  }

  /** What was read at that time is new enough as long as nothing has changed. */
  isYoung(at: number): boolean {
    const age = this._clock.now() - at;
    return age >= 0 && age < freshnessMs;
  }

  /** Until when the snapshot of this pointer is good enough although the catalog has changed; 0 when it is not. */
  staysUntil({ at, pages }: JsonObject): number {
    const count = Array.isArray(pages) ? pages.length : 0;
    const end = intValue(at) + Math.max(restMs, count * restPerPageMs);
    return end > this._clock.now() ? end : 0;
  }

  /** What is stored stays, and is good enough until then. */
  rest(until: number): void {
    this._restsUntil = until;
  }

  /** What is stored is current: it was taken for that, the shop has confirmed it, or it is new. */
  succeed(result: 'fresh' | 'confirmed' | 'committed'): void {
    if (result !== 'fresh') this.reset();
    this._restsUntil = 0;
    this._overtaken = 0;
    this.outcome = result === 'committed' ? result : 'fresh';
  }

  /**
   * `isOvertaken`: the catalog has changed while it was read. That is no failure, and waits for a quiet hour: a phone beside
   * a busy shop would read all day.
   */
  fail({ outcome, validation }: RunEnd, { isOvertaken }: { readonly isOvertaken: boolean }): void {
    const now = this._clock.now();
    this.outcome = outcome;
    if (isOvertaken) this._restsUntil = now + (retriesMs[this._overtaken++] ?? longestRetryMs);
    if (outcome === 'superseded') return;
    this._validation = validation;
    this._lastFailure = outcome;
    if (isOvertaken) {
      this._retryAt = this._restsUntil;
      return;
    }
    const passing = outcome === 'transientFailure' || outcome === 'storageFailure';
    // After the next change the shop would be asked for all of it again.
    if (!passing) this._restsUntil = now + restMs;
    const delay = passing ? retriesMs[this._retries] : undefined;
    if (delay === undefined) {
      if (passing) this.outcome = 'retryExhausted';
      this._retryAt = undefined;
      this._blocked = true;
    } else {
      this._retryAt = now + delay;
      this._retries++;
    }
    const cooldown = retriesMs[this._manualRepairs - 1];
    if (this._blocked && cooldown !== undefined && this.repairable) this._manualRetryAt = now + cooldown;
  }

  /** The shopper's own try: lifts a block that she may lift, and counts it. */
  begin(): boolean {
    if (!this.repairable || (this.manualRetryAfter ?? 0) > 0) return false;
    if (!this._blocked) return true;
    this._manualRepairs = Math.min(retriesMs.length, this._manualRepairs + 1);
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

  private get _retryAfter(): number | undefined {
    const at = this._blocked ? undefined : this._retryAt;
    return at === undefined ? undefined : this._left(at, longestRetryMs);
  }

  /** A wait longer than any that is given means that the phone's clock was set back: it is over. */
  private _left(until: number, longestMs: number): number {
    const left = until - this._clock.now();
    return left > longestMs ? 0 : Math.max(0, left);
  }
}
