import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../base/clock.ts';
import { reportError } from '../../base/report-error.ts';
import type { Device } from '../../platform/platform.ts';
import { ignoreLostHost } from '../../platform/port-channels.ts';
import type { ZvNativeFeedback } from '../native-feedback.ts';
import { type Notice, Notices, type ToastContent } from './notices.ts';

/** What is done sooner is told by its end alone. */
const quickMs = 200;

/** A mouse or the focus rests on the message, or something else hides it. */
type Hold = 'pointer' | 'focus' | 'cover';

/**
 * Shows one message after the other and decides how long each stays. The phone is asked first; `card` is
 * what the application draws itself when the phone shows no toasts.
 */
export class ToastPresenter extends ChangeNotifier {
  private readonly _feedback: ZvNativeFeedback;
  private readonly _device: Device | undefined;
  private readonly _clock: Clock;
  private readonly _notices = new Notices();
  private readonly _heldBy = new Set<Hold>();
  private _timer: Timer | undefined;
  /** Until it is worth telling that something is under way. */
  private _pause: Timer | undefined;
  /** What was told last. */
  private _told: Notice | undefined;
  /** The present message has had its time, and stays only because its button may still be wanted. */
  private _isOverdue = false;
  private _isForeground = true;
  private _isDrawn = false;
  /** Messages up to this one are older than what the shopper has opened last. */
  private _lastBefore = 0;
  /** Of what was said last before that. */
  private _revisionBefore = 0;
  /** What the phone may be showing of ours, the newest last. */
  private _tokens: readonly number[] = [];

  constructor(feedback: ZvNativeFeedback, device?: Device, clock: Clock = systemClock) {
    super();
    this._feedback = feedback;
    this._device = device;
    this._clock = clock;
  }

  get card(): Notice | undefined {
    if (!this._isDrawn) return undefined;
    return this._pause?.active ? this._told : this._notices.current;
  }

  /** The card would hide what the shopper looks at, such as the head of what was opened after it. */
  get isAside(): boolean {
    return this.card !== undefined && this.card.id <= this._lastBefore;
  }

  /** It was said before that was opened, and waits behind it where the two have no room side by side. */
  get mayBeHidden(): boolean {
    return this.card !== undefined && this.card.revision <= this._revisionBefore;
  }

  /** Begins to hear the phone. Gives the way to end, which forgets every message. */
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
    const isUnseen = this._heldBy.has('cover');
    const { current } = this._notices;
    const isNewerUndo = (content.action?.takesBack && current?.action?.takesBack) ?? false;
    const notice = this._notices.add(content, isUnseen || isNewerUndo);
    if (current && this._isOverdue && notice.id !== current.id) this.dismiss(current.id);
    if ((isUnseen || isNewerUndo) && current?.id !== notice.id) this._heldBy.clear();
    this._changed(notice === this._notices.current);
    return notice;
  }

  /** Whether the message is shown or waits, and nothing has taken its place. */
  tells(id: number, revision: number): boolean {
    return this._notices.find(id, revision) !== undefined;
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

  /** Something is being opened: what has been said until now makes room for it. */
  stepAside(): void {
    this._revisionBefore = this._notices.lastRevision;
    this.leaveHead();
  }

  /** What has been said until now leaves the head of the screen to what is in use there. */
  leaveHead(): void {
    this._lastBefore = this._notices.lastId;
    this._changed(false);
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
    const notice = this._notices.current;
    const isThere = notice?.action?.isThere?.() ?? false;
    if (notice && isThere) {
      // What has succeeded or only waits is to be seen there; anything else is still worth reading.
      if (notice.kind === 'success' || notice.kind === 'info') {
        this.dismiss(notice.id);
        return;
      }
      this._notices.change(notice, { ...notice, action: undefined });
    }
    if (isCurrent || isThere) this._showCurrent();
    this.notifyListeners();
  }

  private _showCurrent(): void {
    this._startTimer();
    this._pause?.cancel();
    const notice = this._notices.current;
    if (notice?.kind !== 'loading' || notice.revision === this._told?.revision) {
      void this._present();
      return;
    }
    // The message whose place it takes is there until then.
    if (notice.id !== this._told?.id) this._isDrawn = false;
    this._pause = this._clock.after(quickMs, () => void this._present());
  }

  private _startTimer(): void {
    this._timer?.cancel();
    this._timer = undefined;
    this._isOverdue = false;
    const notice = this._notices.current;
    if (!notice || !this._isForeground || this._heldBy.size > 0 || notice.kind === 'loading') return;
    const isLong = notice.action !== undefined || notice.kind === 'error' || notice.text.length > 85;
    this._timer = this._clock.after(isLong ? 7000 : 4000, () => {
      if (!this._keepsButton(notice)) return this.dismiss(notice.id);
      this._startTimer();
      this._isOverdue = true;
    });
  }

  /** Who listens to the screen needs time to reach the button, as long as it does something and nothing else waits. */
  private _keepsButton({ action }: Notice): boolean {
    const isReachedLate = this._device?.settings.accessibleNavigation === true;
    return isReachedLate && action !== undefined && action.isPossible?.() !== false && !this._notices.hasMore;
  }

  private async _present(): Promise<void> {
    const notice = this._notices.current;
    if (!notice || !this._isForeground) {
      this._isDrawn = false;
      this._dismissNative();
      return;
    }
    this._told = notice;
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
    this._showCurrent();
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
