import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { persianPhoneDisplay } from '../../../design/text/phone-numbers.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import type { AuthController } from '../auth-controller.ts';
import type { NativeMessagingLogin } from '../native-messaging-login.ts';
import type { NativeMessenger } from '../native-messenger.ts';
import { RegistrationIdentity } from '../registration-identity.ts';
import type { SmsAutofill } from '../sms-autofill.ts';
import { LoginCode } from './login-code.ts';

/** The page on which somebody signs in, as its state asks and moves it. */
export interface LoginPage {
  /** It is there, and nothing lies over it. */
  readonly isCurrent: boolean;
  /** Something lies below it, to which it can give way. */
  readonly canPop: boolean;
  /** Says that the shopper is signed in, and closes. */
  finish(): void;
  focus(field: 'phone' | 'code'): void;
  /** Takes the focus away, and the keyboard with it. */
  blur(): void;
}

export interface LoginScreenOptions {
  readonly auth: AuthController;
  readonly sms: Pick<SmsAutofill, 'start' | 'stop' | 'codes'>;
  readonly page: LoginPage;
  /** Signs in to the account of one certain phone, beside the account that is open. */
  readonly phoneAccount?: boolean | undefined;
  /** Somebody may be signed in already: another account is to take that one's place. */
  readonly replacing?: boolean | undefined;
  readonly initialPhone?: string | undefined;
  /** What is left to do once the shopper is signed in; the page stays when it answers false. */
  readonly onAuthenticated?: (() => Promise<boolean>) | undefined;
}

/** What stands in place of the sign-in's other steps. */
export type LoginStep = 'phone' | 'otp' | 'registration' | 'completion';

/**
 * The state of the sign-in page: what was typed, and what the page is doing. What the shop and the session say comes
 * from the controller.
 */
export class LoginScreenState extends ChangeNotifier {
  readonly auth: AuthController;
  readonly phoneAccount: boolean;
  readonly code: LoginCode;
  private readonly _page: LoginPage;
  private readonly _onAuthenticated: (() => Promise<boolean>) | undefined;
  /** The session whose place another one shall take. */
  private readonly _formerSession: string | undefined;
  private readonly _authChanged = () => this.authChanged();
  private readonly _ends: (() => void)[] = [];
  private _phone: string;
  private _phoneError: string | undefined;
  private _messagingLogin: NativeMessagingLogin | undefined;
  private _googleActive = false;
  private _linkConsent = false;
  private _identityDraft = RegistrationIdentity.empty;
  private _termsAccepted = false;
  private _draftRevision = -1;
  private _finishing = false;
  private _completing = false;

  constructor(options: LoginScreenOptions) {
    super();
    const { auth, page, phoneAccount = false, initialPhone } = options;
    this.auth = auth;
    this.phoneAccount = phoneAccount;
    this._page = page;
    this._onAuthenticated = options.onAuthenticated;
    this._formerSession = options.replacing ? auth.sessionIdentity : undefined;
    const phone = initialPhone ?? auth.challenge?.phone ?? (phoneAccount ? '' : auth.loginPhoneDraft);
    this._phone = persianPhoneDisplay(phone, { groupLandline: false });
    this._googleActive = this.googlePending;
    this._syncRegistrationDraft();
    this.code = new LoginCode(this, { sms: options.sms, page });
  }

  /** From now on the page follows the session, the clock and the phone's messages. */
  start(): void {
    const { auth } = this;
    auth.cancelMessagingLogin(); // one on a sign-in page below: while it waits, this page would be busy and let nobody go
    auth.addListener(this._authChanged);
    const ticker = this.auth.shopClock.every(1000, () => {
      // Waits and expiries are told by the second.
      if (auth.challenge || auth.registrationGrant || this.googlePending) this.notifyListeners();
    });
    this._ends.push(
      () => auth.removeListener(this._authChanged),
      () => ticker.cancel(),
      afterFrame(() => this.authChanged()),
    );
    if (auth.privateContextAllowed) this._ends.push(this.code.listen());
  }

  override dispose(): void {
    for (const end of this._ends.splice(0)) end();
    this._messagingLogin?.dispose();
    super.dispose();
    this.code.stop();
  }

  /** Something is under way, and everything else waits for it. */
  get busy(): boolean {
    return this.auth.busy || this._completing || this.code.requesting || this.code.autoVerifying;
  }

  get completing(): boolean {
    return this._completing;
  }

  /** The shopper is signed in, and the page is about to see to the rest. */
  get finishing(): boolean {
    return this._finishing;
  }

  /** Signed in with the account for which the page was opened. */
  get signedIn(): boolean {
    const { hasAccount, sessionIdentity } = this.auth;
    return hasAccount && (this._formerSession === undefined || sessionIdentity !== this._formerSession);
  }

  get step(): LoginStep {
    const { auth } = this;
    if (this.phoneAccount && this.signedIn) return 'completion';
    if (!this.phoneAccount && auth.registrationGrant) return 'registration';
    return auth.challenge ? 'otp' : 'phone';
  }

  // The phone

  get phone(): string {
    return this._phone;
  }

  get phoneError(): string | undefined {
    return this._phoneError;
  }

  editPhone(text: string): void {
    this._phone = text;
    if (!this.phoneAccount) this.auth.updateLoginPhoneDraft(text);
    this.showPhoneError(undefined);
  }

