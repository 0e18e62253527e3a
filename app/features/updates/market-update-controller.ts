/*
 * Runs one market request at a time and publishes its progress and outcome to listeners. Checking
 * and installing share `_run`, which races the gateway's answer against a cancellation and a time
 * limit, then stores either a result or a failure. Each run has its own generation, so one that
 * was ended can't overwrite the state of a later one. Losing the foreground, the route or the
 * enabled state cancels the request, and installing needs an earlier answer that says
 * "downloaded".
 */
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { FormatError, TimeoutError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import { within } from '../../base/time-limit.ts';
import type { Channels } from '../../platform/platform.ts';
import type { InstallerMarket } from './distribution-policy.ts';
import { MethodChannelMarketUpdateGateway } from './market-update-gateway.ts';
import { MarketUpdateResult } from './market-update-result.ts';

export type MarketUpdateFailure = 'invalidResponse' | 'timedOut' | 'unavailable';

const patience = 15_000;
/**
 * A value of its own, so that the end of the wait can't be taken for an answer of the market, not
 * even for null.
 */
const cancelled = Symbol('cancelled');

export interface MarketUpdateOptions {
  readonly channels: Channels;
  readonly market: InstallerMarket;
  /** Whether whoever owns the controller wants it to act now. */
  readonly isActive: () => boolean;
  readonly enabled?: boolean;
  readonly clock?: Clock;
}

/** Asks a market for a newer version, and has it installed. An answer that nobody waits for any more is dropped. */
export class MarketUpdateController extends ChangeNotifier {
  readonly market: InstallerMarket;
  busy = false;
  /** The running request is one to install. */
  installing = false;
  result: MarketUpdateResult | undefined;
  failure: MarketUpdateFailure | undefined;
  private readonly _isActive: () => boolean;
  private readonly _gateway: MethodChannelMarketUpdateGateway;
  private readonly _clock: Clock;
  private _enabled: boolean;
  private _routeCurrent = true;
  private _foreground = true;
  private readonly _runs = new Generation();
  /**
   * Settles the wait of the running request.
   */
  private _endWait: (() => void) | undefined;

  constructor({ channels, market, isActive, enabled = true, clock = systemClock }: MarketUpdateOptions) {
    super();
    this.market = market;
    this._isActive = isActive;
    this._enabled = enabled;
    this._clock = clock;
    this._gateway = new MethodChannelMarketUpdateGateway(channels);
  }

  get canCheck(): boolean {
    return this._active && !this.busy;
  }

  get canInstall(): boolean {
    // Starting a run clears `result`, so an installation that fails has to be preceded by a new
    // check before it can be tried again.
    return this.canCheck && this.market === 'bazaar' && this.result?.state === 'downloaded';
  }

  async check(): Promise<void> {
    if (this.canCheck) await this._run(false);
  }

  async install(): Promise<void> {
    if (this.canInstall) await this._run(true);
  }

  /** Ends a running request at once, and forgets what the last one brought. */
  cancel(): void {
    if (this.disposed) return;
    // The run is ended before its wait is released, so `_run` finds itself stale and leaves the
    // fields to this method.
    this._runs.end();
    this._endWait?.();
    this._endWait = undefined;
    this.busy = false;
    this.installing = false;
    this.result = undefined;
    this.failure = undefined;
    // Sends nothing when the gateway has no request open.
    this._sendCancellation();
    this.notifyListeners();
  }

  setEnabled(value: boolean): void {
    if (this.disposed || value === this._enabled) return;
    this._enabled = value;
    this._changed(value);
  }

  setForeground(value: boolean): void {
    if (this.disposed || value === this._foreground) return;
    this._foreground = value;
    this._changed(value);
  }

  setRouteCurrent(value: boolean): void {
    if (this.disposed || value === this._routeCurrent) return;
    this._routeCurrent = value;
    this._changed(value);
  }

  override dispose(): void {
    if (this.disposed) return;
    // Must come before the base class is disposed, because `cancel` does nothing once `disposed`
    // is set.
    this.cancel();
    super.dispose();
  }

  private get _active(): boolean {
    if (this.disposed || !this._enabled || !this._routeCurrent || !this._foreground) return false;
    try {
      return this._isActive();
    } catch {
      return false; // who can't say is not there
    }
  }

  /**
   * Switching on only tells listeners, as `canCheck` may have changed. Switching off also drops
   * the last result, so coming back requires a new check.
   */
  private _changed(mayAct: boolean): void {
    if (mayAct) this.notifyListeners();
    else this.cancel();
  }

  private async _run(install: boolean): Promise<void> {
    const run = this._runs.next();
    const isStale = () => this.disposed || run.stale;
    // The callback runs at once, so `_endWait` is in place before listeners hear of the run.
    const cancellation = new Promise<typeof cancelled>((resolve) => {
      this._endWait = () => resolve(cancelled);
    });
    this.busy = true;
    this.installing = install;
    this.failure = undefined;
    this.result = undefined;
    this.notifyListeners();
    try {
      const request = install ? this._gateway.install(this.market) : this._gateway.check(this.market);
      const first = Promise.race([request, cancellation]);
      const answer = await within(this._clock, patience, first, 'The market is silent');
      if (answer === cancelled || isStale()) return;
      // The owner can become inactive without calling a setter, so this is asked again once the
      // answer is there.
      if (this._active) this.result = MarketUpdateResult.fromNative(answer, this.market);
      else this.cancel();
    } catch (error) {
      // An inactive owner gets no failure, but the cleanup below still ends the busy state.
      if (isStale() || !this._active) return;
      const isLate = error instanceof TimeoutError;
      this.failure = isLate ? 'timedOut' : error instanceof FormatError ? 'invalidResponse' : 'unavailable';
      // The limit ends only the waiting here. The gateway still holds the request, and would
      // refuse the next one until it is cancelled.
      if (isLate) this._sendCancellation();
    } finally {
      // After a cancellation these fields are already reset and may belong to a newer run.
      if (!isStale()) {
        this._endWait = undefined;
        this.busy = false;
        this.installing = false;
        this.notifyListeners();
      }
    }
  }

  private _sendCancellation(): void {
    // Nobody waits for this call, so a rejection must be caught here.
    this._gateway.cancel(this.market).catch(() => undefined); // the phone ends it by itself in time
  }
}
