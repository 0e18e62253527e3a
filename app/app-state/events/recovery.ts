import { BackOff } from '../../base/back-off.ts';
import type { Listenable, ValueNotifier } from '../../base/change-notifier.ts';
import type { Clock, Timer } from '../../base/clock.ts';
import { deferred } from '../../base/deferred.ts';
import { reportError } from '../../base/report-error.ts';
import { isPassing } from '../../data/shop-failures.ts';

interface Read {
  /** Something is missing or old because the shop was out of reach or busy. What it has refused is neither. */
  readonly isCutOff: boolean;
  /** Reads that again, and writes nothing. What is shown stays as it is until the answer is there. */
  heal(): Promise<unknown>;
}

/** What reads something of the shop, and gives notice when it is cut off. */
export interface Healing extends Read, Listenable {}

interface Surroundings {
  readonly clock: Clock;
  readonly foreground: boolean;
}

interface Signs {
  /** Tells that the live connection is there after an outage. */
  readonly reconnects: Listenable;
  /** Whether the last request had an answer. */
  readonly reached: ValueNotifier<boolean>;
}

const firstPause = 3000;
/** Longest pause between two tries, and so the longest that a page stays empty once the shop is back. */
const longestPause = 8000;

/**
 * Retries reads that failed in passing, so that nobody presses "again": with back-off and jitter, and at once when the
 * line is back or the shopper returns. One read goes ahead, and the others follow when it came through: that a busy
 * shop can bear.
 */
export class Recovery {
  private readonly _hub: Surroundings;
  private readonly _pauses = new BackOff(firstPause, longestPause);
  /** A queue: what was tried goes to its end. */
  private readonly _reads = new Set<Read>();
  private readonly _underWay = new Set<Read>();
  private _timer: Timer | undefined;

  constructor(hub: Surroundings, { reconnects, reached }: Signs) {
    this._hub = hub;
    reconnects.addListener(() => this.tryNow());
    reached.addListener(() => reached.value && this.tryNow());
  }

  /** Has `data` heal whenever it is cut off; at once if it already is. Returns the function that ends that. */
  keep(data: Healing): () => void {
    const look = () => {
      if (data.isCutOff) this._arm();
    };
    data.addListener(look);
    this._reads.add(data);
    if (data.isCutOff) void this._heal(data);
    return () => {
      data.removeListener(look);
      this._reads.delete(data);
    };
  }

  /** Retries a single `read` for as long as it fails in passing and `isWanted`. */
  insist<T>(read: () => Promise<T>, isWanted: () => boolean): Promise<T> {
    const { promise, resolve, reject } = deferred<T>();
    const attempt = {
      isCutOff: false,
      heal: async () => {
        try {
          resolve(await read());
          attempt.isCutOff = false;
        } catch (error) {
          attempt.isCutOff = isPassing(error) && isWanted();
          if (!attempt.isCutOff) reject(error);
        }
        if (!attempt.isCutOff) this._reads.delete(attempt);
      },
    };
    this._reads.add(attempt);
    void this._heal(attempt);
    return promise;
  }

  /** The shop can probably be reached now. */
  tryNow(): void {
    this._pauses.reset();
    this._try();
  }

  private get _due(): readonly Read[] {
    return [...this._reads].filter((read) => read.isCutOff && !this._underWay.has(read));
  }

  private _arm(): void {
    if (this._timer?.active) return;
    // Phones that lost the shop at the same moment do not come back at the same moment.
    const pause = this._pauses.next() * (1 - Math.random() / 3);
    this._timer = this._hub.clock.after(pause, () => this._try());
  }

  private _try(): void {
    this._timer?.cancel();
    const [next] = this._due;
    // In the background nothing is tried: coming back calls `tryNow`.
    if (!next || !this._hub.foreground) return;
    void this._heal(next);
    this._arm(); // its answer may take long
  }

  private async _heal(read: Read): Promise<void> {
    if (this._underWay.has(read)) return; // who leaves a page and comes back finds it trying
    const { isCutOff: wasCutOff } = read;
    this._reads.delete(read);
    this._reads.add(read);
    this._underWay.add(read);
    await read.heal().catch(reportError);
    this._underWay.delete(read);
    if (read.isCutOff) this._arm();
    if (read.isCutOff || !wasCutOff) return;
    this._pauses.reset();
    for (const other of this._due) void this._heal(other);
  }
}
