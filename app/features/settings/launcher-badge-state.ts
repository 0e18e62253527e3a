import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Clock, Timer } from '../../base/clock.ts';
import { onResume } from '../../platform/follow-state.ts';
import { type Device, NoHandlerError, type Platform } from '../../platform/platform.ts';

export type BadgeMethod = 'badgeDemoStart' | 'badgeDemoStatus' | 'badgeDemoStop';

/** The phone ends the test by itself after 90 seconds. */
const endedMs = 91_000;

/** Lets the shopper see on the phone's own home screen how notices of an order look there. No order is placed. */
export class LauncherBadgeState extends ChangeNotifier {
  private readonly _channels: Platform['channels'];
  private readonly _device: Pick<Device, 'state' | 'addListener' | 'removeListener'>;
  private readonly _clock: Clock;
  private _status: string | undefined;
  private _busy = false;
  private _timer: Timer | undefined;
  private _stopFollowing: (() => void) | undefined;

  constructor({ channels, device }: Pick<Platform, 'channels' | 'device'>, clock: Clock) {
    super();
    this._channels = channels;
    this._device = device;
    this._clock = clock;
  }

  /** The phone's last word: "idle", "active", "permission", "blocked", "busy", "error", "unsupported" or another. */
  get status(): string | undefined {
    return this._status;
  }

  get busy(): boolean {
    return this._busy;
  }

  start(): void {
    const ask = () => void this.run('badgeDemoStatus');
    this._stopFollowing = onResume(this._device, ask);
    ask();
  }

  async run(method: BadgeMethod): Promise<void> {
    if (this._busy || this.disposed) return;
    this._busy = true;
    this.notifyListeners();
    const status = await this._ask(method);
    if (this.disposed) return;
    this._timer?.cancel();
    if (status === 'active') {
      this._timer = this._clock.after(endedMs, () => void this.run('badgeDemoStatus'));
    }
    this._status = status;
    this._busy = false;
    this.notifyListeners();
  }

  override dispose(): void {
    this._timer?.cancel();
    this._stopFollowing?.();
    super.dispose();
  }

  private async _ask(method: BadgeMethod): Promise<string> {
    try {
      const status = await this._channels.invoke('zelvora/push', method);
      return typeof status === 'string' ? status : 'error';
    } catch (error) {
      return error instanceof NoHandlerError ? 'unsupported' : 'error';
    }
  }
}
