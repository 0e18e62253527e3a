import { ValueNotifier } from '../../../base/change-notifier.ts';
import { latinDigits } from '../../../base/digits.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { AuthController } from '../auth-controller.ts';
import { type OtpChallenge, secondsUntilResend } from '../otp-request.ts';
import type { SmsAutofillMode } from '../sms-autofill.ts';
import type { LoginScreenOptions, LoginScreenState } from './login-screen-state.ts';

type LoginCodeOptions = Pick<LoginScreenOptions, 'sms' | 'page'>;

/** The code of a sign-in: asked for, typed or filled in by the phone, and checked. */
export class LoginCode {
  /** What stands in the cells. */
  readonly digits = new ValueNotifier('');
  private readonly _login: LoginScreenState;
  private readonly _options: LoginCodeOptions;
  private _requesting = false;
  private _autoVerifying = false;
  private _error: string | undefined;
  private _autofillMode: SmsAutofillMode = 'manual';
  /** The code that a message may still fill in: once, and never over what the shopper has typed. */
  private _autofillChallenge: OtpChallenge | undefined;
  private _fromSms = false;
  /** The first code that came before its request had an answer. */
  private _pendingSmsCode: string | undefined;

  constructor(login: LoginScreenState, options: LoginCodeOptions) {
    this._login = login;
    this._options = options;
  }

  /** Listens to the phone's messages. Returns the function that ends this. */
  listen(): () => void {
    return this._options.sms.codes((text) => this.receive(text));
  }

  /** The phone need not watch for messages any more. */
  stop(): void {
    this._options.sms.stop();
  }

  get requesting(): boolean {
    return this._requesting;
  }

  /** The phone has filled in the code, and it is checked without a touch. */
  get autoVerifying(): boolean {
    return this._autoVerifying;
  }

  get error(): string | undefined {
    return this._error;
  }

  get expired(): boolean {
    const { challenge, shopClock } = this._login.auth;
    return challenge !== undefined && challenge.expiresAt < shopClock.now();
  }

  /** Until another message can be asked for. */
  get retrySeconds(): number {
    const { challenge, shopClock } = this._login.auth;
    return secondsUntilResend(challenge, shopClock.now());
  }

  /** What happens with the code, and whether it should be read out. */
  get status(): { readonly text: string; readonly isNews: boolean } {
    return { text: this._statusText, isNews: this._fromSms || this.expired };
  }

  async request({ resend = false } = {}): Promise<void> {
    const { _login: login, _options: options } = this;
    const { auth } = login;
    if (login.busy || !login.requestAllowed || (resend && this.retrySeconds >= 1)) return;
    this._autofillChallenge = undefined;
    const phone = (resend && auth.challenge?.phone) || login.phone;
    const fault = phoneFault(phone);
    if (fault !== undefined) {
      login.showPhoneError(fault);
      options.page.focus('phone');
      return;
    }
    this._error = undefined;
    this._fromSms = false;
    this._requesting = true;
    this._pendingSmsCode = undefined;
    login.showPhoneError(undefined);
    let isSent = false;
    try {
      this._autofillMode = await options.sms.start(auth.preferAndroidSms(phone));
      if (login.disposed) return;
      isSent = await auth.requestOtp(phone, resend, {
        androidSms: this._autofillMode === 'retriever',
        webOtp: this._autofillMode === 'webOtp',
      });
      if (isSent && auth.challenge && !login.disposed) this._await(auth.challenge);
    } finally {
      const early = this._pendingSmsCode;
      this._requesting = false;
      this._pendingSmsCode = undefined;
      if (!isSent || login.disposed) this.stop();
      login.notifyListeners();
      if (isSent && early !== undefined) this.receive(early);
    }
  }

  /** A message with a code has come. */
  receive(text: string): void {
    const { auth, busy, finishing } = this._login;
    const code = latinDigits(text);
    if (!this._options.page.isCurrent || !isWhole(code)) return;
    if (this._requesting) {
      this._pendingSmsCode ??= code;
      return;
    }
    const isAwaited = this._autofillChallenge !== undefined && this._autofillChallenge === auth.challenge;
    if (!isAwaited || busy || finishing || this.expired || this.digits.value !== '') return;
    this._autofillChallenge = undefined;
    this.digits.value = code;
    this._fromSms = true;
    this._error = undefined;
    this._login.notifyListeners();
    if (this._ordinarySmsLogin) void this.verify({ automatic: true });
    else if (this._autofillMode === 'retriever') void auth.recordRetrieverAutofill();
  }

  /** The shopper has touched the cells: no message may change them any more. */
  edited(): void {
    this._autofillChallenge = undefined;
    this._fromSms = false;
    this._error = undefined;
    this._login.notifyListeners();
  }

