import { BackOff } from '../base/back-off.ts';
import { type Clock, delay } from '../base/clock.ts';

/** So many readings follow each other at once, unless there is a storm. */
const quickOnes = 2;
/** So many news during one reading are a storm. */
const stormNews = 10;
const shortestBreathMs = 500;
const longestBreathMs = 2000;
/** After so long without a reading the next ones are quick again. */
const peaceMs = 3000;

/** Lets what has happened be read at once, and in a storm of news takes a breath before each further reading. */
export class ReadingPace {
  private readonly _clock: Clock;
  private readonly _breaths = new BackOff(shortestBreathMs, longestBreathMs);
  private _breath = new AbortController();
  private _inARow = 0;
  private _news = 0;
  private _lastEnd = Number.NEGATIVE_INFINITY;

  constructor(clock: Clock) {
    this._clock = clock;
  }

  /** Something has happened for which there will be a reading. */
  note(): void {
    this._news++;
  }

  /** Ends when the next reading may begin; nothing when that is now. */
  breathe(): Promise<void> | undefined {
    if (this._clock.monotonic() - this._lastEnd > peaceMs) {
      this._inARow = 0;
      this._breaths.reset();
    }
    const isStorm = this._inARow > 0 && this._news > stormNews;
    this._news = 0;
    if (++this._inARow <= quickOnes && !isStorm) return undefined;
    this._breath = new AbortController();
    return delay(this._clock, this._breaths.next(), this._breath.signal);
  }

  /** Somebody waits for the reading: it begins now. */
  hurry(): void {
    this._breath.abort();
  }

  /** A reading has ended. */
  rest(): void {
    this._lastEnd = this._clock.monotonic();
  }
}
