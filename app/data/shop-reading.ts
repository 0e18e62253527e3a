import { ChangeNotifier } from '../base/change-notifier.ts';
import { type Deferred, deferred } from '../base/deferred.ts';
import { isPassing } from './shop-failures.ts';

/**
 * Base class of what a page reads of the shop, stale while revalidate: the last answer stays until there is a newer one.
 * `usePageData` has it revalidated.
 */
export abstract class ShopReading<Answer> extends ChangeNotifier {
  private _isCutOff = false;
  private _error: string | undefined;
  /** Questions are numbered, and this is the newest. Only its failure counts. */
  private _asked = 0;
  /** The question whose answer is shown. Any newer answer counts, so that a slow line shows something, too. */
  private _answered = 0;
  private _isAwaited = true;
  /** Ends with the newest question. */
  private _reading: Deferred<void> | undefined;
  /** Ends with the one question that leaves after it. */
  private _renewal: Promise<void> | undefined;

  /** Whoever reads this is still there: otherwise the shop is not asked, and what it has answered is not shown. */
  protected abstract get isWanted(): boolean;

  /** Asks the shop. */
  protected abstract ask(): Promise<Answer>;

  /** Shows what the shop has answered. What can't be read fails here. */
  protected abstract take(answer: Answer): void;

  /** Why nothing came, in the shopper's words. */
  protected abstract explain(error: unknown): string;

  /** Nothing came: for what that changes besides the words. */
  protected miss(_error: unknown): void {}

  /** Something is missing or old because the shop was out of reach or busy. What it has refused is neither. */
  get isCutOff(): boolean {
    return this._isCutOff;
  }

  get error(): string | undefined {
    return this._error;
  }

  /** The shopper waits for it, as she does for the first answer of all. */
  get loading(): boolean {
    return this._isAwaited && this._mayRead;
  }

  /** Reads it for the shopper, who waits. A new question leaves at once, also when an older one still hangs. */
  load(): Promise<void> {
    if (!this._mayRead) return Promise.resolve();
    this._isAwaited = true;
    this._error = undefined;
    const reading = this._read();
    this.notifyListeners();
    return reading;
  }

  /** Revalidates unnoticed: one more question leaves after the one under way, however often it is asked for. */
  renew(): Promise<void> {
    this._renewal ??= Promise.resolve(this.reading).then(() => {
      this._renewal = undefined;
      return this._mayRead ? this._read() : undefined;
    });
    return this._renewal;
  }

  /** Recovers from an outage. */
  heal(): Promise<void> {
    return this.renew();
  }

  /** Ends with the question that is under way; nothing when there is none. */
  protected get reading(): Promise<void> | undefined {
    return this._reading?.promise;
  }

  /** What was asked until now no longer counts. */
  protected startOver(): void {
    this._answered = this._asked;
  }

  /** Tells the shopper of what has failed besides reading. */
  protected fail(message: string | undefined): void {
    this._error = message;
    this.notifyListeners();
  }

  private get _mayRead(): boolean {
    return !this.disposed && this.isWanted;
  }

  private _read(): Promise<void> {
    this._reading ??= deferred();
    const { promise } = this._reading;
    void this._answer(++this._asked);
    return promise;
  }

  private async _answer(question: number): Promise<void> {
    const { _error: told } = this;
    const counts = () => question > this._answered && this._mayRead;
    try {
      const answer = await this.ask();
      if (counts()) {
        this.take(answer);
        this._answered = question;
        this._isAwaited = false;
        if (question === this._asked) this._isCutOff = false;
        if (this._error === told) this._error = undefined; // what went wrong meanwhile is news
      }
    } catch (error) {
      if (question === this._asked && counts()) this._fail(error);
    }
    if (question === this._asked) {
      this._isAwaited = false;
      this._reading?.resolve();
      this._reading = undefined;
    }
    this.notifyListeners();
  }

  private _fail(error: unknown): void {
    // What nobody has asked for is retried first, so that a moment's trouble moves nothing on the page.
    const isTold = this._isAwaited || this._isCutOff || !isPassing(error);
    this._isCutOff = isPassing(error);
    this.miss(error);
    if (isTold) this._error = this.explain(error);
  }
}
