import { latinDigits } from '../../base/digits.ts';
import { parseInstant } from '../../base/instant.ts';
import { type JsonObject, textForm } from '../../base/json.ts';
import { errorMessage } from '../../data/error-message.ts';
import type { RequestOptions } from '../../data/session/account-requests.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import type { GooglePhoneContinuation } from './google-phone-continuation.ts';
import { normalizePhone } from './normalize-phone.ts';
import type { OtpAudit } from './otp-audit.ts';
import { issuedChallenge, type OtpChallenge, type OtpRequest } from './otp-request.ts';
import type { RegistrationFlow } from './registration-flow.ts';
import type { SignInSteps } from './sign-in-steps.ts';
import type { UnadoptedLogins } from './unadopted-logins.ts';

export type PhoneAuthenticationPath = '/auth/otp/request' | '/auth/otp/verify' | '/auth/register';

export interface PhoneSignInOptions {
  readonly session: AuthSession;
  readonly steps: SignInSteps;
  readonly otp: OtpRequest;
  readonly registration: RegistrationFlow;
  readonly google: GooglePhoneContinuation;
  readonly audit: OtpAudit;
  readonly unadopted: UnadoptedLogins;
  readonly send: (
    path: PhoneAuthenticationPath,
    body: JsonObject,
    onOtpResponse?: RequestOptions['onOtpResponse'],
  ) => Promise<JsonObject>;
  readonly accept: (answer: JsonObject) => Promise<boolean>;
  /** The shop can't write messages that the phone reads by itself. */
  readonly onAndroidSmsUnavailable: () => void;
}

const requestBlocked = 'نتیجهٔ تلاش قبلی باید بررسی شود. پیامک دیگری ارسال نشد.';
const checkBlocked = 'نتیجهٔ تلاش قبلی باید بررسی شود. تأیید دیگری ارسال نشد.';

/** Signs in with a phone number and the code that it receives. Failures are told through the shared steps. */
export class PhoneSignIn {
  private readonly _options: PhoneSignInOptions;

  constructor(options: PhoneSignInOptions) {
    this._options = options;
  }

  /** Asks for a code; true when one is on its way. */
  async requestOtp(phoneText: string, resend: boolean, androidSms: boolean): Promise<boolean> {
    const { session, steps, otp, registration, google, audit } = this._options;
    if (!steps.beginPrivateAction() || steps.busy) return false;
    if (!google.allows({ startingOtp: true })) return false;
    const phone = normalizePhone(phoneText);
    if (phone === undefined) return steps.refuse('شماره همراه را به‌درستی وارد کنید.');

    const live = this._liveChallenge(phone);
    if (resend && live && session.clock.now() < live.resendAt) return false;
    const repeatedId = this._requestUnderWay(phone);
    const resent = resend && repeatedId !== undefined ? live : undefined;
    const hadRegistration = repeatedId === undefined && registration.grant !== undefined;
    if (hadRegistration) registration.reset();
    const requestId = repeatedId ?? otp.begin(phone, androidSms);
    const record = google.held ? undefined : audit.step();
    if (record?.blocked) return steps.refuse(requestBlocked);

    const { generation: flow } = steps;
    const isUntouched = session.watchSignIns();
    const isCurrent = () =>
      isUntouched() && steps.generation === flow && otp.requestId === requestId && otp.phone === phone;
    steps.begin();
    try {
      if (google.held) await google.save();
      else if (hadRegistration) await google.clearRecord();
      if (isCurrent()) await record?.beginRequest(phone, requestId, otp.androidSms, resent !== undefined);
      const answer =
        isCurrent() && (await this._sendRequest(phone, requestId, resent, record?.onOtpResponse));
      if (!answer || !isCurrent()) {
        await record?.outcome('stale');
        steps.end();
        return false;
      }
      otp.challenge = readChallenge(answer, phone, resent, session.clock.now());
      if (google.held) await google.save();
      await record?.received(otp.challenge);
      steps.end();
      return true;
    } catch (error) {
      await record?.settle(error);
      const message = isCurrent() ? this._requestFailure(error, record?.blocked) : undefined;
      if (google.held) await google.save().catch(() => undefined); // the next step writes it down again
      steps.end(message);
      return false;
    }
  }

