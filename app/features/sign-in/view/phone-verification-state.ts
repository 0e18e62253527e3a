import { ChangeNotifier, ValueNotifier } from '../../../base/change-notifier.ts';
import type { Clock } from '../../../base/clock.ts';
import { latinDigits } from '../../../base/digits.ts';
import { objectMap, textForm } from '../../../base/json.ts';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { AuthController } from '../auth-controller.ts';
import { normalizePhone } from '../normalize-phone.ts';
import { PhoneLinkController } from '../phone-link-controller.ts';
import type { SmsAutofill } from '../sms-autofill.ts';

/** The page on which a phone is verified, as its state asks and moves it. */
export interface PhoneVerificationPage {
  /** It is there, and nothing lies over it. */
  readonly isCurrent: boolean;
  close(result?: true): void;
  /** Asks whether the shopper really wants to sign in to the phone's other account. */
  confirmSignIn(): Promise<boolean>;
  focusCode(): void;
  blur(): void;
}

export interface PhoneVerificationOptions {
  readonly auth: AuthController;
  readonly sms: Pick<SmsAutofill, 'start' | 'stop' | 'codes'>;
  readonly page: PhoneVerificationPage;
  readonly onSignInPhone?: ((phone: string) => Promise<boolean>) | undefined;
  readonly onMerge?: (() => Promise<boolean>) | undefined;
  readonly mergeReview?: boolean | undefined;
  readonly initialPhone?: string | undefined;
}

/** What the page asks of the shopper now. */
export type PhoneVerificationStep =
  'checking' | 'unknown' | 'verified' | 'resolution' | 'google' | 'phone' | 'code';

/**
 * The state of the page that links a phone to the account: what was typed, and what the page is doing. `flow` does
 * the work.
 */
export class PhoneVerificationState extends ChangeNotifier {
  readonly auth: AuthController;
  readonly flow: Readonly<PhoneLinkController>;
  /** What stands in the code's cells. */
  readonly code = new ValueNotifier('');
  private readonly _options: PhoneVerificationOptions;
  private readonly _clock: Clock;
  private readonly _changed = () => this.notifyListeners();
  private readonly _ends: (() => void)[] = [];
  private _phone = '';
  private _codeFromSms = false;
  private _requesting = false;
  private _resolving = false;
  private _resolutionError: string | undefined;
  /** The newest code that came before its request had an answer. */
  private _pendingSmsCode: string | undefined;

  constructor(options: PhoneVerificationOptions) {
    super();
    const { auth, mergeReview = false, initialPhone } = options;
    this.auth = auth;
    this._options = options;
    this._clock = auth.shopClock;
    this.flow = new PhoneLinkController(auth, mergeReview);
    const phone = initialPhone ?? textForm(objectMap(auth.profile.billing).phone);
    if (normalizePhone(phone) !== undefined) this._phone = shown(phone);
  }

  start(): void {
    const { auth, flow } = this;
    const { sms } = this._options;
    const ticker = this._clock.every(1000, () => {
      if (flow.challenge || flow.verifiedUntil !== undefined) this.notifyListeners();
    });
    for (const source of [auth, flow]) source.addListener(this._changed);
    this._ends.push(
      () => ticker.cancel(),
      () => auth.removeListener(this._changed),
      sms.codes((text) => this.receive(text)),
    );
    void this.refreshEligibility();
  }

  override dispose(): void {
    for (const end of this._ends.splice(0)) end();
    super.dispose();
    this.auth.cancelGoogleReauthentication();
    this._options.sms.stop();
    this.flow.dispose();
  }

  get step(): PhoneVerificationStep {
    const { checking, eligibilityLoaded, eligibilityError, phoneVerified, challenge } = this.flow;
    if (checking || (!eligibilityLoaded && eligibilityError === undefined)) return 'checking';
    if (eligibilityError !== undefined) return 'unknown';
    if (phoneVerified) return 'verified';
    if (this.flow.reviewRequired) return 'resolution';
    if (this.flow.reauthRequired) return 'google';
    return challenge ? 'code' : 'phone';
  }

  get mergeReview(): boolean {
    return this.flow.mergeReview;
  }

  /** A code is being asked for or checked. */
  get requestBusy(): boolean {
    return this.flow.busy || this._requesting;
  }

  get phone(): string {
    return this._phone;
  }

  set phone(text: string) {
    this._phone = text;
    this.notifyListeners();
  }

  /** The phone has filled in the code. */
  get codeFromSms(): boolean {
    return this._codeFromSms;
  }

  /** One of the ways out is being tried. */
  get resolving(): boolean {
    return this._resolving;
  }

  get resolutionError(): string | undefined {
    return this._resolutionError;
  }

  get canMerge(): boolean {
    return this._options.onMerge !== undefined && this.flow.allowsResolution('merge_accounts');
  }

  /** Merging is the better way where it is offered. */
  get canSignInPrevious(): boolean {
    const isOffered = this._options.onSignInPhone && this.flow.resolutionPhone !== undefined;
    return isOffered === true && this.flow.allowsResolution('sign_in_phone') && !this.canMerge;
  }

