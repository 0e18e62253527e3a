import type { Clock, Timer } from './clock.ts';

/** Throttle: acts at once, then once in each pause at most, for all that was asked meanwhile. */
export class Throttle {
  private readonly _clock: Clock;
  private readonly _pauseMs: number;
  private readonly _act: () => void;
  private _pause: Timer | undefined;
  private _isWanted = false;

  constructor(clock: Clock, pauseMs: number, act: () => void) {
    this._clock = clock;
    this._pauseMs = pauseMs;
    this._act = act;
  }

  request(): void {
    this._isWanted = true;
    if (!this._pause) this._run();
  }

  private _run(): void {
    this._pause = undefined;
    if (!this._isWanted) return;
    this._isWanted = false;
    this._pause = this._clock.after(this._pauseMs, () => this._run());
    this._act();
  }
}
