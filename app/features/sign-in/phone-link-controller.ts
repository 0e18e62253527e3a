import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Clock } from '../../base/clock.ts';
import { latinDigits } from '../../base/digits.ts';
import { Generation } from '../../base/generation.ts';
import { parseInstant } from '../../base/instant.ts';
import { type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { errorMessage } from '../../data/error-message.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { isPassing } from '../../data/shop-failures.ts';
import type { AuthController } from './auth-controller.ts';
import { normalizePhone } from './normalize-phone.ts';
import { issuedChallenge, type OtpChallenge, OtpRequest, secondsUntilResend } from './otp-request.ts';

/** What the shopper may do with a phone that belongs to another account. */
export type PhoneResolutionAction = 'merge_accounts' | 'sign_in_phone' | 'try_another_phone';

/**
 * Links a phone to the signed-in account: asks whether the account may have one, sends a code and checks it. It
 * belongs to the session in which it was made, and does nothing more once that has ended. Screens only read its
 * fields.
 */
export class PhoneLinkController extends ChangeNotifier {
  readonly auth: AuthController;
  /** The phone is proved for a merge of accounts, which settles by itself whose it is. */
  readonly mergeReview: boolean;
  readonly sessionId: string | undefined;
  /** A code is being asked for or checked. */
  busy = false;
  /** Why the last request or check failed, in Persian. */
  error: string | undefined;

  /** The shop is being asked how the account stands. */
  checking = false;
  eligibilityLoaded = false;
  eligibilityError: string | undefined;
  /** That is so only because the shop was out of reach or busy. */
  isCutOff = false;
  phoneVerified = false;
  /** How the account can be proved anew, such as "google". */
  methods: readonly string[] = [];
  /** The shop has asked for a fresh proof of who this is. */
  reauthenticationRequired = false;
  /** Until when the last proof holds, in milliseconds since 1970. */
  verifiedUntil: number | undefined;

  /** The phone belongs to another account: the shopper decides how to go on. */
  reviewRequired = false;
  /** The phone in question, or the one that was just linked. */
  resolutionPhone: string | undefined;
  resolutionChallengeId: string | undefined;
  /** What the shop says about it, and which ways it offers. */
  resolution: JsonObject = {};
  /** The shopper has turned to another phone: this question is not asked again. */
  dismissedChallengeId: string | undefined;

  private readonly _clock: Clock;
  private readonly _checks = new Generation();
  private readonly _otp = new OtpRequest();

  constructor(auth: AuthController, mergeReview = false) {
    super();
    this.auth = auth;
    this.mergeReview = mergeReview;
    this.sessionId = auth.sessionIdentity;
    this._clock = auth.shopClock;
  }

  get active(): boolean {
    return !this.disposed && this.auth.hasAccount && this.auth.sessionIdentity === this.sessionId;
  }

  get canRequest(): boolean {
    const { active, eligibilityLoaded, checking, eligibilityError, reauthRequired, reviewRequired } = this;
    const isKnown = eligibilityLoaded && !checking && eligibilityError === undefined;
    return active && isKnown && !reauthRequired && !reviewRequired && !this.phoneVerified;
  }

  /** No phone is linked before a fresh proof: the shop has asked for one, or the last one is too old. */
  get reauthRequired(): boolean {
    if (this.reauthenticationRequired) return true;
    if (!this.eligibilityLoaded || this.phoneVerified) return false;
    return this.verifiedUntil === undefined || this.verifiedUntil <= this._clock.now();
  }

  /** The code that was sent and waits to be typed. */
  get challenge(): OtpChallenge | undefined {
    return this._otp.challenge;
  }

  get requestId(): string | undefined {
    return this._otp.requestId;
  }

  get requestPhone(): string | undefined {
    return this._otp.phone;
  }

  get androidSms(): boolean {
    return this._otp.androidSms;
  }

  /** Until another message can be asked for. */
  get retrySeconds(): number {
    return secondsUntilResend(this.challenge, this._clock.now());
  }

  allowsResolution(action: PhoneResolutionAction): boolean {
    const { allowed_actions: allowed } = this.resolution;
    return Array.isArray(allowed) && allowed.includes(action);
  }

  /** Whether the code for this phone should come in a message that the phone reads by itself. */
  preferAndroidSms(phoneText: string, resend: boolean): boolean {
    const isSame = this._isSameRequest(normalizePhone(phoneText), resend);
    return isSame ? this.androidSms : this.auth.androidSmsRetriever;
  }

  /** Asks the shop how the account stands; true when it said so. `quietly` shows nothing of it until it has worked. */
  async refreshEligibility({ quietly = false } = {}): Promise<boolean> {
    if (!this.active || this.busy) return false;
    const check = this._checks.next();
    const isWanted = () => this.active && !check.stale;
    if (!quietly) {
      this.checking = true;
      this.eligibilityLoaded = false;
      this.eligibilityError = undefined;
      this.notifyListeners();
    }
    this.isCutOff = false;
    try {
      const answer = await this.auth.request('GET', '/account/phone/eligibility');
      if (!isWanted()) return false;
      this._takeEligibility(answer);
      this.eligibilityLoaded = true;
      this.eligibilityError = undefined;
      this.error = undefined;
    } catch (error) {
      if (!isWanted()) return false;
      this.isCutOff = isPassing(error);
      this.eligibilityError = errorMessage(error, 'بررسی حساب انجام نشد. دوباره تلاش کنید.');
    }
    this.checking = false;
    this.notifyListeners();
    return this.eligibilityLoaded;
  }

  /** Sends a code to a phone; true when one is on its way. */
  async request(
    phoneText: string,
    resend: boolean,
    { androidSms = false }: { androidSms?: boolean } = {},
  ): Promise<boolean> {
    if (!this.active || this.busy || (resend && this.retrySeconds >= 1)) return false;
    if (!this.canRequest) return this._refuse();
    const phone = normalizePhone(phoneText);
    if (phone === undefined) return this._refuse('شماره همراه را به‌درستی وارد کنید.');
    if (!this._isSameRequest(phone, resend)) this._otp.begin(phone, androidSms);
    this.resolution = {};
    this.resolutionPhone = undefined;
    return this._run(async () => {
      const answer = await this.auth.request('POST', '/account/phone/request', {
        body: {
          phone,
          request_id: this.requestId ?? null,
          ...(this.androidSms && { sms_format: 'android_hash' }),
        },
      });
      if (!this.active) return false;
      this._otp.challenge = readChallenge(answer, phone, this._clock.now());
      this.reauthenticationRequired = false;
      return true;
    });
  }

  /** Checks the code that came; true when the phone is linked. Otherwise `reviewRequired` may say more. */
  async verify(codeText: string): Promise<boolean> {
    const { challenge, sessionId } = this;
    if (!this.active || this.busy || !challenge || sessionId === undefined) return false;
    const code = latinDigits(codeText).trim();
    if (!/^\d{6}$/.test(code)) return this._refuse('کد شش‌رقمی را وارد کنید.');
    if (challenge.expiresAt <= this._clock.now()) {
      return this._refuse('مهلت کد تمام شده است. کد تازه بگیرید.');
    }
    return this._run(async () => {
      const body = { challenge_id: challenge.id, code };
      const answer = await this.auth.request('POST', '/account/phone/verify', { body });
      if (!this.active) return false;
      if (answer.status === 'review_required' || answer.status === 'merge_required') {
        const { message } = answer;
        const resolution = objectMap(answer.resolution);
        if (typeof resolution.message !== 'string' && typeof message === 'string')
          resolution.message = message;
        this._review(challenge.phone, challenge.id, resolution);
        return false;
      }
      const profile = objectMap(answer.profile);
      if (answer.status !== 'linked' || objectMap(profile.identity).phone_verified !== true) {
        throw new AuthFailure(502, 'وضعیت تأیید شماره دریافت نشد.');
      }
      await this.auth.acceptLinkedProfile(profile, sessionId);
      if (!this.active) return false;
      this.phoneVerified = true;
      this.resolutionPhone = challenge.phone;
      this._otp.challenge = undefined;
      return true;
    });
  }

  /** The shopper turns to another phone. */
  changePhone(): void {
    if (!this.active || this.busy) return;
    this._otp.forget();
    this.error = undefined;
    this.reviewRequired = false;
    this.dismissedChallengeId = this.resolutionChallengeId ?? this.dismissedChallengeId;
    this.resolutionChallengeId = undefined;
    this.resolutionPhone = undefined;
    this.resolution = {};
    this.notifyListeners();
  }

  /** The shop knows a repeated request by its id: when only the answer was lost, no second message is sent. */
  private _isSameRequest(phone: string | undefined, resend: boolean): boolean {
    return !resend && this.requestId !== undefined && this.requestPhone === phone;
  }

  private _takeEligibility(answer: JsonObject): void {
    const { reauthentication_required: reauthentication, phone_verified: verified, methods } = answer;
    const verifiedUntil = parseInstant(answer.verified_until);
    const isValid =
      typeof reauthentication === 'boolean' &&
      typeof verified === 'boolean' &&
      Array.isArray(methods) &&
      methods.every((method) => typeof method === 'string') &&
      (reauthentication || verified || verifiedUntil !== undefined);
    if (!isValid) throw new AuthFailure(502, 'وضعیت تأیید حساب معتبر نیست.');
    this.methods = methods;
    this.verifiedUntil = verifiedUntil;
    this.reauthenticationRequired = reauthentication;
    this.reviewRequired = false;
    this.resolution = {};
    this.resolutionPhone = undefined;
    this.resolutionChallengeId = undefined;
    this.phoneVerified = verified;
    if (verified) this._otp.challenge = undefined;
    else if (!this.mergeReview) this._takeReview(objectMap(answer.pending_resolution));
  }

  /** A question of an earlier visit that is still open. */
  private _takeReview({ status, challenge_id: id, phone, resolution }: JsonObject): void {
    const isOpen = status === 'review_required' && typeof id === 'string' && id !== '';
    if (!isOpen || id === this.dismissedChallengeId) return;
    this._review(normalizePhone(textForm(phone)), id, objectMap(resolution));
  }

  private _review(phone: string | undefined, challengeId: string, resolution: JsonObject): void {
    this.reviewRequired = true;
    this.resolutionPhone = phone;
    this.resolutionChallengeId = challengeId;
    this.resolution = resolution;
    this._otp.challenge = undefined;
  }

  private async _run(work: () => Promise<boolean>): Promise<boolean> {
    this.busy = true;
    this.error = undefined;
    this.notifyListeners();
    const isDone = await work().catch((error: unknown) => this._fail(error));
    this.busy = false;
    this.notifyListeners();
    return isDone;
  }

  private _refuse(error?: string): false {
    if (error !== undefined) this.error = error;
    this.notifyListeners();
    return false;
  }

  private _fail(error: unknown): false {
    const code = error instanceof AuthFailure ? error.body.code : undefined;
    if (code === 'android_sms_unavailable') {
      this._otp.requestId = undefined;
      this._otp.androidSms = false;
      this.auth.androidSmsRetriever = false;
    }
    if (!this.active) return false;
    if (!(error instanceof AuthFailure)) {
      this.error = 'پاسخ دریافت نشد. تلاش دوباره همین درخواست را بررسی می‌کند.';
      return false;
    }
    this.error = error.message;
    this.reviewRequired = code === 'review_required';
    if (code === 'reauth_required') {
      this.reauthenticationRequired = true;
      this.verifiedUntil = undefined;
    }
    return false;
  }
}

function readChallenge(answer: JsonObject, phone: string, now: number): OtpChallenge {
  const { challenge_id: id } = answer;
  const expiresAt = parseInstant(answer.expires_at);
  if (typeof id !== 'string' || id === '' || expiresAt === undefined || expiresAt <= now) {
    throw new AuthFailure(502, 'پاسخ تأیید شماره معتبر نیست.');
  }
  return issuedChallenge(answer, { id, phone, expiresAt }, now);
}