  /** `automatic` when the phone has filled in the code: the shopper may still step in. */
  async verify({ automatic = false } = {}): Promise<void> {
    const { _login: login } = this;
    const { auth } = login;
    const { challenge } = auth;
    if (login.busy || !login.linkAllowed || !challenge || this.expired) return;
    const code = latinDigits(this.digits.value);
    if (!isWhole(code)) {
      this._error = 'کد شش‌رقمی را کامل وارد کنید.';
      login.notifyListeners();
      this._options.page.focus('code');
      return;
    }
    this._autofillChallenge = undefined;
    this._error = undefined;
    this._autoVerifying = automatic;
    this._options.page.blur();
    login.notifyListeners();
    try {
      if (automatic && !(await this._isStillWanted(challenge, code))) return;
      await auth.verifyOtp(code, { linkConsent: login.linkConsent });
    } finally {
      this._autoVerifying = false;
      login.notifyListeners();
    }
    if (login.signedIn) login.authChanged();
    // Whoever has typed the code types it again; the cells are locked until they are drawn anew.
    else if (!automatic && auth.challenge && !login.disposed)
      afterFrame(() => this._options.page.focus('code'));
  }

  /** Back to the phone. */
  editPhone({ focus = true } = {}): void {
    const { _login: login } = this;
    if (login.busy) return;
    this._autofillChallenge = undefined;
    this.stop();
    login.auth.resetChallenge();
    this.digits.value = '';
    this._fromSms = false;
    this._error = undefined;
    login.notifyListeners();
    if (focus) afterFrame(() => this._options.page.focus('phone'));
  }

  /** A code that the phone fills in needs no touch: nothing else is asked of the shopper. */
  private get _ordinarySmsLogin(): boolean {
    const { auth, phoneAccount, googlePending } = this._login;
    const isFilledIn = this._autofillMode === 'retriever' || this._autofillMode === 'consent';
    const isPlain = !phoneAccount && !googlePending && !auth.registrationGrant;
    return isFilledIn && isPlain && !this._login.signedIn && auth.privateContextAllowed;
  }

  private get _statusText(): string {
    const isPlain = this._ordinarySmsLogin;
    if (this.expired) return 'زمان اعتبار کد تمام شد. کد تازه‌ای درخواست کنید.';
    if (this._autoVerifying) return 'کد پیامک وارد شد. در حال تأیید ورود…';
    if (this._fromSms) {
      return isPlain
        ? 'ورود خودکار انجام نشد. کد را بررسی کنید و «تأیید و ورود» را بزنید.'
        : 'کد پیامک وارد شد. برای ورود، تأیید و ورود را بزنید.';
    }
    if (!this._autofillChallenge) return 'کد را وارد کنید و «تأیید و ورود» را بزنید.';
    if (isPlain) return 'پس از دریافت پیامک، کد یک بار خودکار بررسی می‌شود. می‌توانید آن را دستی هم وارد کنید.';
    if (this._autofillMode === 'retriever') {
      return 'کد به‌صورت خودکار وارد می‌شود. می‌توانید آن را دستی هم وارد کنید.';
    }
    return this._autofillMode === 'manual'
      ? 'کد پیامک را وارد کنید.'
      : 'با اجازه شما، کد پیامک به‌صورت خودکار وارد می‌شود؛ ورود دستی هم ممکن است.';
  }

  /** A code is on its way. */
  private _await(challenge: OtpChallenge): void {
    const { _login: login } = this;
    this.digits.value = '';
    this._autofillChallenge = this._autofillMode === 'manual' ? undefined : challenge;
    afterFrame(() => {
      const isFree = !login.disposed && !login.busy && this.digits.value === '' && login.auth.challenge;
      if (isFree && this._options.page.isCurrent) this._options.page.focus('code');
    });
  }

  /** The shopper sees the code that was filled in, and has changed nothing about it. */
  private async _isStillWanted(challenge: OtpChallenge, code: string): Promise<boolean> {
    const { _login: login } = this;
    if (this._autofillMode === 'retriever') await login.auth.recordRetrieverAutofill();
    await new Promise<void>(afterFrame);
    const isSame = login.auth.challenge === challenge && this.digits.value === code;
    const isFree = !login.disposed && !login.finishing && !login.auth.busy && !this.expired;
    return isSame && isFree && this._ordinarySmsLogin && this._options.page.isCurrent;
  }
}

function isWhole(code: string): boolean {
  return /^[0-9]{6}$/.test(code);
}

function phoneFault(text: string): string | undefined {
  if (text.trim() === '') return 'شماره همراهتان را وارد کنید.';
  return AuthController.normalizePhone(text) === undefined ? 'یک شماره همراه معتبر وارد کنید.' : undefined;
}