  showPhoneError(error: string | undefined): void {
    this._phoneError = error;
    this.notifyListeners();
  }

  // Google

  /** A Google account waits for its phone, or has waited too long. */
  get googlePending(): boolean {
    return this.auth.googleContinuation !== undefined || this.auth.googleContinuationExpired;
  }

  /** The shopper agrees that the Google account is linked with the phone. */
  get linkConsent(): boolean {
    return this._linkConsent;
  }

  set linkConsent(consent: boolean) {
    this._linkConsent = consent;
    this._saveRegistrationDraft();
  }

  /** Nothing about a Google account stands in the way of going on. */
  get linkAllowed(): boolean {
    return !this.googlePending || (this._linkConsent && this.auth.googlePhoneLinkReady);
  }

  /** The same for asking for a code, which must also arrive in time. */
  get requestAllowed(): boolean {
    return this.linkAllowed && (!this.googlePending || this.auth.googlePhoneRequestReady);
  }

  async signInWithGoogle(): Promise<void> {
    await this.auth.signInWithGoogle();
    this._goOnWhenSignedIn();
  }

  async cancelGoogle(): Promise<void> {
    await this.auth.cancelGoogleContinuation();
    this._linkConsent = false;
    this.notifyListeners();
  }

  // Messengers

  /** It has the page for itself until it is closed. */
  get messagingLogin(): NativeMessagingLogin | undefined {
    return this.signedIn ? undefined : this._messagingLogin;
  }

  startMessagingLogin(messenger: NativeMessenger): void {
    this._page.blur();
    this._messagingLogin = this.auth.startMessagingLogin(messenger);
    this.notifyListeners();
  }

  closeMessagingLogin(): void {
    this._messagingLogin?.dispose();
    this._messagingLogin = undefined;
    this.notifyListeners();
  }

  // A new account

  get identityDraft(): RegistrationIdentity {
    return this._identityDraft;
  }

  set identityDraft(identity: RegistrationIdentity) {
    this._identityDraft = identity;
    this._saveRegistrationDraft();
  }

  get termsAccepted(): boolean {
    return this._termsAccepted;
  }

  set termsAccepted(accepted: boolean) {
    this._termsAccepted = accepted;
    this._saveRegistrationDraft();
  }

  /** Another one means that the fields begin anew, with what the draft then holds. */
  get draftRevision(): number {
    return this._draftRevision;
  }

  /** What was filled in can still be changed. */
  get registrationEditable(): boolean {
    return !this.busy && !this.auth.registrationSubmission && this.auth.registrationReady;
  }

  /** Opens the account, or asks what has become of the request to do so. */
  async register(): Promise<void> {
    const { auth } = this;
    const identity = auth.registrationIdentityPolicy && this._identityDraft;
    await auth.register(identity, this._linkConsent, this._termsAccepted);
    this._goOnWhenSignedIn();
  }

  // The end

  /** Takes in what the controller says, and sees to the rest once the shopper is signed in. */
  authChanged(): void {
    if (this.disposed) return;
    const googlePending = this.googlePending;
    if (googlePending !== this._googleActive) {
      this._googleActive = googlePending;
      this._linkConsent = false;
    }
    this._syncRegistrationDraft();
    if (this.signedIn && !this._finishing) {
      this._finishing = true;
      this._ends.push(afterFrame(() => void this.complete()));
    }
    this.notifyListeners();
  }

  /** Closes the page when the shopper is signed in and nothing else is wanted. */
  async complete(): Promise<void> {
    const { auth, _page: page } = this;
    if (this._completing || !page.isCurrent || !this.signedIn) {
      this._finishing = false;
      return;
    }
    const { sessionId } = auth;
    this._completing = true;
    this.notifyListeners();
    let isDone = false;
    try {
      isDone = (await this._onAuthenticated?.()) ?? true;
    } finally {
      const isSame = auth.hasAccount && auth.sessionId === sessionId;
      if (isDone && isSame && page.isCurrent && page.canPop) page.finish();
      else {
        this._completing = false;
        this._finishing = false;
        this.notifyListeners();
      }
    }
  }

  /** Whether back may close the page; in the code's step it leads to the phone instead. */
  refusesBack(): boolean {
    if (this.busy) return true;
    if (!this.auth.challenge) return false;
    this.code.editPhone({ focus: false });
    return true;
  }

  /** The page has been closed, by whomever. */
  left(): void {
    // What can't be forgotten now is refused at the next start.
    if (!this.signedIn) this.auth.cancelGoogleContinuation().catch(() => undefined);
  }

  private _goOnWhenSignedIn(): void {
    if (this.signedIn) this.authChanged();
  }

  private _syncRegistrationDraft(): void {
    const { auth } = this;
    if (auth.registrationDraftRevision === this._draftRevision) return;
    this._draftRevision = auth.registrationDraftRevision;
    this._identityDraft = auth.registrationIdentity;
    this._termsAccepted = auth.registrationTermsAccepted;
    this._linkConsent = auth.linkConsent;
  }

  private _saveRegistrationDraft(): void {
    void this.auth.updateRegistrationDraft(this._identityDraft, this._linkConsent, this._termsAccepted);
    this.notifyListeners();
  }
}
