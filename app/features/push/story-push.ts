import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock } from '../../base/clock.ts';
import { isDigest } from '../../base/digest.ts';
import { StateError } from '../../base/errors.ts';
import { Generation } from '../../base/generation.ts';
import type { JsonObject } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import type { FirebasePushTransport } from './firebase-push-transport.ts';

/** Notices of new stories. The phone keeps the shopper's choice; this connects and disconnects by it. */
export class StoryPush extends ChangeNotifier {
  private readonly _transport: FirebasePushTransport;
  private readonly _clock: Clock;
  private readonly _runs = new Generation();
  private readonly _taps = new Generation();
  /** The shop offers the notices; nothing when that is not known. */
  private _discovery: boolean | undefined;
  private _available = false;
  private _requested = false;
  private _subscribed = false;
  private _busy = false;
  private _failed = false;
  private _permissionBlocked = false;
  private _openedStory: string | undefined;

  constructor(transport: FirebasePushTransport, clock = systemClock) {
    super();
    this._transport = transport;
    this._clock = clock;
    transport.storyChanges.listen(() => void this._readTap());
  }

  get available(): boolean {
    return this._available;
  }

  get requested(): boolean {
    return this._requested;
  }

  get busy(): boolean {
    return this._busy;
  }

  get failed(): boolean {
    return this._failed;
  }

  /** The phone does not let these notices through. */
  get permissionBlocked(): boolean {
    return this._permissionBlocked;
  }

  /** The shop offers the notices, and the shopper wants them. */
  get active(): boolean {
    return this._isOffered && this._requested;
  }

  get enabled(): boolean {
    return this.active && this._subscribed && !this._permissionBlocked && !this._failed;
  }

  /** The settings offer it. */
  get visible(): boolean {
    return this._available && (this._discovery === true || this._requested || this._failed);
  }

  /** The shopper can switch them on now; off is always possible. */
  get canEnable(): boolean {
    return this._isOffered && !this._busy;
  }

  get message(): string {
    if (this._busy) return 'در حال ذخیرهٔ تنظیمات…';
    if (this._failed) {
      return this._requested
        ? 'ارتباط با سرویس اعلان برقرار نشد. دوباره تلاش کنید.'
        : 'اعلان خاموش است. لغو اشتراک با اتصال مجدد تکمیل می‌شود.';
    }
    if (!this._isOffered && this._requested) return 'اعلان نگاه فعلاً در دسترس نیست.';
    if (this._permissionBlocked) return 'در تنظیمات اندروید، اعلان‌های برنامه و «نگاه‌های تازه» را فعال کنید.';
    return this.enabled
      ? 'با انتشار هر نگاه، روی این دستگاه باخبر می‌شوید.'
      : 'هنگام انتشار نگاه‌های تازه به من خبر بده.';
  }

  /** The story whose notice the shopper tapped, until it has been shown. */
  get openedStoryId(): string | undefined {
    return this.active ? this._openedStory : undefined;
  }

  consumeOpened(): void {
    this._openedStory = undefined;
  }

  /** Hears whether the shop offers the notices; nothing when that is not known. */
  sync(discovery: boolean | undefined): void {
    if (this._busy && (discovery === undefined || discovery === this._discovery)) {
      void this._readTap();
      return;
    }
    this._discovery = discovery;
    void this._configure();
  }

  async setEnabled(value: boolean): Promise<void> {
    if (!value || this.canEnable) await this._configure(value);
  }

  retry(): void {
    this.sync(this._discovery);
  }

  /** Opens the phone's settings when they keep the notices away; whether they have opened. */
  async openSettings(): Promise<boolean> {
    if (!this._permissionBlocked || !this._requested) return false;
    return this._transport.storySettings().catch(() => false);
  }

  private get _isOffered(): boolean {
    return this._available && this._discovery === true;
  }

  /** `choice` is a new one of the shopper. The newest run has the last word. */
  private async _configure(choice?: boolean): Promise<void> {
    const run = this._runs.next();
    const isCurrent = () => !run.stale;
    if (choice === false || this._discovery === false) {
      this._taps.end();
      this._openedStory = undefined;
      this._subscribed = false;
    }
    const wasEnabled = this.enabled;
    this._busy = choice !== undefined;
    this._permissionBlocked = false;
    this._failed = false;
    if (this._busy) this.notifyListeners();
    try {
      const status = await this._store(choice, isCurrent);
      if (status && isCurrent()) await this._connect(status, choice === true, wasEnabled, isCurrent);
    } catch {
      if (isCurrent()) this._failed = true;
    }
    if (!isCurrent()) return;
    this._busy = false;
    this.notifyListeners();
  }

  /** Has the phone keep what is known; its status, unless a newer run has begun or nothing is left to do. */
  private async _store(
    choice: boolean | undefined,
    isCurrent: () => boolean,
  ): Promise<JsonObject | undefined> {
    const transport = this._transport;
    if (choice !== undefined || this._discovery !== undefined) {
      const choices = { requested: choice, discovery: this._discovery };
      if (!(await transport.storyConfigure(choices)))
        throw new StateError('Story preferences could not be saved');
      if (!isCurrent()) return undefined;
    }
    const status = await transport.storyStatus();
    if (!isCurrent()) return undefined;
    this._available = status.available === true && status.topic === 'zelvora_stories';
    this._requested = this._available && status.requested === true;
    if (!this._available) return undefined;
    return status.retiring === true || (this.active && status.active === true) ? status : undefined;
  }

  private async _connect(
    status: JsonObject,
    mayAsk: boolean,
    wasEnabled: boolean,
    isCurrent: () => boolean,
  ): Promise<void> {
    const transport = this._transport;
    const isRetiring = status.retiring === true;
    if (!wasEnabled && !this._busy) {
      this._busy = true;
      this.notifyListeners();
    }
    if (!isRetiring) await this._readTap();
    if (!isCurrent()) return;
    const hasStarted = await within(this._clock, 15_000, transport.initialize(), 'Push did not start');
    if (!hasStarted) throw new StateError('Story notification transport unavailable');
    if (!isCurrent()) return;
    if (isRetiring) {
      await transport.storyTopicEnabled(false);
      return;
    }
    const isAllowed = await within(this._clock, 90_000, transport.permission(mayAsk), 'No permission came');
    if (!isCurrent()) return;
    this._permissionBlocked = !isAllowed || status.channel_enabled !== true;
    if (this._permissionBlocked) return;
    if (!this._subscribed) {
      await transport.storyTopicEnabled(true);
      if (!isCurrent()) return;
      this._subscribed = true;
    }
    await this._readTap();
  }

  /** Asks the phone which story's notice has been tapped. */
  private async _readTap(): Promise<void> {
    if (!this.active) return;
    const tap = this._taps.join();
    try {
      const id = await this._transport.takeStoryOpened();
      if (tap.stale || !this.active || !isDigest(id)) return;
      this._openedStory = id;
      this.notifyListeners();
    } catch {
      // The notice is gone; the story itself stands in the shop.
    }
  }
}
