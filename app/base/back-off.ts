/** Waiting times that double from the first to the longest, counted by failures in a row. */
export class BackOff {
  private readonly _first: number;
  private readonly _longest: number;
  private _failures = 0;

  constructor(firstMs: number, longestMs: number) {
    this._first = firstMs;
    this._longest = longestMs;
  }

  get failures(): number {
    return this._failures;
  }

  /** Counts one more failure and tells how long to wait after it, in milliseconds. */
  next(): number {
    // The exponent is bounded: a phone that is offline for days must not reach Infinity.
    const wait = Math.min(this._longest, this._first * 2 ** Math.min(this._failures, 30));
    this._failures++;
    return wait;
  }

  reset(): void {
    this._failures = 0;
  }
}
