import { type Clock, systemClock } from '../../base/clock.ts';
import { Generation } from '../../base/generation.ts';
import { isJsonObject, type JsonObject } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { spareMoment } from '../../toolkit/spare-moment.ts';
import { DistributionPolicy } from './distribution-policy.ts';
import { UpdateEventFailure, type UpdateEventGateway } from './update-event-api.ts';
import type { UpdateEventJournal } from './update-event-journal.ts';
import { type UpdateEventBody, UpdateEventReceipt, UpdateEventRejection } from './update-event-records.ts';

const quietPeriod = 15_000;
const longestBackOff = 300_000;
const targetWait = 300_000;
const longestRetryAfter = 86_400_000;
const mostWaiting = 128;

export interface UpdateEventSyncOptions {
  readonly journal: UpdateEventJournal;
  readonly clock?: Clock;
  /** A number from 0 to 1, so that not all phones come back at once. */
  readonly jitter?: () => number;
}

/** Telemetry of updates, if the shopper agrees: an event leaves the phone's journal only when the shop has answered. */
export class UpdateEventSync {
  private readonly _api: UpdateEventGateway;
  private readonly _journal: UpdateEventJournal;
  private readonly _eligibility: () => boolean;
  private readonly _frameEligibility: () => boolean;
  private readonly _clock: Clock;
  private readonly _jitter: () => number;
  private readonly _configurations = new SerialChain();
  private _configuring: Promise<void> = Promise.resolve();
  private _requested: boolean | undefined;
  private _enabled = false;
  private _running = false;
  private _disposed = false;
  private readonly _runs = new Generation();
  private _failures = 0;
  private _quietUntil: number | undefined;
  /** The last event that was taken in hand. */
  private _cursor: string | undefined;
  private readonly _retryAt = new Map<string, number>();

  /** `eligibility`: events may be sent now. `frameEligibility`: the application can be used now. */
  constructor(
    api: UpdateEventGateway,
    eligibility: () => boolean,
    frameEligibility: () => boolean,
    { journal, clock = systemClock, jitter = Math.random }: UpdateEventSyncOptions,
  ) {
    this._api = api;
    this._eligibility = eligibility;
    this._frameEligibility = frameEligibility;
    this._journal = journal;
    this._clock = clock;
    this._jitter = jitter;
  }

  /** Events are being recorded. */
  get enabled(): boolean {
    return this._enabled;
  }

  get disposed(): boolean {
    return this._disposed;
  }

  /** Switches the recording on or off. Off holds at once, and reaches the phone even when the application ends. */
  configure(enabled: boolean): Promise<void> {
    if (this._disposed || !DistributionPolicy.current.directUpdates) return Promise.resolve();
    if (enabled === this._requested) return this._configuring;
    this._requested = enabled;
    this._enabled = false;
    const run = this._runs.next();
    const isCurrent = () => !this._disposed && !run.stale;
    this._configuring = this._configurations.run(async () => {
      if (enabled ? !isCurrent() : this._requested !== false) return;
      try {
        await this._journal.configure(enabled);
        if (!isCurrent()) return;
        this._enabled = enabled;
        this._failures = 0;
        this._quietUntil = undefined;
      } catch {
        if (isCurrent()) this._requested = undefined; // the next request tries again
      }
    });
    return this._configuring;
  }

  /** Reports what has happened since, a few events at a time. Called often; mostly it has nothing to do. */
  async wake(): Promise<void> {
    const isQuiet = this._quietUntil !== undefined && this._clock.monotonic() < this._quietUntil;
    if (!this._eligible || this._running || isQuiet) return;
    this._running = true;
    try {
      await spareMoment();
      if (this._eligible) await this._report();
    } catch (error) {
      if (!this._disposed) this._backoff(error instanceof UpdateEventFailure ? error.retryAfter : undefined);
    } finally {
      this._running = false;
    }
  }

  /** The application could be used; true when that was recorded. */
  usableLaunch(): Promise<boolean> {
    return this._record(
      () => this._frameEligible,
      () => this._journal.recordUsableLaunch(),
    );
  }

  /** The shopper has seen the offer of a release; true when that was recorded. */
  offerDisplayed(candidateSha256: string): Promise<boolean> {
    return this._record(
      () => this._eligible,
      () => this._journal.recordOfferDisplayed(candidateSha256),
    );
  }

  dispose(): void {
    this._disposed = true;
    this._enabled = false;
    this._runs.end();
  }

  private get _mayRecord(): boolean {
    return this._enabled && !this._disposed && DistributionPolicy.current.directUpdates;
  }

