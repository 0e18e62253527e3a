/*
 * Follows or leaves the push topic for new versions and turns the progress into a phase that
 * listeners can show. Each `sync` starts a run and queues its work, so two never talk to the
 * transport at once, and a run that has gone stale stops at its next check. A failure shows as a
 * phase and may set a timer that calls `sync` again. Incoming notices take a separate path: they
 * wait for the queue, read the status and only raise the last version.
 */
import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { FormatError, StateError } from '../../base/errors.ts';
import { Generation, type Run } from '../../base/generation.ts';
import { isInteger, type JsonValue } from '../../base/json.ts';
import { SerialChain } from '../../base/serial-chain.ts';
import { within } from '../../base/time-limit.ts';
import type { FirebasePushTransport } from './firebase-push-transport.ts';

export type ReleasePushPhase = 'off' | 'connecting' | 'permission' | 'ready' | 'unavailable';

const topic = 'zelvora_direct_releases';
/**
 * Counts the timed attempts after a failure, not the first attempt itself.
 */
const mostRetries = 4;
const firstRetryMs = 15_000;
const highestVersion = 2_100_000_000;

interface SyncOptions {
  /** The shopper's new choice. */
  readonly enable?: boolean | undefined;
  /** Connects anew, even when all seems well. */
  readonly retry?: boolean;
}

/** Notices of new versions, for installations that update themselves. */
export class DirectReleasePush extends ChangeNotifier {
  private readonly _transport: FirebasePushTransport;
  private readonly _clock: Clock;
  private readonly _runs = new Generation();
  private readonly _queue = new SerialChain();
  private _phase: ReleasePushPhase = 'off';
  private _available = false;
  private _requested = false;
  private _lastVersion = 0;
  private _retryCount = 0;
  private _retryTimer: Timer | undefined;

  constructor(transport: FirebasePushTransport, clock = systemClock) {
    super();
    this._transport = transport;
    this._clock = clock;
    // The signal carries no version that is used here; the notice is read back from the phone's
    // status.
    transport.releaseChanges.listen(() => void this._readReceipt());
  }

  get phase(): ReleasePushPhase {
    return this._phase;
  }

  get available(): boolean {
    return this._available;
  }

  get requested(): boolean {
    return this._requested;
  }

  /** The newest version that a notice has told of, or 0. */
  get lastVersion(): number {
    return this._lastVersion;
  }

  get description(): string {
    switch (this._phase) {
      case 'off':
        return 'با پیام گوگل، برنامه انتشار نسخهٔ تازه را زودتر بررسی می‌کند. نصب با تأیید شماست.';
      case 'connecting':
        return this._requested ? 'در حال برقراری ارتباط با سرویس اعلان گوگل…' : 'در حال لغو اشتراک…';
      case 'permission':
        return 'برای دریافت پیام انتشار، اجازهٔ اعلان زلورا را فعال کنید.';
      case 'ready':
        return this._lastVersion < 1
          ? 'فعال است. برنامه با دریافت پیام، نسخهٔ تازه را بررسی می‌کند.'
          : `فعال است. آخرین پیام انتشار برای نسخهٔ ${this._lastVersion} دریافت شد.`;
      default:
        return this._requested
          ? 'اتصال به سرویس اعلان برقرار نشد. بررسی دوره‌ای نسخه ادامه دارد.'
          : 'اعلان روی این دستگاه خاموش است. لغو اشتراک در انتظار اتصال است.';
    }
  }

  /** Brings the subscription in line with the shopper's choice. Never fails. */
  async sync(options: SyncOptions = {}): Promise<void> {
    const { enable } = options;
    // A plain check joins the work under way instead of replacing it. A new choice goes on,
    // because it has to overrule that work.
    if (this._phase === 'connecting' && enable === undefined) {
      await this._queue.idle();
      return;
    }
    const run = this._runs.next();
    // The new run takes the place of a waiting retry, which would otherwise start the same work
    // once more.
    this._retryTimer?.cancel();
    // A choice by the shopper grants the full number of retries again.
    if (enable !== undefined) this._retryCount = 0;
    await this._queue.run(async () => {
      try {
        // The run may have been replaced while it waited in the queue, and then it does nothing.
        if (!run.stale) await this._bringInLine(run, options);
      } catch {
        if (!run.stale) this._fail(run);
      }
    });
  }

