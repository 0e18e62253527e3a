import { BackOff } from '../../base/back-off.ts';
import type { Listenable } from '../../base/change-notifier.ts';
import type { Clock, Timer } from '../../base/clock.ts';
import { reportError } from '../../base/report-error.ts';

interface Surroundings {
  readonly clock: Clock;
  readonly foreground: boolean;
}

/** A shop that has answered for so long is asked again as soon as at first. */
const longPeace = 60_000;

/**
 * Has read again what could not be read for want of the shop, so that nobody presses "again": as soon as the line is
 * back or the shopper returns, and now and then in between, since a shop that was busy tells nobody that it no longer is.
 */
export class Recovery {
  private readonly _hub: Surroundings;
  private readonly _pauses = new BackOff(3000, 30_000);
  private _waiting = new Set<() => void>();
  private _timer: Timer | undefined;
  private _lastTry = Number.NEGATIVE_INFINITY;

  /** `reconnects` tells that the live connection is there after an outage. */
  constructor(hub: Surroundings, reconnects: Listenable) {
    this._hub = hub;
    reconnects.addListener(() => this.tryNow());
  }

  /** Calls `again` once, when it is worth trying; what fails then asks anew. Gives the way to give up. */
  whenBack(again: () => void): () => void {
    const turn = () => again(); // the same reading may wait for two views
    this._waiting.add(turn);
    this._arm();
    return () => void this._waiting.delete(turn);
  }

  /** The shop can probably be reached now. */
  tryNow(): void {
    this._pauses.reset();
    this._try();
  }

  private _arm(): void {
    const { clock } = this._hub;
    if (this._timer?.active) return;
    if (clock.monotonic() - this._lastTry > longPeace) this._pauses.reset();
    this._timer = clock.after(this._pauses.next(), () => this._try());
  }

  private _try(): void {
    this._timer?.cancel();
    // Who comes back is a reason to try by itself.
    if (this._waiting.size === 0 || !this._hub.foreground) return;
    this._lastTry = this._hub.clock.monotonic();
    const waiting = this._waiting;
    this._waiting = new Set();
    for (const again of waiting) {
      try {
        again();
      } catch (error) {
        reportError(error);
      }
    }
  }
}
