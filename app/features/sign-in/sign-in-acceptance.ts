/*
 * Turns the shop's answer to a sign-in into a session, or into a further step when it says that
 * nobody is registered. A session is checked first, then written to the store, and only then taken
 * into memory. Two counters on the shared session are compared after the waits, so that a later
 * sign-in wins over an earlier one. An answer whose session is not taken goes to the unadopted
 * logins, also when a step throws.
 */
import { fitsHeader } from '../../base/fits-header.ts';
import { parseInstant } from '../../base/instant.ts';
import { intValue, isJsonObject, type JsonObject, textForm } from '../../base/json.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import type { NativeAccountAccess } from '../../data/session/native-account-access.ts';
import { nativeSessionId, type Session, sessionMembers } from '../../data/session/session-record.ts';
import type { GooglePhoneContinuation } from './google-phone-continuation.ts';
import type { OtpRequest } from './otp-request.ts';
import type { RegistrationFlow } from './registration-flow.ts';
import type { SignInSteps } from './sign-in-steps.ts';
import type { UnadoptedLogins } from './unadopted-logins.ts';

/** A sign-in through a messenger, which may be withdrawn until the session is taken. */
export interface RevocableSignIn {
  readonly canCommit: boolean;
}

export interface AcceptanceOptions {
  readonly session: AuthSession;
  readonly access: NativeAccountAccess;
  readonly steps: SignInSteps;
  readonly otp: OtpRequest;
  readonly registration: RegistrationFlow;
  readonly google: GooglePhoneContinuation;
  readonly unadopted: UnadoptedLogins;
}

/**
 * The last step of every sign-in: stores the new session, then makes it the signed-in one. A session that is not
 * taken is revoked.
 */
export class SignInAcceptance {
  private readonly _session: AuthSession;
  private readonly _access: NativeAccountAccess;
  private readonly _steps: SignInSteps;
  private readonly _otp: OtpRequest;
  private readonly _registration: RegistrationFlow;
  private readonly _google: GooglePhoneContinuation;
  private readonly _unadopted: UnadoptedLogins;

  constructor(options: AcceptanceOptions) {
    this._session = options.session;
    this._access = options.access;
    this._steps = options.steps;
    this._otp = options.otp;
    this._registration = options.registration;
    this._google = options.google;
    this._unadopted = options.unadopted;
  }

  /** Whether the shopper is signed in now. The caller notifies. */
  async accept(answer: JsonObject, messenger?: RevocableSignIn): Promise<boolean> {
    // Only an explicit `false` leads to the further steps. An answer without this member is read
    // as a session, and throws there if it holds no valid one.
    if (answer.registered === false) {
      await this._continue(answer);
      return false;
    }
    let taken = false;
    try {
      taken = await this._take(answer, messenger);
      return taken;
    } finally {
      if (!taken) this._unadopted.discard(answer);
    }
  }

  private async _take(answer: JsonObject, messenger: RevocableSignIn | undefined): Promise<boolean> {
    const next = readSession(answer, this._session.clock.now());
    const session = this._session;
    // Makes an earlier sign-in that still waits unwanted: if it holds 5 and this one raises the
    // counter to 6, the earlier one stops at its next check.
    const signIn = ++session.signInGeneration;
    const isWanted = () =>
      !session.disposed && session.signInGeneration === signIn && (messenger?.canCommit ?? true);

    // While a registration is being submitted, the Google step stays until the record is written,
    // so a failed write leaves it in place. Otherwise it goes first, and a failure to cancel it
    // ends the sign-in before anything is stored.
    if (!this._registration.submission) await this._google.cancel();
    await session.merges.discardAuthority();
    if (!isWanted()) return false;

    // Raised only after the waits above, so changes of this counter during them do not matter;
    // from here on, a change by others makes this sign-in stale.
    const generation = ++session.generation;
    const isCurrent = () => isWanted() && session.generation === generation;
    const record = JSON.stringify({ ...sessionMembers(next), ...(messenger && { messenger_session: true }) });
    await session.store((storage) => storage.write(record));
    if (!isCurrent()) {
      // Only a messenger's session can be withdrawn without anything else taking its place in the store.
      if (messenger) await this._withdraw(record);
      return false;
    }
    if (this._registration.submission) {
      await this._google.cancel().catch(() => undefined); // what it leaves behind expires by itself
      if (!isCurrent()) return false;
    }
    // No wait lies between the last check and `take`, so no other sign-in can slip in here.
    this._registration.reset();
    this._otp.challenge = undefined;
    this._otp.requestId = undefined;
    session.take(next);
    this._access.bind({ messenger: messenger !== undefined });
    return true;
  }

  /** The shop knows the shopper, but wants more before there is a session. */
  private async _continue(answer: JsonObject): Promise<void> {
    if (answer.identity_verification_required === true) await this._google.accept(answer);
    else if (this._registration.open(answer)) await this._google.save();
    else {
      this._steps.error =
        answer.registration_method === 'phone'
          ? 'برای ادامه، شماره همراه حساب فروشگاه را تأیید کنید.'
          : 'ثبت‌نام در حال حاضر در دسترس نیست. کمی بعد دوباره تلاش کنید.';
    }
  }

  private _withdraw(record: string): Promise<void> {
    return this._session.store(async (storage) => {
      // Compares the whole text, so that a record which another sign-in has written meanwhile
      // stays.
      if ((await storage.read()) === record) await storage.clear();
    });
  }
}

function readSession(answer: JsonObject, now: number): Session {
  const { access_token: accessToken, profile } = answer;
  const expiresAt = parseInstant(textForm(answer.expires_at));
  // Checked before a counter rises or anything is stored, so a bad answer leaves the held session
  // alone. An expiry equal to `now` already counts as past.
  const valid =
    typeof accessToken === 'string' &&
    accessToken !== '' &&
    fitsHeader(accessToken) &&
    isJsonObject(profile) &&
    intValue(profile.id) >= 1 &&
    expiresAt !== undefined &&
    expiresAt > now;
  if (!valid) throw new AuthFailure(502, 'اطلاعات نشست معتبر نیست.');
  return { accessToken, expiresAt, sessionId: nativeSessionId(answer.session_id), profile };
}
