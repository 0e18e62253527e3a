/*
 * Drives one sign-in through a messenger: it polls the login while the page is current and the app
 * is resumed, opens the bot's link, and words the login's phase for the page. Nothing is polled or
 * followed until start subscribes to the device and the login, and dispose undoes both. Timer
 * ticks, a return to the foreground and a successful opening all end in _tick, which begins the
 * login or checks it. What the login then reports comes back through its listener and goes on to
 * this object's own listeners.
 */
import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../../base/clock.ts';
import type { Device } from '../../../platform/platform.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { NativeMessagingLogin } from '../native-messaging-login.ts';

interface SignInPage {
  /** It is there, and nothing lies over it. */
  readonly isCurrent: boolean;
}

const pollEveryMs = 2000;

/** Polls a sign-in through a messenger's bot while its page is in sight. */
export class NativeMessagingSignInState extends ChangeNotifier {
  readonly login: NativeMessagingLogin;
  private readonly _page: SignInPage;
  private readonly _device: Pick<Device, 'addListener' | 'removeListener' | 'state' | 'openExternally'>;
  private readonly _clock: Clock;
  /**
   * Both callbacks are kept in fields so that dispose hands removeListener the very functions that
   * start gave to addListener.
   */
  private readonly _loginChanged = () => this._changed();
  private readonly _deviceChanged = () => this._followDevice();
  private _pollTimer: Timer | undefined;
  private _foreground = true;
  private _opening = false;
  private _openFailed = false;

  constructor(
    login: NativeMessagingLogin,
    page: SignInPage,
    device: NativeMessagingSignInState['_device'],
    clock: Clock = systemClock,
  ) {
    super();
    this.login = login;
    this._page = page;
    this._device = device;
    this._clock = clock;
  }

  /** The shopper sees the page. */
  readonly isVisible = (): boolean => !this.disposed && this._foreground && this._page.isCurrent;

  /** The bot's link is being opened. */
  get opening(): boolean {
    return this._opening;
  }

  get status(): string {
    // The order of the cases matters: the first two settle each phase but 'waiting', so the rest
    // can speak of the bot alone. A failed opening goes before the last pair, or its message would
    // never be seen.
    const { phase, botCode, botOpened } = this.login;
    if (phase === 'uncertain' && botCode) {
      return 'نتیجهٔ ورود مشخص نیست. برای تلاش دوباره، از صفحهٔ ورود کد تازه بگیرید.';
    }
    if (phase !== 'waiting') return statuses[phase];
    if (botCode && botOpened) {
      return 'کد ۱۲ کاراکتری را از گفت‌وگوی خصوصی با ربات دریافت کنید. کد را برای کسی نفرستید.';
    }
    if (this._openFailed) return 'ربات باز نشد. برنامهٔ پیام‌رسان را بررسی کنید و دوباره بزنید.';
    return botOpened
      ? 'منتظر تأیید شما در ربات هستیم. پس از تأیید به برنامه برگردید.'
      : 'این روش برای حسابی است که قبلاً به پیام‌رسان متصل شده است.';
  }

  start(): void {
    this._foreground = this._device.state === 'resumed';
    this._device.addListener(this._deviceChanged);
    this.login.addListener(this._loginChanged);
    // The first poll waits for a frame, and the page may be gone by then, which is why _resume
    // looks at disposed.
    afterFrame(() => this._resume());
  }

  /** Leads to the bot, in the messenger's own application. */
  async open(): Promise<void> {
    if (!this.isVisible() || this._opening) return;
    this._opening = true;
    this._openFailed = false;
    this.notifyListeners();
    const isOpen = await this.login.openBot((link) => this._device.openExternally(link));
    this._opening = false;
    this._openFailed = !isOpen;
    this.notifyListeners();
    // Asks at once instead of leaving up to 2000 ms until the next tick.
    if (isOpen) this._tick();
  }

  override dispose(): void {
    this._device.removeListener(this._deviceChanged);
    this.login.removeListener(this._loginChanged);
    this._pollTimer?.cancel();
    super.dispose();
  }

  private _followDevice(): void {
    const foreground = this._device.state === 'resumed';
    // A move between two states that are both not 'resumed' changes nothing here, so it leaves the
    // timer alone.
    if (foreground === this._foreground) return;
    this._foreground = foreground;
    this._pollTimer?.cancel();
    this._resume();
  }

  private _resume(): void {
    if (this.disposed || !this._foreground || this.login.finished) return;
    this._pollTimer?.cancel();
    // With a botCode there is nothing to poll for, since _tick then acts only in the 'starting'
    // phase.
    if (!this.login.botCode) this._pollTimer = this._clock.every(pollEveryMs, () => this._tick());
    this._tick();
  }

  private _tick(): void {
    // The timer runs on while another page lies over this one. Its ticks do nothing until the page
    // is current again, so polling picks up by itself within one interval.
    if (!this.isVisible() || this.login.finished) return;
    if (this.login.phase === 'starting') void this.login.begin();
    else if (!this.login.botCode) void this.login.check(this.isVisible);
  }

  private _changed(): void {
    if (this.login.finished) this._pollTimer?.cancel();
    this.notifyListeners();
  }
}

/**
 * Has no 'waiting', which status words itself before it could look here. Another phase needs an
 * entry here or a case there.
 */
const statuses = {
  starting: 'در حال آماده‌سازی ورود…',
  exchanging: 'در حال تکمیل ورود…',
  signedIn: 'وارد حساب شدید.',
  denied: 'درخواست ورود تأیید نشد.',
  rateLimited: 'تعداد تلاش‌ها زیاد است. کمی بعد دوباره ورود را شروع کنید.',
  expired: 'مهلت تأیید تمام شد. دوباره ورود را شروع کنید.',
  consumed: 'این درخواست قبلاً استفاده شده است.',
  cancelled: 'درخواست ورود لغو شد.',
  unavailable: 'ورود با این پیام‌رسان فعلاً در دسترس نیست.',
  failed: 'نتیجهٔ ورود دریافت نشد. به صفحهٔ ورود برگردید.',
  notStored: 'ورود روی دستگاه ذخیره نشد. فضای خالی را بررسی کنید و دوباره وارد شوید.',
  uncertain: 'نتیجهٔ نهایی ورود مشخص نیست. در برنامه وضعیت حسابتان را بررسی کنید.',
} as const;
