import type { Clock, Timer } from '../../base/clock.ts';
import { dropOldest } from '../../base/drop-oldest.ts';
import { demandMessages as messages } from './content-demand-messages.ts';
import type { ZvContentFeedbackStatus } from './content-demand-snapshot.ts';
import type { SettledIntent } from './content-intents.ts';
import { type ContentSignalReceipt, ContentSignalRejection } from './content-signal-answers.ts';

const mostCounts = 256;

/** What shoppers see of their requests, by product. */
export class ContentRequestBoard {
  private readonly _clock: Clock;
  private readonly _notify: () => void;
  private readonly _statuses = new Map<number, ZvContentFeedbackStatus>();
  private readonly _messages = new Map<number, string>();
  /** The shop's last word on each request, also while it can't be written down. */
  private readonly _answers = new Map<number, ContentSignalReceipt | ContentSignalRejection>();
  private readonly _requestCounts = new Map<number, number>();
  /** By both clocks: the shopper may set the one, and the other may stand still while the phone sleeps. */
  private readonly _retryAt = new Map<number, { readonly now: number; readonly monotonic: number }>();
  private readonly _retryTimers = new Map<number, Timer>();

  constructor(clock: Clock, notify: () => void) {
    this._clock = clock;
    this._notify = notify;
  }

  status(productId: number): ZvContentFeedbackStatus | undefined {
    return this._statuses.get(productId);
  }

  message(productId: number): string | undefined {
    return this._messages.get(productId);
  }

  answer(productId: number): ContentSignalReceipt | ContentSignalRejection | undefined {
    return this._answers.get(productId);
  }

  requestCount(productId: number): number | undefined {
    return this._requestCounts.get(productId);
  }

  set(productId: number, status: ZvContentFeedbackStatus, message?: string): void {
    this._statuses.set(productId, status);
    if (message === undefined) this._messages.delete(productId);
    else this._messages.set(productId, message);
    this._notify();
  }

  /** What an earlier run has left; what this one shows already stays. */
  setIfNew(productId: number, status: ZvContentFeedbackStatus, message?: string): void {
    if (!this._statuses.has(productId)) this._statuses.set(productId, status);
    if (message !== undefined && !this._messages.has(productId)) this._messages.set(productId, message);
  }

  /** The shop's last word. */
  settle({ productId, answer }: SettledIntent): void {
    const isRefused = answer instanceof ContentSignalRejection;
    this._answers.set(productId, answer);
    this._statuses.set(productId, isRefused ? 'error' : 'admitted');
    if (isRefused) this._messages.set(productId, messages.refused);
    else this._messages.delete(productId);
  }

  keepAnswer(productId: number, answer: ContentSignalReceipt | ContentSignalRejection): void {
    this._answers.set(productId, answer);
  }

  forgetAnswer(productId: number): void {
    this._answers.delete(productId);
  }

  forget(productId: number): void {
    this._statuses.delete(productId);
    this._messages.delete(productId);
    this._answers.delete(productId);
  }

  /** How long the shop still wants to be left alone, in milliseconds. */
  waitLeft(productId: number): number {
    const end = this._retryAt.get(productId);
    return end ? Math.min(end.now - this._clock.now(), end.monotonic - this._clock.monotonic()) : 0;
  }

  /** Tells the shopper to wait, and when the time is over. */
  wait(productId: number, delay: number): void {
    const { _clock: clock } = this;
    this._retryAt.set(productId, { now: clock.now() + delay, monotonic: clock.monotonic() + delay });
    this.set(productId, 'pending', messages.wait);
    this.stopWaiting(productId);
    const timer = clock.after(delay, () => {
      this._retryTimers.delete(productId);
      this.set(productId, 'uncertain', messages.waited);
    });
    this._retryTimers.set(productId, timer);
  }

  /** The shopper looks at the request again before the time is over. */
  stopWaiting(productId: number): void {
    this._retryTimers.get(productId)?.cancel();
    this._retryTimers.delete(productId);
  }

  endWait(productId: number): void {
    this._retryAt.delete(productId);
  }

  /** The count that is shown never goes down. */
  rememberRequestCount(productId: number, count: number | undefined): void {
    if (count === undefined || (this._requestCounts.get(productId) ?? -1) >= count) return;
    this._requestCounts.delete(productId);
    this._requestCounts.set(productId, count);
    dropOldest(this._requestCounts, mostCounts);
    this._notify();
  }
}
