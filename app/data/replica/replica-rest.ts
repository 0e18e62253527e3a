import type { Clock } from '../../base/clock.ts';

/** A catalog that does not fit is looked at so rarely. */
const tooLargeMs = 1_800_000;
/** What each page that was read in vain adds to the wait. */
const wasteMs = 10_000;
/** No rest that is given is longer. */
const longestMs = 21_600_000;

/** Keeps the offline catalog from being read again and again by itself, however often the shop changes. */
export class ReplicaRest {
  private readonly _clock: Clock;
  /** In milliseconds since 1970. */
  private _until = 0;

  constructor(clock: Clock) {
    this._clock = clock;
  }

  /** Milliseconds until a reading for which nobody asks is worth it. */
  get left(): number {
    const left = this._until - this._clock.now();
    // A longer rest than any that is given means that the phone's clock was set back: it is over.
    return left > longestMs ? 0 : Math.max(0, left);
  }

  /** What is stored is good enough until then; 0 when it is current. */
  until(time: number): void {
    this._until = time;
  }

  wasted(pagesRead: number): void {
    this.until(this._clock.now() + pagesRead * wasteMs);
  }

  tooLarge(): void {
    this.until(this._clock.now() + tooLargeMs);
  }
}
