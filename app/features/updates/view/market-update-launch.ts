/*
 * Decides when the application's market is asked for an update and asks it through a controller
 * made on demand. Page changes, new settings and lifecycle changes all lead to `sync`, which
 * either ends the present run or schedules one `_consider` after a frame. There the stored time of
 * the last attempt is tested and replaced before the market is called. `_attempted` limits the
 * tries between two returns to the front, while the stored time keeps the six hours.
 */
import type { Clock } from '../../../base/clock.ts';
import { Generation } from '../../../base/generation.ts';
import type { Channels, Preferences } from '../../../platform/platform.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { PageStackController } from '../../../toolkit/pages/page-stack.ts';
import type { Place } from '../../../toolkit/pages/view-place.ts';
import type { DistributionPolicy, InstallerMarket } from '../distribution-policy.ts';
import { MarketUpdateController } from '../market-update-controller.ts';

const shortestPause = 6 * 3_600_000;

export interface MarketUpdateLaunchSettings {
  readonly policy: DistributionPolicy;
  readonly preferences: Preferences;
  /** The store is shown as usual. */
  readonly enabled: boolean;
}

/** Asks the application's market once whenever the store comes to the front, but not again within six hours. */
export class MarketUpdateLaunch {
  private _settings: MarketUpdateLaunchSettings;
  private readonly _navigator: PageStackController;
  private readonly _channels: Channels;
  private readonly _place: Pick<Place, 'applicationState'>;
  private readonly _clock: Clock;
  /**
   * Bound to one market, so `_forget` drops it and the next due check makes another.
   */
  private _controller: MarketUpdateController | undefined;
  private _attached = false;
  /**
   * A frame callback is outstanding; with `_considering`, which covers the asynchronous part, it
   * keeps several calls of `sync` from starting several checks.
   */
  private _scheduled = false;
  private _considering = false;
  /**
   * Set as soon as a check begins, even if it turns out not to be due.
   */
  private _attempted = false;
  private readonly _runs = new Generation();

  constructor(
    settings: MarketUpdateLaunchSettings,
    around: {
      readonly navigator: PageStackController;
      readonly channels: Channels;
      readonly place: Pick<Place, 'applicationState'>;
      readonly clock: Clock;
    },
  ) {
    this._settings = settings;
    this._navigator = around.navigator;
    this._channels = around.channels;
    this._place = around.place;
    this._clock = around.clock;
  }

  /**
   * Each market has its own entry, so the time stored for one does not hold back another.
   */
  static preferenceKey(market: InstallerMarket): string {
    return `app.market_update.last_attempt.${market}`;
  }

  /** Begins to watch. Returns the function that ends that. */
  attach(): () => void {
    // Must be set before `sync`, which does nothing useful while `_eligible` is false.
    this._attached = true;
    this._navigator.addListener(this.sync);
    this.sync();
    return () => {
      this._attached = false;
      this._navigator.removeListener(this.sync);
      this._forget();
    };
  }

  update(settings: MarketUpdateLaunchSettings): void {
    const { policy, preferences, enabled } = this._settings;
    this._settings = settings;
    // A new policy object that names the same market is no change, and the controller is kept.
    const isOther =
      settings.policy.requestedMarket !== policy.requestedMarket || settings.preferences !== preferences;
    if (isOther) this._forget();
    // Switching from disabled to enabled allows a new try; switching off does not.
    if (isOther || (settings.enabled && !enabled)) this._attempted = false;
    this.sync();
  }

  /** The application has come to the front or left it. */
  lifecycle(): void {
    // Leaving the front keeps the flag; `sync` then finds the place ineligible and cancels.
    if (this._place.applicationState === 'resumed') this._attempted = false;
    this.sync();
  }

  /**
   * An arrow property, so that `addListener` and `removeListener` get the same function and `this`
   * stays bound.
   */
  readonly sync = (): void => {
    if (!this._eligible) {
      this._runs.end();
      this._controller?.cancel();
      return;
    }
    if (this._scheduled || this._considering || this._attempted) return;
    this._scheduled = true;
    afterFrame(() => {
      this._scheduled = false;
      // Tested again because the page, the settings or the application state may have changed
      // before the frame.
      if (this._eligible && !this._considering && !this._attempted) void this._consider();
    });
  };

  /**
   * Computed from the live navigator and place on each read, which is why it can be asked again
   * after a wait.
   */
  private get _eligible(): boolean {
    const { enabled, policy } = this._settings;
    const { top } = this._navigator;
    return (
      this._attached &&
      enabled &&
      policy.verified &&
      policy.distribution === 'store' &&
      policy.requestedMarket !== undefined &&
      this._place.applicationState === 'resumed' &&
      top.isFirst &&
      top.isCurrent
    );
  }

  private async _consider(): Promise<void> {
    const { policy, preferences } = this._settings;
    const { requestedMarket: market } = policy;
    if (!market) return;
    // Both flags are set before the first wait, so a `sync` during it starts no second check.
    this._considering = true;
    this._attempted = true;
    const run = this._runs.join();
    try {
      const now = Math.floor(this._clock.now());
      // When not due, `_attempted` stays set, so page changes do not lead here again until
      // something clears it.
      if (!isDue(preferences, market, now)) return;
      // Stored before the market is asked, so a check that fails also counts for the six hours. If
      // it cannot be stored, the market is not asked.
      const isStored = await preferences.setInt(MarketUpdateLaunch.preferenceKey(market), now);
      if (!isStored || run.stale || !this._eligible) return;
      this._controller ??= new MarketUpdateController({
        channels: this._channels,
        market,
        isActive: () => this._eligible,
        clock: this._clock,
      });
      await this._controller.check();
    } catch {
      // The next return to the front tries again.
    } finally {
      this._considering = false;
    }
  }

  private _forget(): void {
    this._runs.end();
    this._controller?.dispose();
    this._controller = undefined;
  }
}

/** Not while the clock is plainly wrong, nor when nobody can tell how long ago the last time was. */
function isDue(preferences: Preferences, market: InstallerMarket, now: number): boolean {
  const year = new Date(now).getUTCFullYear();
  // Written as a negated range so that an invalid date, whose year is NaN, is refused too.
  if (!(year >= 2020 && year <= 2100)) return false;
  const key = MarketUpdateLaunch.preferenceKey(market);
  if (!preferences.has(key)) return true;
  const last = preferences.getInt(key);
  // A stored time in the future is not due, nor is an entry that gives no number. With a last
  // attempt at 01:00, 06:59 is too soon and 07:00 is due.
  return last !== undefined && last >= 0 && last <= now && now - last >= shortestPause;
}