  private get _eligible(): boolean {
    return this._mayRecord && this._eligibility();
  }

  private get _frameEligible(): boolean {
    return this._mayRecord && this._frameEligibility();
  }

  private async _record(isEligible: () => boolean, record: () => Promise<void>): Promise<boolean> {
    if (!isEligible()) return false;
    const run = this._runs.join();
    try {
      await record();
      return isEligible() && !run.stale;
    } catch {
      return false; // the caller may try again
    }
  }

  private async _report(): Promise<void> {
    const run = this._runs.join();
    const isCurrent = () => this._eligible && !run.stale;
    const { events, unreadable } = await this._journal.pending(this._cursor);
    if (!isCurrent()) return;
    if (unreadable) {
      this._backoff();
      return;
    }
    for (const event of events) {
      if (!isCurrent()) return;
      this._cursor = event.intentId;
      if (this._clock.monotonic() < (this._retryAt.get(event.intentId) ?? 0)) continue;
      const outcome = await this._reportOne(event, isCurrent);
      if (outcome === 'ended') return;
      if (outcome === 'done') this._retryAt.delete(event.intentId);
    }
    this._failures = 0;
    this._quietUntil = this._clock.monotonic() + quietPeriod;
  }

  private async _reportOne(
    event: UpdateEventBody,
    isCurrent: () => boolean,
  ): Promise<'done' | 'waiting' | 'ended'> {
    let receipt: UpdateEventReceipt;
    try {
      const proof = await this._api.proof(event);
      if (!isCurrent()) return 'ended';
      receipt = await this._api.send(event, proof);
    } catch (error) {
      if (!(error instanceof UpdateEventFailure) || !isCurrent()) throw error;
      return this._refused(event, error);
    }
    if (!isCurrent()) return 'ended';
    UpdateEventReceipt.fromJson(receipt.toJson(), event, receipt.disposition === 'admitted' ? 201 : 200);
    if (!(await this._journal.acknowledge(event))) {
      this._backoff();
      return 'ended';
    }
    return this._disposed ? 'ended' : 'done';
  }

  private async _refused(
    event: UpdateEventBody,
    failure: UpdateEventFailure,
  ): Promise<'done' | 'waiting' | 'ended'> {
    const { rejection, status = 0, code } = failure;
    if (rejection) {
      UpdateEventRejection.fromJson(rejection.toJson(), event, status);
      if (code !== 'update_observation_expired' || !(await this._journal.acknowledge(event)))
        throw new UpdateEventFailure('journal_acknowledgement_unavailable');
      return this._disposed ? 'ended' : 'done';
    }
    // The shop does not know this release yet; the other events need not wait for it.
    if (status !== 409 || code !== 'update_target_unavailable') throw failure;
    if (this._retryAt.size < mostWaiting || this._retryAt.has(event.intentId))
      this._retryAt.set(event.intentId, this._clock.monotonic() + targetWait);
    return 'waiting';
  }

  private _backoff(retryAfter = 0): void {
    this._failures = Math.min(this._failures + 1, 8);
    const base = Math.min(longestBackOff, quietPeriod * 2 ** (this._failures - 1));
    const delay = Math.round(base * (0.8 + 0.4 * Math.min(1, Math.max(0, this._jitter()))));
    const isLonger = retryAfter > delay && retryAfter <= longestRetryAfter;
    this._quietUntil = this._clock.monotonic() + (isLonger ? retryAfter : delay);
  }
}

/** Whether the shop takes such events from this version. */
export function updateEventsAdmitted(bootstrap: unknown): boolean {
  if (!isJsonObject(bootstrap)) return false;
  const { capabilities, update_telemetry: telemetry } = bootstrap;
  if (!isJsonObject(capabilities) || capabilities.app_update_events !== true) return false;
  if (!isJsonObject(telemetry) || telemetry.schema_version !== 1) return false;
  const { platforms } = telemetry;
  return (
    Array.isArray(platforms) &&
    platforms.length <= 2 &&
    platforms.every((platform) => platform === 'flutter_android' || platform === 'flutter_web') &&
    new Set(platforms).size === platforms.length &&
    platforms.includes('flutter_android')
  );
}

/** Whether events are to be recorded; nothing while the shop has not spoken yet. */
export function nativeUpdateEventConsent(bootstrap: JsonObject, preference: boolean): boolean | undefined {
  if (!preference) return false;
  return Object.keys(bootstrap).length === 0 ? undefined : updateEventsAdmitted(bootstrap);
}