  get canTryAnotherPhone(): boolean {
    const { resolution } = this.flow;
    return !Array.isArray(resolution.allowed_actions) || this.flow.allowsResolution('try_another_phone');
  }

  get isCutOff(): boolean {
    return this.flow.isCutOff;
  }

  heal(): Promise<void> {
    return this.refreshEligibility({ quietly: true });
  }

  async refreshEligibility(options?: { quietly: boolean }): Promise<void> {
    await this.flow.refreshEligibility(options);
    const { active, resolutionPhone } = this.flow;
    if (active && this._phone.trim() === '' && resolutionPhone !== undefined) {
      this.phone = shown(resolutionPhone);
    }
  }

  /** Proves anew that the shopper holds the linked Google account. */
  async confirmGoogle(): Promise<void> {
    if ((await this.auth.reauthenticateGoogle()) && this.flow.active) await this.refreshEligibility();
  }

  async request({ resend = false } = {}): Promise<void> {
    const { flow } = this;
    const { sms, page } = this._options;
    if (!flow.canRequest || this.requestBusy || (resend && flow.retrySeconds > 0)) return;
    const phone = (resend && flow.challenge?.phone) || this._phone;
    if (normalizePhone(phone) === undefined) {
      await flow.request(phone, resend); // it says what is wrong
      return;
    }
    this._requesting = true;
    this._pendingSmsCode = undefined;
    this.notifyListeners();
    let isSent = false;
    try {
      const mode = await sms.start(flow.preferAndroidSms(phone, resend));
      if (this.disposed || !flow.canRequest) return;
      this.code.value = '';
      this._codeFromSms = false;
      isSent = await flow.request(phone, resend, { androidSms: mode === 'retriever' });
    } finally {
      const early = this._pendingSmsCode;
      this._requesting = false;
      this._pendingSmsCode = undefined;
      if (!isSent) sms.stop();
      this.notifyListeners();
      if (isSent && early !== undefined) this.receive(early);
    }
    if (isSent) afterFrame(() => flow.challenge && page.focusCode());
  }

  /** A message with a code has come. It is filled in, and the shopper checks it. */
  receive(text: string): void {
    const { active, challenge } = this.flow;
    const code = latinDigits(text);
    if (!active || !this._options.page.isCurrent || !/^[0-9]{6}$/.test(code)) return;
    if (this._requesting) {
      this._pendingSmsCode = code;
      return;
    }
    if (!challenge || challenge.expiresAt <= this._clock.now() || this.code.value !== '') return;
    this.code.value = code;
    this._codeFromSms = true;
    this.notifyListeners();
  }

  async verify(): Promise<void> {
    const { flow } = this;
    if (flow.busy) return;
    const isRight = await flow.verify(this.code.value);
    const isProved = flow.resolutionPhone !== undefined || flow.phoneVerified;
    if (!this.disposed && this.mergeReview && isProved) this._options.page.close(true);
    // The cells are locked until they are drawn anew.
    else if (!this.disposed && !isRight) afterFrame(() => flow.challenge && this._options.page.focusCode());
  }

  /** Back to the phone. */
  editPhone(): void {
    if (this.requestBusy || this.auth.busy) return;
    this._options.sms.stop();
    this._options.page.blur();
    this._codeFromSms = false;
    this.code.value = '';
    this.flow.changePhone();
  }

  /** Whether back may close the page; in the code's step it leads to the phone instead. */
  refusesBack(): boolean {
    if (this.flow.challenge) this.editPhone();
    else if (!this.requestBusy && !this.auth.busy) return false;
    return true;
  }

  // The ways out when the phone belongs to another account

  tryAnotherPhone(): void {
    this._options.sms.stop();
    this._phone = '';
    this._codeFromSms = false;
    this._resolutionError = undefined;
    this.code.value = '';
    this.flow.changePhone();
  }

  async signInPrevious(): Promise<void> {
    const { resolutionPhone: phone } = this.flow;
    const { onSignInPhone, page } = this._options;
    if (this._resolving || phone === undefined || !onSignInPhone) return;
    if (!this.flow.allowsResolution('sign_in_phone')) return;
    if (!(await page.confirmSignIn()) || !this.flow.active) return;
    await this._resolve(() => onSignInPhone(phone), 'باز کردن ورود انجام نشد. دوباره تلاش کنید.');
  }

  async mergeAccounts(): Promise<void> {
    const { onMerge } = this._options;
    if (this._resolving || !onMerge) return;
    await this._resolve(onMerge, 'بررسی ادغام انجام نشد. دوباره تلاش کنید.');
  }

  private async _resolve(way: () => Promise<boolean>, failure: string): Promise<void> {
    this._resolving = true;
    this._resolutionError = undefined;
    this.notifyListeners();
    try {
      if ((await way()) && !this.disposed) this._options.page.close(true);
    } catch {
      this._resolutionError = failure;
    }
    this._resolving = false;
    this.notifyListeners();
  }
}

function shown(phone: string): string {
  return persianPhoneDisplay(phone, { groupLandline: false });
}
