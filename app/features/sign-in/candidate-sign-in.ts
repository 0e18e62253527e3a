import { type JsonObject, objectMap } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { normalizePhone } from './normalize-phone.ts';
import { PhoneSignIn, type PhoneSignInOptions } from './phone-sign-in.ts';
import { type AcceptanceOptions, type RevocableSignIn, SignInAcceptance } from './sign-in-acceptance.ts';

/** What a sign-in beside the held session must keep to. */
export interface CandidateRules {
  readonly phone: string;
  /** The session that it would replace is still the held one. */
  readonly sourceCurrent: boolean;
  /** The shop writes messages that the phone reads by itself. */
  androidSmsRetriever: boolean;
}

/** The phone steps for the one phone that this sign-in is for. */
export class CandidatePhoneSignIn extends PhoneSignIn {
  private readonly _rules: CandidateRules;

  constructor(options: PhoneSignInOptions, rules: CandidateRules) {
    const onAndroidSmsUnavailable = () => {
      rules.androidSmsRetriever = false;
    };
    super({ ...options, onAndroidSmsUnavailable });
    this._rules = rules;
  }

  override async requestOtp(phone: string, resend: boolean, androidSms: boolean): Promise<boolean> {
    const isAllowed = this._rules.sourceCurrent && normalizePhone(phone) === this._rules.phone;
    return isAllowed && super.requestOtp(phone, resend, androidSms);
  }

  override async verifyOtp(code: string, linkConsent: boolean): Promise<boolean> {
    return this._rules.sourceCurrent && super.verifyOtp(code, linkConsent);
  }

  override prefersAndroidSms(phone: string): boolean {
    return super.prefersAndroidSms(phone, this._rules.androidSmsRetriever);
  }
}

/** Takes only the session of an account that exists and whose phone is verified, and only while it is wanted. */
export class CandidateAcceptance extends SignInAcceptance {
  private readonly _candidate: AcceptanceOptions;
  private readonly _rules: CandidateRules;

  constructor(options: AcceptanceOptions, rules: CandidateRules) {
    super(options);
    this._candidate = options;
    this._rules = rules;
  }

  override async accept(answer: JsonObject, messenger?: RevocableSignIn): Promise<boolean> {
    const { session, steps, unadopted } = this._candidate;
    if (messenger) return false;
    if (answer.registered === false) {
      steps.error = 'حساب موجودی برای این شماره تأیید نشد. به مرحله قبل برگردید.';
      return false;
    }
    const isWanted = () => this._rules.sourceCurrent && !session.disposed;
    if (!hasVerifiedPhone(answer)) {
      unadopted.discard(answer);
      throw new AuthFailure(502, 'اطلاعات حساب شماره همراه معتبر نیست.');
    }
    if (isWanted() && (await super.accept(answer)) && isWanted()) return true;
    unadopted.discard(answer);
    await session.store((storage) => storage.clear());
    return false;
  }
}

function hasVerifiedPhone({ profile, session_id: sessionId }: JsonObject): boolean {
  const isNamed = typeof sessionId === 'string' && sessionId !== '';
  return isNamed && objectMap(objectMap(profile).identity).phone_verified === true;
}
