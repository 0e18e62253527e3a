import { ChangeNotifier } from '../base/change-notifier.ts';
import { type Clock, systemClock } from '../base/clock.ts';
import { type Deferred, deferred } from '../base/deferred.ts';
import { Generation, type Run } from '../base/generation.ts';
import { isPassing } from './passing-failure.ts';
import { ReadingPace } from './reading-pace.ts';

/** An answer that takes so long may never come, as when the line went silent: who asks again has a new question sent. */
const patienceMs = 5000;

interface Question {
  readonly askedAt: number;
  readonly reading: Deferred<void>;
}

/**
 * What is shown of the shop. One reading runs at a time and its answer is shown; however much happens meanwhile asks
 * for exactly one more after it. `usePageData` tells a page's reading of the news that concern it.
 */
export abstract class ShopReading<Answer> extends ChangeNotifier {
  /** Something is missing or old because the shop was out of reach or busy. What it has refused is neither. */
  isCutOff = false;
  /** That is true of what `ask` should have brought, whatever else has been read since. */
  protected isOld = false;
  protected readonly clock: Clock;
  private readonly _pace: ReadingPace;
  private readonly _runs = new Generation();
  private _error: string | undefined;
  /** Ends with the reading that has yet to begin. None when none is wanted. */
  private _next: Deferred<void> | undefined;
  /** What the shop has yet to answer. */
  private _question: Question | undefined;
  private _isReading = false;
  private _isAwaited = false;
  private _isNextAwaited = false;
  private _hasAnswer = false;

  constructor(clock: Clock = systemClock) {
    super();
    this.clock = clock;
    this._pace = new ReadingPace(clock);
  }

  /** Whoever reads this is still there: otherwise the shop is not asked, and what it has answered is not shown. */
  protected abstract get isWanted(): boolean;

  /** Asks the shop. */
  protected abstract ask(): Promise<Answer>;

  /** Shows what the shop has answered. What can't be read fails here; what is only remembered may say `isCutOff`. */
  protected abstract take(answer: Answer): void;

  /** Why nothing came, in the shopper's words. */
  protected abstract explain(error: unknown): string;

  get error(): string | undefined {
    return this._error;
  }

  /** The shopper waits for it, as she does for the first answer of all. */
  get loading(): boolean {
    return (!this._hasAnswer && this._mayRead) || this._isAwaited || this._isNextAwaited;
  }

  /** Reads it because the shopper has asked for it. Ends with the answer to that. */
  load(): Promise<void> {
    if (!this._mayRead) return Promise.resolve();
    this._isNextAwaited = true;
    this._error = undefined;
    this._pace.hurry();
    const hanging = this._dropHanging();
    this.notifyListeners();
    const reading = this._read();
    hanging?.resolve(reading);
    return reading;
  }

  /** Something has happened in the shop that may concern it: reads it again, and shows nothing of that until it is there. */
  renew(): Promise<void> {
    return this._mayRead ? this._read() : Promise.resolve();
  }

  /** Reads again what could not be read, and shows nothing of that until it is there. */
  heal(): Promise<void> {
    return this.renew();
  }

  override dispose(): void {
    this._runs.end();
    this._pace.hurry();
    this._next?.resolve();
    super.dispose();
  }

  /**
   * Something else is asked for from now on: what is under way no longer counts, and nobody waits for it. Whoever waits
   * for a reading that has yet to begin does so until the next `load` or `renew`.
   */
  protected startOver(): void {
    this._dropReading();
  }

  /** Tells the shopper of what has failed besides reading. */
  protected fail(message: string | undefined): void {
    this._error = message;
    this.notifyListeners();
  }

  /** The shop is being asked. */
  protected get isReading(): boolean {
    return this._isReading;
  }

  /** The answer that comes is the one for which the shopper waits. */
  protected get isAwaited(): boolean {
    return this._isAwaited;
  }

  private get _mayRead(): boolean {
    return !this.disposed && this.isWanted;
  }

  /** Gives the reading that hangs, if one does: its answer no longer counts. */
  private _dropHanging(): Deferred<void> | undefined {
    const { _question: question } = this;
    if (!question || this.clock.monotonic() - question.askedAt < patienceMs) return undefined;
    this._dropReading();
    return question.reading;
  }

  private _dropReading(): void {
    this._runs.end();
    this._question = undefined;
    this._isReading = false;
    this._isAwaited = false;
  }

  private _read(): Promise<void> {
    this._pace.note();
    this._next ??= deferred();
    const { promise } = this._next;
    if (!this._isReading) void this._work(this._runs.next());
    return promise;
  }

  /** Reads until no further reading is wanted. */
  private async _work(run: Run): Promise<void> {
    this._isReading = true;
    if (!this._isNextAwaited) await Promise.resolve(); // all news of one moment are one
    while (this._next && !run.stale) {
      const breath = this._isNextAwaited ? undefined : this._pace.breathe();
      if (breath) await breath;
      if (run.stale) return; // who began anew has taken over the next reading
      const reading = this._next;
      this._next = undefined;
      this._isAwaited = this._isNextAwaited;
      this._isNextAwaited = false;
      this._question = { askedAt: this.clock.monotonic(), reading };
      await this._readOnce(run);
      reading.resolve();
    }
    if (!run.stale) this._isReading = false;
  }

  private async _readOnce(run: Run): Promise<void> {
    const { _error: shown } = this;
    try {
      const answer = await this.ask();
      if (run.stale) return;
      this.isCutOff = false;
      this.isOld = false;
      if (this._mayRead) this.take(answer);
      if (this._error === shown) this._error = undefined; // what went wrong meanwhile is news
    } catch (error) {
      if (run.stale) return;
      // What nobody has asked for is tried again first, so that a moment's trouble moves nothing on the page.
      const isTold = this._isAwaited || this.isCutOff || !isPassing(error);
      this.isCutOff = isPassing(error);
      this.isOld = this.isCutOff;
      if (isTold && this._mayRead) this._error = this.explain(error);
    }
    this._question = undefined;
    this._isAwaited = false;
    this._hasAnswer = true;
    this._pace.rest();
    this.notifyListeners();
  }
}
