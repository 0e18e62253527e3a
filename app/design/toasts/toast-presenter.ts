import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { reportError } from '../../base/report-error.ts';
import type { Device } from '../../platform/platform.ts';
import { ignoreLostHost } from '../../platform/port-channels.ts';
import type { ZvNativeFeedback } from '../native-feedback.ts';
import { type Notice, Notices, type ToastContent } from './notices.ts';

/** How long a toast stays, in milliseconds. */
const duration = 4000;
/** The same for an error, a long text, or a toast with a button. */
const longDuration = 7000;

/** What keeps a message from going while it rests on it. */
type Hold = 'pointer' | 'focus';

/**
 * The queue of toasts: shows one after the other, each for its time. The phone's native toast comes first; `card` is
 * what the application draws itself when the phone shows none.
 */
export class ToastPresenter extends ChangeNotifier {
  private readonly _feedback: ZvNativeFeedback;
  private readonly _device: Device | undefined;
  private readonly _clock: Clock;
  private readonly _notices = new Notices();
  private readonly _heldBy = new Set<Hold>();
  private _timer: Timer | undefined;
  private _isForeground = true;
  private _isDrawn = false;
  /** The present message has had its time. */
  private _isDue = false;
  /** What the phone may be showing of ours, the newest last. */
  private _tokens: readonly number[] = [];

  constructor(feedback: ZvNativeFeedback, device?: Device, clock: Clock = systemClock) {
    super();
    this._feedback = feedback;
    this._device = device;
    this._clock = clock;
  }

  get card(): Notice | undefined {
    return this._isDrawn ? this._notices.current : undefined;
  }

  /** A message is to be read, drawn by the phone or by the application. */
  get isShowing(): boolean {
    return this._notices.current !== undefined;
  }

  /** Begins to hear the phone. Returns the function that ends it, which forgets every message. */
  attach(): () => void {
    this._followDevice();
    this._device?.addListener(this._followDevice);
    this._feedback.listen(this._hearPhone);
    return () => {
      this._feedback.detach(this._hearPhone);
      this._device?.removeListener(this._followDevice);
      this._notices.clear();
      this._showCurrent();
    };
  }

  add(content: ToastContent & { readonly key?: unknown }): Notice {
    const notice = this._notices.add(content);
    this._changed(notice === this._notices.current);
    return notice;
  }

  /** Without an action, the one that the message has stays. */
  update(id: number, revision: number, { action, ...content }: ToastContent): void {
    const notice = this._notices.find(id, revision);
    if (!notice || content.text.trim() === '') return;
    const isCurrent = notice === this._notices.current;
    this._notices.change(notice, { icon: undefined, ...content, action: action ?? notice.action });
    this._changed(isCurrent);
  }

  dismiss(id: number, revision?: number): void {
    const notice = this._notices.find(id, revision);
    if (!notice) return;
    const isCurrent = notice === this._notices.current;
    this._notices.remove(notice);
    if (isCurrent) this._heldBy.clear();
    this._changed(isCurrent);
  }

  /** The shopper pressed the message's button. */
  act({ id, action }: Notice): void {
    this.dismiss(id);
    action?.onPressed();
  }

  /** A message that is held stays. */
  hold(id: number, by: Hold, isHeld: boolean): void {
    if (this._notices.current?.id !== id || this._heldBy.has(by) === isHeld) return;
    if (isHeld) this._heldBy.add(by);
    else this._heldBy.delete(by);
    this._startTimer();
  }

  /** The page looks different now, and so should what the phone shows. */
  refresh(): void {
    if (this._notices.current) this._showCurrent();
  }

  private _changed(isCurrent: boolean): void {
    const { current } = this._notices;
    if (isCurrent) this._showCurrent();
    // What only waits for its button makes room for the next one.
    else if (this._isDue && current) this.dismiss(current.id);
    this.notifyListeners();
  }

  private _showCurrent(): void {
    this._startTimer();
    void this._present();
  }

  private _startTimer(): void {
    this._timer?.cancel();
    this._isDue = false;
    const notice = this._notices.current;
    if (!notice || !this._isForeground || this._heldBy.size > 0 || notice.kind === 'loading') return;
    const { id, kind, text, action } = notice;
    // Who listens to the screen needs time to reach the button.
    const isReachedLate = this._device?.settings.accessibleNavigation === true;
    const isLong = action !== undefined || kind === 'error' || text.length > 85;
    this._timer = this._clock.after(isLong ? longDuration : duration, () => {
      this._isDue = true;
      if (!action || !isReachedLate || this._notices.hasMore) this.dismiss(id);
    });
  }

  private async _present(): Promise<void> {
    const notice = this._notices.current;
    if (!notice || !this._isForeground) {
      this._isDrawn = false;
      this._dismissNative();
      return;
    }
    const token = this._feedback.nextToken();
    this._tokens = [...this._tokens, token];
    const isShown = await this._feedback
      .toast({
        message: notice.text,
        icon: notice.icon ?? notice.kind,
        token,
        action: notice.action?.label,
      })
      .catch((error: unknown) => {
        reportError(error);
        return false; // the message itself must not be lost
      });
    const isNewest = this._tokens.at(-1) === token;
    // A toast on the phone replaces those before it.
    this._tokens = this._tokens.filter((other) => (isShown ? other >= token : other !== token));
    if (!isNewest) return;
    if (!isShown) this._dismissNative();
    this._isDrawn = !isShown;
    this.notifyListeners();
  }

  private _dismissNative(): void {
    for (const token of this._tokens) ignoreLostHost(this._feedback.dismiss(token));
    this._tokens = [];
  }

  private readonly _followDevice = (): void => {
    const isForeground = (this._device?.state ?? 'resumed') === 'resumed';
    if (isForeground === this._isForeground) return;
    this._isForeground = isForeground;
    // The mouse may have left meanwhile.
    if (isForeground) this._heldBy.delete('pointer');
    // A card stays in sight, and whoever comes back has heard it. One that changes meanwhile comes up anew.
    if (isForeground || !this._isDrawn) this._showCurrent();
    else this._startTimer();
    this.notifyListeners();
  };

  private readonly _hearPhone = (method: string, token: number | undefined): void => {
    if (!this._isForeground) return;
    if (method === 'screenCaptureReported') {
      this.add({ kind: 'info', text: 'اندروید ثبت تصویر صفحه را گزارش کرد.' });
      return;
    }
    const notice = this._notices.current;
    if (!notice || token === undefined || token !== this._tokens.at(-1)) return;
    if (method === 'dismiss') this.dismiss(notice.id);
    else if (method === 'action') this.act(notice);
  };
}
