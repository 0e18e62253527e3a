import type { Clock, Timer } from '../base/clock.ts';
import { parseHttpDate } from '../base/http-date.ts';
import type { Preferences } from '../platform/platform.ts';

/** Keeps over a restart what the phone is ahead. */
export type ShopClockMemory = Pick<Preferences, 'getInt' | 'setInt'>;

/** Headers know whole seconds and were on their way: what fits them goes on, so that no answer sets the time back. */
const vagueMs = 30_000;
/** Where one answer is so much later than all the others, it is wrong. */
const longestLeap = 86_400_000;
const aheadKey = 'clock_ahead';

/**
 * Server time, from the headers of the last answer: what ends at a time that the shop names ends then, also on a phone
 * whose clock is wrong or is set meanwhile. Until there is an answer the phone's own clock has to do, less what it was
 * ahead in the last run: what that run has kept must not end before its time.
 */
export class ShopClock implements Clock {
  /** For times that are the phone's own. */
  readonly phone: Clock;
  private readonly _memory: ShopClockMemory | undefined;
  /** When the last answer was written, seen from where `monotonic` began. */
  private _heard = Number.NaN;
  private _told: { readonly time: number; readonly at: number; readonly phoneTime: number } | undefined;

  constructor(phone: Clock, memory?: ShopClockMemory) {
    this.phone = phone;
    this._memory = memory;
    const { _ahead: ahead } = this;
    if (ahead > 0) this._take(phone.now() - ahead);
  }

  /** Takes the time from the headers of an answer that has just come. */
  hear(headers: ReadonlyMap<string, string>): void {
    const time = parseHttpDate(headers.get('date'));
    const isKept = Number(headers.get('age') ?? 0) > 0; // by a cache on the way: it tells when it was written
    if (time === undefined || isKept) return;
    const { _heard: before } = this;
    this._heard = time - this.monotonic();
    // Much would end at that time, such as the sign-in: a second answer has to say the same.
    if (time - this.latest() > longestLeap && !(Math.abs(this._heard - before) < vagueMs)) return;
    const now = this.now();
    this._take(Math.abs(time - now) < vagueMs ? now : time);
    const ahead = Math.max(0, Math.round(this.phone.now() - this.now()));
    if (Math.abs(ahead - this._ahead) >= vagueMs) void this._memory?.setInt(aheadKey, ahead);
  }

  now(): number {
    const { _told: told } = this;
    return told ? told.time + this.monotonic() - told.at : this.phone.now();
  }

  /**
   * How late it may be after a rest: `monotonic`, which the shop's time follows between two answers, stands still while
   * a phone sleeps. Its own clock goes on, but may have been set.
   */
  latest(): number {
    const { _told: told, phone } = this;
    return told ? Math.max(this.now(), told.time + phone.now() - told.phoneTime) : phone.now();
  }

  monotonic(): number {
    return this.phone.monotonic();
  }

  after(delayMs: number, action: () => void): Timer {
    return this.phone.after(delayMs, action);
  }

  every(periodMs: number, action: () => void): Timer {
    return this.phone.every(periodMs, action);
  }

  private _take(time: number): void {
    this._told = { time, at: this.monotonic(), phoneTime: this.phone.now() };
  }

  private get _ahead(): number {
    return this._memory?.getInt(aheadKey) ?? 0;
  }
}
