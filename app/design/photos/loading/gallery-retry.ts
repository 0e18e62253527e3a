import type { Clock, Timer } from '../../../base/clock.ts';

const mostAttempts = 25;
const longWaitMs = 1_200_000;

/**
 * The back-off for a photo that failed: it is asked for again after 3 seconds, then ever later, in the end three
 * times an hour.
 */
export class GalleryRetry {
  private readonly _clock: Clock;
  private readonly _retry: (options: { freshBudget: boolean }) => void;
  private readonly _onTick: () => void;
  private _attempts = 0;
  private _seconds: number | undefined;
  private _isOverdue = false;
  private _timer: Timer | undefined;

  constructor(clock: Clock, retry: (options: { freshBudget: boolean }) => void, onTick: () => void) {
    this._clock = clock;
    this._retry = retry;
    this._onTick = onTick;
  }

  /** What is left of the countdown; nothing while none runs. */
  get seconds(): number | undefined {
    return this._seconds;
  }

  /** Nobody can be asked to wait for the next attempt any more. */
  get isExhausted(): boolean {
    return this._attempts >= mostAttempts;
  }

  /** The time for another attempt came while none could be made. */
  get isOverdue(): boolean {
    return this._isOverdue;
  }

  noteFailure(): void {
    this._attempts++;
  }

  noteOverdue(): void {
    this._isOverdue = true;
  }

  /** Begins to wait for the next attempt, unless that was done. */
  schedule(): void {
    if (this._timer) return;
    if (this.isExhausted) {
      this._timer = this._clock.after(longWaitMs, () => {
        this._timer = undefined;
        this._isOverdue = true;
        this._retry({ freshBudget: true });
      });
      return;
    }
    const doublings = Math.min(Math.max(this._attempts - 1, 0), 5);
    this._seconds = Math.min(3 * 2 ** doublings, 60);
    this._timer = this._clock.every(1000, () => {
      const left = (this._seconds ?? 1) - 1;
      if (left < 1) {
        this._retry({ freshBudget: false });
      } else {
        this._seconds = left;
        this._onTick();
      }
    });
  }

  /** Gives the countdown up, since nobody is looking; a long wait goes on. True when there was one. */
  abandonCountdown(): boolean {
    if (this._seconds === undefined) return false;
    this._stopWaiting();
    return true;
  }

  /** Another attempt begins; with `keepBudget` it counts on from the earlier ones. */
  begin({ keepBudget }: { keepBudget: boolean }): void {
    this._stopWaiting();
    this._isOverdue = false;
    if (!keepBudget) this._attempts = 0;
  }

  private _stopWaiting(): void {
    this._timer?.cancel();
    this._timer = undefined;
    this._seconds = undefined;
  }
}