  /** Checks the code that came; true when the shopper is signed in. */
  async verifyOtp(codeText: string, linkConsent: boolean): Promise<boolean> {
    const { session, steps, otp, registration, google, audit } = this._options;
    const { challenge } = otp;
    if (!steps.beginPrivateAction() || steps.busy || !challenge) return false;
    if (!google.allows({ consent: linkConsent })) return false;
    const code = latinDigits(codeText).trim();
    if (!/^\d{6}$/.test(code)) return steps.refuse('کد شش‌رقمی را وارد کنید.');
    const record = google.held ? undefined : audit.step();
    if (record?.blocked) return steps.refuse(checkBlocked);

    const { generation: flow } = steps;
    let accepted = false;
    steps.begin();
    try {
      await record?.beginVerify(challenge, otp.requestId);
      const answer = await this._options.send(
        '/auth/otp/verify',
        {
          challenge_id: challenge.id,
          code,
          device_name: 'Zelvora Android',
          ...this._continuation(),
          ...(google.held && linkConsent && { link_consent: true }),
        },
        record?.onOtpResponse,
      );
      if (session.disposed || steps.generation !== flow) {
        this._options.unadopted.discard(answer);
        await record?.outcome('stale');
        steps.end();
        return false;
      }
      accepted = await this._options.accept(answer);
      if (registration.grant && google.held) {
        registration.draft = { ...registration.draft, linkConsent };
        await google.save();
      }
      const unfinished = registration.grant ? 'registration_required' : 'response_unusable';
      await record?.outcome(accepted && session.hasAccount ? 'authenticated' : unfinished);
      steps.end();
    } catch (error) {
      await record?.settle(error);
      const message = errorMessage(error, 'تأیید ورود انجام نشد. دوباره تلاش کنید.');
      // A sign-in that has succeeded stays one, also when that could not be put on record.
      if (accepted) steps.end();
      else steps.end(record?.blocked ? checkBlocked : message);
    }
    return accepted;
  }

  /** The shopper goes back to the phone: whatever was asked for the old one is forgotten. */
  resetChallenge(): void {
    const { session, steps, otp, registration, google } = this._options;
    otp.forget();
    steps.error = undefined;
    registration.reset();
    // An old record expires by itself.
    (google.held ? google.save() : google.clearRecord()).catch(() => undefined);
    session.changed();
  }

  /** Notes for the record that the phone itself filled in the code. */
  async recordRetrieverAutofill(): Promise<void> {
    const { otp, google, audit } = this._options;
    const { requestId, challenge, androidSms } = otp;
    if (google.held || !androidSms || !challenge || requestId === undefined) return;
    await audit.autofilled(requestId, challenge);
  }

  /** Whether the request under way, if any, asks for a message that the phone reads by itself. */
  prefersAndroidSms(phoneText: string, capability: boolean): boolean {
    const { otp } = this._options;
    const phone = normalizePhone(phoneText);
    const isUnderWay = phone !== undefined && this._requestUnderWay(phone) !== undefined;
    return isUnderWay ? otp.androidSms : capability;
  }

  /** The id under which another request for this phone is the same one to the shop; nothing once its code has expired. */
  private _requestUnderWay(phone: string): string | undefined {
    const { otp } = this._options;
    const isOver = otp.challenge !== undefined && !this._liveChallenge(phone);
    return otp.phone === phone && !isOver ? otp.requestId : undefined;
  }

  /** The code that was issued for this phone and can still be checked. */
  private _liveChallenge(phone: string): OtpChallenge | undefined {
    const { otp, session } = this._options;
    const { challenge } = otp;
    return challenge?.phone === phone && challenge.expiresAt > session.clock.now() ? challenge : undefined;
  }

  private _sendRequest(
    phone: string,
    requestId: string,
    resent: OtpChallenge | undefined,
    onOtpResponse: RequestOptions['onOtpResponse'],
  ): Promise<JsonObject> {
    const body = {
      phone,
      request_id: requestId,
      ...(resent && { resend: true }),
      ...(this._options.otp.androidSms && { sms_format: 'android_hash' }),
      ...this._continuation(),
    };
    return this._options.send('/auth/otp/request', body, onOtpResponse);
  }

  private _continuation(): JsonObject {
    const { held } = this._options.google;
    return held ? { continuation_token: held.token } : {};
  }

  /** Forgets what the shop no longer accepts, and says what happened. */
  private _requestFailure(error: unknown, blocked = false): string {
    const { otp } = this._options;
    const code = error instanceof AuthFailure ? error.body.code : undefined;
    if (code === 'challenge_expired') {
      otp.challenge = undefined;
      otp.requestId = undefined;
    } else if (code === 'android_sms_unavailable' || code === 'webotp_sms_unavailable') {
      otp.requestId = undefined;
      otp.androidSms = false;
      this._options.onAndroidSmsUnavailable();
    }
    if (blocked) return requestBlocked;
    return errorMessage(error, 'پاسخ درخواست دریافت نشد. تلاش دوباره همین درخواست را بررسی می‌کند.');
  }
}

/** A resent code is the same one: it never lives longer than it would have. */
function readChallenge(
  answer: JsonObject,
  phone: string,
  resent: OtpChallenge | undefined,
  now: number,
): OtpChallenge {
  const { challenge_id: id } = answer;
  if (typeof id !== 'string' || id === '' || (resent && id !== resent.id)) {
    throw new AuthFailure(502, 'پاسخ ورود معتبر نیست.');
  }
  const expiresAt = parseInstant(textForm(answer.expires_at)) ?? now + 300_000;
  const end = Math.min(expiresAt, resent?.expiresAt ?? expiresAt);
  return issuedChallenge(answer, { id, phone, expiresAt: end }, now);
}
