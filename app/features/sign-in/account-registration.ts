import { type JsonObject, objectMap } from '../../base/json.ts';
import { errorMessage } from '../../data/error-message.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import type { GooglePhoneContinuation } from './google-phone-continuation.ts';
import type { RegistrationDraft, RegistrationFlow } from './registration-flow.ts';
import type { SignInSteps } from './sign-in-steps.ts';
import type { UnadoptedLogins } from './unadopted-logins.ts';

interface AccountRegistrationOptions {
  readonly session: AuthSession;
  readonly steps: SignInSteps;
  readonly registration: RegistrationFlow;
  readonly google: GooglePhoneContinuation;
  readonly unadopted: UnadoptedLogins;
  readonly send: (path: '/auth/register', body: JsonObject) => Promise<JsonObject>;
  readonly accept: (answer: JsonObject) => Promise<boolean>;
}

/**
 * Opens an account for a verified phone. The request is recorded before it is sent; after a lost answer the next
 * press sends the very same one, which counts once.
 */
export class AccountRegistration {
  private readonly _options: AccountRegistrationOptions;

  constructor(options: AccountRegistrationOptions) {
    this._options = options;
  }

  /** True when the shopper is signed in to the new account. */
  async register(draft: RegistrationDraft): Promise<boolean> {
    const { session, steps, registration, google, unadopted, send, accept } = this._options;
    if (session.kind !== 'main' || !session.privateContextAllowed || steps.busy) return false;
    if (!registration.ready || !google.allows({ consent: draft.linkConsent })) return false;
    if (registration.isPolicyUnsupported) return steps.refuse('برای ادامه ثبت‌نام، برنامه را به‌روز کنید.');
    if (objectMap(registration.grant?.terms).required === true && !draft.termsAccepted) {
      return steps.refuse('برای ثبت‌نام، شرایط حساب را تأیید کنید.');
    }
    const { generation } = steps;
    const { draftRevision } = registration;
    const isCurrent = () =>
      !session.disposed && steps.generation === generation && registration.draftRevision === draftRevision;
    steps.begin();
    try {
      const body = registration.freeze(draft, google.held?.token);
      await google.save();
      if (!isCurrent()) {
        steps.end();
        return false;
      }
      const answer = await send('/auth/register', body);
      if (!isCurrent()) {
        unadopted.discard(answer);
        steps.end();
        return false;
      }
      const accepted = await accept(answer);
      steps.end();
      return accepted;
    } catch (error) {
      if (isCurrent() && error instanceof AuthFailure && asksForChanges(error)) {
        registration.thaw();
        await google.save().catch(() => undefined); // the next attempt writes it down again
      }
      const unanswered = 'پاسخ ثبت‌نام دریافت نشد. تلاش دوباره همین درخواست را بررسی می‌کند.';
      const message = errorMessage(error, unanswered);
      steps.end(isCurrent() ? message : undefined);
      return false;
    }
  }

  /** Keeps what the shopper has filled in, as long as nothing was sent. */
  async updateDraft(draft: RegistrationDraft): Promise<void> {
    const { steps, registration, google } = this._options;
    if (!registration.ready || steps.busy || registration.submission) return;
    registration.draft = draft;
    try {
      await google.save();
    } catch {
      steps.refuse('اطلاعات ثبت‌نام ذخیره نشد. پیش از ادامه دوباره تلاش کنید.');
    }
  }
}

/** The shop has taken nothing, and says what the shopper must fill in anew. */
function asksForChanges({ status, body }: AuthFailure): boolean {
  return status === 422 && (body.code === 'supplied_identity_invalid' || body.code === 'terms_required');
}
