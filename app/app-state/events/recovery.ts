import { BackOff } from '../../base/back-off.ts';
import type { Listenable, ValueNotifier } from '../../base/change-notifier.ts';
import type { Clock, Timer } from '../../base/clock.ts';
import { reportError } from '../../base/report-error.ts';
import { isPassing } from '../../data/passing-failure.ts';

/** What reads something of the shop, and can say what became of it. */
export interface Healing extends Listenable {
  /** Something is missing or old because the shop was out of reach or busy. What it has refused is neither. */
  readonly isCutOff: boolean;
  /** Reads that again. Until it is there everything else stays as it is, also the message that it is missing. */
  heal(): Promise<unknown>;
}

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

/** A shop that has answered for so long is asked again as soon as at first. */
const longPeace = 60_000;
const firstPause = 3000;
/** Whoever looks at an empty page waits no longer than this for a shop that is back. */
const longestPause = 8000;

/** Reads something again; true when the shop had time for it. */
type Reading = () => Promise<boolean>;

/**
 * Has read again what could not be read for want of the shop, so that nobody presses "again": as soon as the line is
 * back or the shopper returns, and now and then in between, since a shop that was busy tells nobody that it no longer
 * is. Then one reading asks for all, and the others follow when it has an answer: that a busy shop can bear.
 */
export class Recovery {
  private readonly _hub: Surroundings;
  private readonly _pauses = new BackOff(firstPause, longestPause);
  private readonly _waiting = new Set<() => void>();
  /** The one that has waited longest comes first. */
  private readonly _readings = new Set<Reading>();
  private _timer: Timer | undefined;
  private _lastTry = Number.NEGATIVE_INFINITY;

  constructor(hub: Surroundings, { reconnects, reached }: Signs) {
    this._hub = hub;
    reconnects.addListener(() => this.tryNow());
    reached.addListener(() => reached.value && this._try());
  }

  /** Calls `again` once, when it is worth trying; what fails then asks anew. Gives the way to give up. */
  whenBack(again: () => void): () => void {
    const turn = () => again(); // the same reading may wait for two views
    return this._await(this._waiting, turn);
  }

  /** Has `data` heal whenever it is cut off, until that succeeds. Gives the way to end that. */
  keep(data: Healing): () => void {
    let giveUp: (() => void) | undefined;
    let isTrying = false;
    const look = () => {
      if (isTrying || data.isCutOff === (giveUp !== undefined)) return;
      giveUp?.();
      giveUp = data.isCutOff ? this._await(this._readings, heal) : undefined;
    };
    const heal = async () => {
      giveUp = undefined;
      isTrying = true;
      await data.heal().catch(reportError);
      isTrying = false;
      if (!isOver) look();
      return !data.isCutOff;
    };
    let isOver = false;
    data.addListener(look);
    look();
    return () => {
      isOver = true;
      data.removeListener(look);
      giveUp?.();
    };
  }

  /** What `read` gives at last: it is tried again as long as it fails in passing and `isWanted`. */
  async insist<T>(read: () => Promise<T>, isWanted: () => boolean): Promise<T> {
    let tell: (isServed: boolean) => void = () => undefined;
    for (;;) {
      try {
        const answer = await read();
        tell(true);
        return answer;
      } catch (error) {
        tell(!isPassing(error));
        if (!isPassing(error) || !isWanted()) throw error;
        tell = await new Promise((begin) => {
          this._await(this._readings, () => new Promise<boolean>(begin));
        });
        if (isWanted()) continue;
        tell(true); // nobody needs it: the next one asks
        throw error;
      }
    }
  }

  /** The shop can probably be reached now. */
  tryNow(): void {
    this._pauses.reset();
    this._try();
  }

  private _await<T>(waiting: Set<T>, turn: T): () => void {
    waiting.add(turn);
    this._arm();
    return () => void waiting.delete(turn);
  }

  private _arm(): void {
    const { clock } = this._hub;
    if (this._timer?.active) return;
    if (clock.monotonic() - this._lastTry > longPeace) this._pauses.reset();
    // Phones that lost the shop at the same moment do not come back at the same moment.
    const pause = this._pauses.next() * (1 - Math.random() / 3);
    this._timer = clock.after(pause, () => this._try({ readings: 1 }));
  }

  private _try({ readings = this._readings.size } = {}): void {
    this._timer?.cancel();
    // Who comes back is a reason to try by itself.
    if (this._waiting.size + this._readings.size === 0 || !this._hub.foreground) return;
    this._lastTry = this._hub.clock.monotonic();
    for (const again of [...this._waiting]) {
      if (!this._waiting.delete(again)) continue; // one before it had it give up
      try {
        again();
      } catch (error) {
        reportError(error);
      }
    }
    for (const read of [...this._readings].slice(0, readings))
      if (this._readings.delete(read)) void this._read(read);
    if (this._readings.size > 0) this._arm();
  }

  private async _read(read: Reading): Promise<void> {
    if ((await read()) && this._readings.size > 0) this._try();
  }
}
