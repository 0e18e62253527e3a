/*
 * Builds the parts behind one sign-in controller around a single shared session, then handles the
 * events that concern several of them at once. The constructor hands finished parts on to later
 * ones, and control comes back through callbacks: the session's listener and the functions of the
 * owner. Where candidate rules are given, the phone sign-in and the acceptance are replaced by
 * stricter subclasses. Later calls restore or adopt a merge, check expiry times and dispose,
 * passing the work on to the parts concerned.
 */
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
import type { Channels } from '../../platform/platform.ts';
import type { MergeOwner } from '../account-merge/pending-account-merge.ts';
import { AccountRegistration } from './account-registration.ts';
import { CandidateAcceptance, CandidatePhoneSignIn, type CandidateRules } from './candidate-sign-in.ts';
import { FederatedLogin } from './federated-login.ts';
import { GoogleAccounts } from './google-accounts.ts';
import { GooglePhoneContinuation } from './google-phone-continuation.ts';
import { GooglePrompt } from './google-prompt.ts';
import { GoogleReauthentication } from './google-reauthentication.ts';
import { GoogleSignIn } from './google-sign-in.ts';
import { LoginPhoneDraft } from './login-phone-draft.ts';
import { NativeMessaging } from './native-messaging.ts';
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
  readonly channels: Channels;
  readonly apiRoutes: StoreApiRoutes | undefined;
  readonly kind: AuthKind;
  readonly privateContextAllowed: boolean;
  readonly otpWitness: NativeOtpWitness | undefined;
  readonly storage: SessionStorage;
  readonly mergeStorage: SessionStorage;
  readonly continuationStorage: SessionStorage;
  /** For a sign-in beside the held session. */
  readonly candidate: CandidateRules | undefined;
  /** What the controller has its own say in. */
  readonly owner: Pick<PhoneSignInOptions, 'send' | 'accept' | 'onAndroidSmsUnavailable'> & {
    notify(): void;
    /** Another account has taken the place of the held one. */
    accountReplaced(): void;
    googleServerClientId(): string | undefined;
  };
}

/** The composition root of a session controller: makes its parts and connects them. */
export class AuthDuties implements MergeOwner {
  readonly session: AuthSession;
  readonly access: NativeAccountAccess;
  readonly requests: AccountRequests;
  readonly data: AccountData;
  readonly steps: SignInSteps;
  /**
   * Made by an initializer, as is `sides`, because the constructor body already reads both from
   * `this` before it assigns the other fields.
   */
  readonly otp = new OtpRequest();
  readonly registration: RegistrationFlow;
  readonly googlePrompt: GooglePrompt;
  readonly reauthentication: GoogleReauthentication;
  readonly google: GooglePhoneContinuation;
  readonly sides = new SideSignIns();
  readonly unadopted: UnadoptedLogins;
  readonly acceptance: SignInAcceptance;
  readonly phone: PhoneSignIn;
  readonly phoneDraft: LoginPhoneDraft;
  readonly accountRegistration: AccountRegistration;
  readonly signOut: SignOut;
  readonly googleSignIn: GoogleSignIn;
  readonly messaging: NativeMessaging;
  private readonly _owner: AuthDutiesOptions['owner'];

