import type { Clock } from '../../base/clock.ts';
import type { JsonObject } from '../../base/json.ts';
import type { BoundedHttp } from '../../data/bounded-http.ts';
import { AccountData } from '../../data/session/account-data.ts';
import { AccountMerges } from '../../data/session/account-merges.ts';
import { AccountRequests } from '../../data/session/account-requests.ts';
import { type AuthKind, AuthSession } from '../../data/session/auth-session.ts';
import { NativeAccountAccess } from '../../data/session/native-account-access.ts';
import type { SessionStorage } from '../../data/session/session-storage.ts';
import { shopOrigin } from '../../data/shop-address.ts';
import type { StoreApiRoutes } from '../../data/store-api-routes.ts';
import { GooglePhoneContinuation } from './google-phone-continuation.ts';
import { LoginPhoneDraft } from './login-phone-draft.ts';
import type { NativeOtpWitness } from './native-otp-witness.ts';
import { OtpAudit } from './otp-audit.ts';
import { OtpRequest } from './otp-request.ts';
import { PhoneSignIn, type PhoneSignInOptions } from './phone-sign-in.ts';
import { RegistrationFlow } from './registration-flow.ts';
import { SideSignIns } from './side-sign-ins.ts';
import { SignInAcceptance } from './sign-in-acceptance.ts';
import { SignInSteps } from './sign-in-steps.ts';
import { SignOut } from './sign-out.ts';
import { UnadoptedLogins } from './unadopted-logins.ts';

export interface AuthDutiesOptions {
  readonly baseUrl: string;
  readonly client: BoundedHttp;
  readonly apiRoutes: StoreApiRoutes | undefined;
  readonly clock: Clock;
  readonly kind: AuthKind;
  readonly privateContextAllowed: boolean;
  readonly otpWitness: NativeOtpWitness | undefined;
  readonly storage: SessionStorage;
  readonly mergeStorage: SessionStorage;
  readonly continuationStorage: SessionStorage;
  /** What the controller has its own say in. */
  readonly owner: Pick<PhoneSignInOptions, 'send' | 'accept' | 'onAndroidSmsUnavailable'> & {
    notify(): void;
  };
}

/** The duties of one session controller, tied together. */
export class AuthDuties {
  readonly session: AuthSession;
  readonly access: NativeAccountAccess;
  readonly requests: AccountRequests;
  readonly data: AccountData;
  readonly steps: SignInSteps;
  readonly otp = new OtpRequest();
  readonly audit: OtpAudit;
  readonly registration: RegistrationFlow;
  readonly google: GooglePhoneContinuation;
  readonly sides = new SideSignIns();
  readonly unadopted: UnadoptedLogins;
  readonly acceptance: SignInAcceptance;
  readonly phone: PhoneSignIn;
  readonly phoneDraft: LoginPhoneDraft;
  readonly signOut: SignOut;

  constructor(options: AuthDutiesOptions) {
    const { baseUrl, kind, owner } = options;
    // The order matters: each duty takes from `this` what it needs of those made before it.
    this.session = new AuthSession({
      ...options,
      merges: new AccountMerges(options.mergeStorage),
      listener: {
        ending: () => this.sides.cancelPhoneSignIns(),
        ended: () => this.access.bind(),
        changed: () => owner.notify(),
        recordMarks: (): JsonObject => this.access.recordMarks(),
      },
    });
    this.access = new NativeAccountAccess({
      session: this.session,
      inContext: () => kind === 'main' && baseUrl === shopOrigin.toString(),
      undisturbed: () => this._isUndisturbed(),
    });
    this.requests = new AccountRequests({ ...options, ...this });
    this.data = new AccountData(this.session, this.requests);
    this.steps = new SignInSteps(this.session);
    this.audit = new OtpAudit(options.otpWitness);
    this.registration = new RegistrationFlow(this.session);
    this.google = new GooglePhoneContinuation({ ...this, storage: options.continuationStorage });
    this.unadopted = new UnadoptedLogins(this.requests);
    this.acceptance = new SignInAcceptance(this);
    this.phone = new PhoneSignIn({ ...this, ...owner });
    this.phoneDraft = new LoginPhoneDraft(this.session, this.google);
    this.signOut = new SignOut(this);
  }

  dispose(): void {
    this.sides.cancelAll();
    this.phoneDraft.clear();
    this.registration.dispose();
    this.steps.generation++;
    this.session.merges.pendingMerge?.dispose();
    this.session.dispose();
  }

  /** Nothing is under way that could change who is signed in. */
  private _isUndisturbed(): boolean {
    const { steps, otp, registration, google, sides, session } = this;
    return (
      !steps.busy &&
      !steps.googlePromptActive &&
      !session.merges.preparing &&
      !session.merges.pendingMerge &&
      !sides.any &&
      !google.held &&
      !google.expired &&
      !registration.grant &&
      !otp.challenge
    );
  }
}