  private async _bringInLine(run: Run, { enable, retry = false }: SyncOptions): Promise<void> {
    const transport = this._transport;
    const status = await transport.releaseStatus();
    if (run.stale) return;
    this._available = status.available === true && status.topic === topic;
    if (!this._available) {
      this._requested = false;
      this._show('off');
      return;
    }
    // What the phone has stored is taken first; a new choice overrides it only after
    // `releaseConsent` has succeeded.
    this._requested = status.requested === true;
    this._lastVersion = wholeNumber(status.last_version);
    wholeNumber(status.received_at); // nobody needs it, but a status with a broken one is none
    if (enable !== undefined) {
      await transport.releaseConsent(enable);
      if (run.stale) return;
      this._requested = enable;
      if (!enable) this._lastVersion = 0;
    } else if (!this._requested && status.retiring !== true) {
      // Nothing is wanted and nothing is left to undo, so the push service is not even started.
      // With `retiring` true the work goes on, to finish leaving the topic.
      this._show('off');
      return;
    }
    // A routine check of a working subscription keeps showing `ready` and does not follow the
    // topic again, but it still checks the service and the permission.
    const isQuiet = this._phase === 'ready' && enable === undefined && !retry;
    if (!isQuiet) this._show('connecting');
    if (!(await this._within(15_000, transport.initialize())))
      throw new StateError('Google services unavailable');
    if (run.stale) return;
    if (this._requested) await this._follow(run, enable === true, isQuiet);
    else await this._leave(run);
  }

  private async _leave(run: Run): Promise<void> {
    // The topic is left before the phone is told that this is done. If leaving fails or takes over
    // 30 seconds, `releaseRetired` is not reached and `_fail` may try again.
    await this._within(30_000, this._transport.leaveReleases(topic));
    if (run.stale) return;
    await this._transport.releaseRetired();
    if (!run.stale) this._show('off');
  }

  private async _follow(run: Run, mayAsk: boolean, isQuiet: boolean): Promise<void> {
    // Only a fresh choice to turn on may ask the shopper; checks and retries pass false. The limit
    // of 90 seconds is the longest here.
    const isAllowed = await this._within(90_000, this._transport.permission(mayAsk));
    if (run.stale) return;
    if (!isAllowed) {
      // A missing permission is not a failure, so no retry is set.
      this._show('permission');
      return;
    }
    if (!isQuiet) await this._within(45_000, this._transport.followReleases(topic));
    if (run.stale) return;
    // Success clears the count, so a later failure starts again from the shortest wait.
    this._retryCount = 0;
    this._show('ready');
  }

  private _fail(run: Run): void {
    this._show('unavailable');
    if (!this._available || this._retryCount >= mostRetries) return;
    // The wait doubles each time: 15, 30, 60 and 120 seconds for counts 0 to 3. At count 4 no
    // further timer is set.
    this._retryTimer = this._clock.after(firstRetryMs * 2 ** this._retryCount, () => {
      if (!run.stale) void this.sync({ retry: true });
    });
    this._retryCount++;
  }

  private _show(phase: ReleasePushPhase): void {
    this._phase = phase;
    this.notifyListeners();
  }

  /** A notice has come: takes note of the version that it tells of. */
  private async _readReceipt(): Promise<void> {
    // Uses `join`, not `next`, because a notice must not replace a sync under way. It then waits
    // for the queue, so that the fields it compares with are settled.
    const run = this._runs.join();
    await this._queue.idle();
    const isFollowing = () => !run.stale && this._available && this._requested;
    if (!isFollowing()) return;
    try {
      const status = await this._transport.releaseStatus();
      const { available, requested, last_version: version, received_at: receivedAt } = status;
      if (!isFollowing() || available !== true || requested !== true || status.topic !== topic) return;
      // The version may only grow here, which ignores repeated and older notices. With 120 noted,
      // 120 and 119 are dropped and 121 is taken, up to `highestVersion`.
      const isNewer = isInteger(version) && version > this._lastVersion && version <= highestVersion;
      if (!isNewer || !isInteger(receivedAt) || receivedAt <= 0) return;
      this._lastVersion = version;
      this.notifyListeners();
    } catch {
      // The version itself is looked for elsewhere.
    }
  }

  /**
   * Work that outlasts its limit ends in an error, which `sync` turns into the `unavailable`
   * phase.
   */
  private _within<T>(limitMs: number, work: Promise<T>): Promise<T> {
    return within(this._clock, limitMs, work, 'The notices of new versions did not answer in time');
  }
}

/** 0 for what is absent. */
function wholeNumber(value: JsonValue | undefined): number {
  // Absent values are normal, but one of the wrong kind makes the whole status invalid and the
  // sync fail.
  if (value === undefined || value === null) return 0;
  if (!isInteger(value)) throw new FormatError('Invalid release status');
  return value;
}