  /**
   * The order of construction matters: a part can take as a plain value only what was made above
   * it. What comes later is reached through arrow functions, and these must not run until the
   * constructor has got that far.
   */
  constructor(options: AuthDutiesOptions) {
    const { baseUrl, client, channels, kind, candidate, owner } = options;
    this._owner = owner;
    const googleAccounts = new GoogleAccounts(channels);
    // Both conditions are needed: a session of another kind, or a main one with a base URL that
    // differs from the shop origin even in its spelling, is out of context.
    const inContext = () => kind === 'main' && baseUrl === shopOrigin.toString();
    const { otp, sides } = this;
    // The listener names `access`, which is declared only after this call and itself needs the
    // session. Calling `ended` or `recordMarks` while the session is still being constructed would
    // throw a ReferenceError.
    const session = new AuthSession({
      ...options,
      clock: client.shopClock,
      merges: new AccountMerges(options.mergeStorage),
      listener: {
        ending: () => this._sessionEnds(),
        ended: () => access.bind(),
        changed: () => owner.notify(),
        recordMarks: (): JsonObject => access.recordMarks(),
      },
    });
    const access = new NativeAccountAccess({
      session,
      inContext,
      // Passed as a function so that the answer reflects the moment of asking. It reads the fields
      // of `this`, which are assigned only at the end of the constructor.
      undisturbed: () => this._isUndisturbed(),
    });
    const requests = new AccountRequests({ ...options, session, access });
    const data = new AccountData(session, requests);
    const steps = new SignInSteps(session);
    const audit = new OtpAudit(options.otpWitness);
    // Registration and the Google continuation need each other. The arrow function breaks the
    // circle: `google` is looked up when a registration expires, not here.
    const registration = new RegistrationFlow(session, () => google.registrationExpired());
    const googlePrompt = new GooglePrompt(channels, session);
    // These functions are taken off the owner and passed on by themselves, so they must not depend
    // on `this` being the owner. `notify` and `accountReplaced` are still called on it.
    const { googleServerClientId, send, accept, onAndroidSmsUnavailable } = owner;
    const reauthentication = new GoogleReauthentication({
      session,
      steps,
      requests,
      data,
      googlePrompt,
      googleServerClientId,
    });
    const google = new GooglePhoneContinuation({
      session,
      steps,
      otp,
      registration,
      reauthentication,
      storage: options.continuationStorage,
    });
    // One instance is shared by the sign-in parts. CandidateAcceptance, for example, hands it an
    // answer whose phone is not verified, or one that is no longer wanted.
    const unadopted = new UnadoptedLogins(requests);
    const taken = { session, access, steps, otp, registration, google, unadopted };
    // The same rules object goes to the phone sign-in below, so both see the same `sourceCurrent`.
    // A candidate also ignores the owner's `onAndroidSmsUnavailable` and clears
    // `androidSmsRetriever` in the rules instead.
    const acceptance = candidate ? new CandidateAcceptance(taken, candidate) : new SignInAcceptance(taken);
    const phone: PhoneSignInOptions = {
      session,
      steps,
      otp,
      registration,
      google,
      audit,
      unadopted,
      send,
      accept,
      onAndroidSmsUnavailable,
    };
    const signOut = new SignOut({ session, requests, google, sides, googleAccounts });

    this.session = session;
    this.access = access;
    this.requests = requests;
    this.data = data;
    this.steps = steps;
    this.registration = registration;
    this.googlePrompt = googlePrompt;
    this.reauthentication = reauthentication;
    this.google = google;
    this.unadopted = unadopted;
    this.acceptance = acceptance;
    this.phone = candidate ? new CandidatePhoneSignIn(phone, candidate) : new PhoneSignIn(phone);
    this.phoneDraft = new LoginPhoneDraft(session, google);
    this.accountRegistration = new AccountRegistration({
      session,
      steps,
      registration,
      google,
      unadopted,
      send,
      accept,
    });
    this.signOut = signOut;
    this.googleSignIn = new GoogleSignIn({
      session,
      steps,
      requests,
      google,
      googlePrompt,
      signOut,
      unadopted,
      googleAccounts,
      googleServerClientId,
      accept,
    });
    // Messaging receives the acceptance object itself, while the phone, registration and Google
    // parts receive the owner's `accept` function.
    this.messaging = new NativeMessaging({
      session,
      steps,
      otp,
      sides,
      requests,
      registration,
      google,
      unadopted,
      acceptance,
      federated: new FederatedLogin(client, unadopted),
      inContext,
    });
  }

  /** A merge has replaced the session by one of the remaining account. */
  adopted(): void {
    // The leftovers of the replaced account are cleared before the owner is told, so its handler
    // finds no old code request, registration or phone draft.
    this.access.bind();
    this.otp.forget();
    this.registration.reset();
    this.phoneDraft.clear();
    this._owner.accountReplaced();
  }

  /** Restores the merge of the last run. Its code is loaded only where there is one. */
  async restoreMerge(): Promise<void> {
    const { merges } = this.session;
    try {
      const journal = await merges.storage.read();
      // The marker is lifted once the read succeeds, even with no journal. If the import or the
      // restoring then fails, the catch sets it again, so a failure there does not reject the
      // promise.
      merges.signedOutMergeMarker = false;
      if (journal === undefined) return;
      const { restoreAccountMerge } = await import('../account-merge/account-merge-preparation.ts');
      await restoreAccountMerge(this, journal);
    } catch {
      merges.signedOutMergeMarker = true; // what may have been sent is unknown, so nothing else may be
    }
  }

  /** The phone may have slept through the end of something. */
  checkTimes(): void {
    this.session.scheduleExpiry();
    this.registration.checkExpiry();
    this.google.scheduleExpiry();
  }

  dispose(): void {
    this.sides.cancelAll();
    this.reauthentication.cancel();
    this.phoneDraft.clear();
    this.registration.dispose();
    this.google.dispose();
    // A step that remembered the earlier number can tell by comparison that it has been overtaken.
    this.steps.generation++;
    this.session.merges.pendingMerge?.dispose();
    // Comes last because the pending merge is reached through the session.
    this.session.dispose();
  }

  /**
   * Narrower than `dispose`: only the phone sign-ins among the side ones are cancelled, and the
   * registration and Google continuation are left alone.
   */
  private _sessionEnds(): void {
    this.sides.cancelPhoneSignIns();
    this.reauthentication.cancel();
  }

  /** Nothing is under way that could change who is signed in. */
  private _isUndisturbed(): boolean {
    const { steps, otp, registration, google, googlePrompt, sides, session } = this;
    // One condition is enough to make this false. With a code requested and nothing running,
    // `steps.busy` may be false, but `otp.challenge` still counts as a sign-in under way.
    return (
      !steps.busy &&
      !googlePrompt.isActive &&
      !session.merges.preparing &&
      !session.merges.unfinished &&
      !sides.any &&
      !google.held &&
      !google.expired &&
      !registration.grant &&
      !otp.challenge
    );
  }
}
