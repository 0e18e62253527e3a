import { ChangeNotifier } from '../../base/change-notifier.ts';
import { type Deferred, deferred } from '../../base/deferred.ts';
import { latinDigits } from '../../base/digits.ts';
import { type JsonObject, objectMap, textForm } from '../../base/json.ts';
import { Uri } from '../../base/uri.ts';
import type { BoundedHttp } from '../../data/bounded-http.ts';
import type { AccountEventKind } from '../../data/live/event-kinds.ts';
import type { Account } from '../../data/session/account.ts';
import type { AccountMerge } from '../../data/session/account-merges.ts';
import type { RequestOptions } from '../../data/session/account-requests.ts';
import { AuthFailure, publicBrowsingMessage, publicBrowsingOnly } from '../../data/session/auth-failure.ts';
import type { AuthKind } from '../../data/session/auth-session.ts';
import type { CheckTicket } from '../../data/session/native-account-access.ts';
import type { NativeAccountSuspension } from '../../data/session/native-account-suspension.ts';
import { PushSessionLease } from '../../data/session/push-session-lease.ts';
import {
  PendingSessionStorage,
  SecureContinuationStorage,
  SecureMergeStorage,
  SecureSessionStorage,
  type SessionStorage,
} from '../../data/session/session-storage.ts';
import type { ShopClock } from '../../data/shop-clock.ts';
import { createShopperSocket, isShopperSocketEndpoint } from '../../data/shopper-socket.ts';
import type { StoreApiRoutes } from '../../data/store-api-routes.ts';
import type { HostSocket, Platform } from '../../platform/platform.ts';
import { AuthDuties } from './auth-duties.ts';
import type { CandidateRules } from './candidate-sign-in.ts';
import type { PhoneContinuation } from './google-phone-continuation.ts';
import type { ReauthenticationFailure } from './google-reauthentication.ts';
import type { NativeMessagingLogin } from './native-messaging-login.ts';
import type { NativeMessenger } from './native-messenger.ts';
import type { NativeOtpWitness } from './native-otp-witness.ts';
import { normalizePhone } from './normalize-phone.ts';
import type { OtpChallenge } from './otp-request.ts';
import { PendingPhoneSignIn } from './pending-phone-sign-in.ts';
import type { PhoneAuthenticationPath } from './phone-sign-in.ts';
import type { RegistrationIdentity, RegistrationIdentityPolicy } from './registration-identity.ts';
import { restoreSession } from './restore-session.ts';

export interface AuthOptions {
  readonly platform: Pick<Platform, 'secureStore' | 'sockets' | 'channels'>;
  readonly apiRoutes?: StoreApiRoutes;
  readonly kind?: AuthKind;
  /** False where only public browsing is allowed: nobody signs in and no account is asked for. */
  readonly privateContextAllowed?: boolean;
  readonly otpWitness?: NativeOtpWitness;
  readonly storage?: SessionStorage;
  readonly mergeStorage?: SessionStorage;
  readonly continuationStorage?: SessionStorage;
  /** For a sign-in beside the held session. */
  readonly candidate?: CandidateRules;
}

/**
 * The signed-in session and its account, to which pages and services listen. This class is a facade: each duty behind
 * it is a class of its own.
 */
export class AuthController extends ChangeNotifier implements Account {
  static readonly digits = latinDigits;
  static readonly normalizePhone = normalizePhone;

  /** The shop writes messages that the phone reads by itself. */
  androidSmsRetriever = false;
  /** Google sign-in is offered only with it. */
  googleServerClientId: string | undefined;
  /**
   * Rises when something of the account has changed at the shop, such as its orders: pages that show it follow this
   * one and read again. `revision` rises with every notice, also when only a step of signing in has ended.
   */
  accountRevision = 0;
  private readonly _baseUrl: string;
  private readonly _client: BoundedHttp;
  private readonly _platform: AuthOptions['platform'];
  /** While the session of the last run is taken up: ends when it is known whether somebody is signed in. */
  private _identity: Deferred<void> | undefined;
  protected readonly _duties: AuthDuties;

  constructor(baseUrl: string, client: BoundedHttp, options: AuthOptions) {
    super();
    const { platform } = options;
    const { secureStore } = platform;
    this._baseUrl = baseUrl;
    this._client = client;
    this._platform = platform;
    this._duties = new AuthDuties({
      baseUrl,
      client,
      channels: platform.channels,
      apiRoutes: options.apiRoutes,
      kind: options.kind ?? 'main',
      privateContextAllowed: options.privateContextAllowed ?? true,
      otpWitness: options.otpWitness,
      candidate: options.candidate,
      storage: options.storage ?? new SecureSessionStorage(secureStore),
      mergeStorage: options.mergeStorage ?? new SecureMergeStorage(secureStore),
      continuationStorage: options.continuationStorage ?? new SecureContinuationStorage(secureStore),
      owner: {
        notify: () => this._notify(),
        accountReplaced: () => {
          this.accountRevision++;
        },
        send: (path, body, onOtpResponse) => this.requestPhoneAuthentication(path, body, onOtpResponse),
        accept: (answer) => this.acceptPhoneAuthentication(answer),
        onAndroidSmsUnavailable: () => {
          this.androidSmsRetriever = false;
        },
        googleServerClientId: () => this.googleServerClientId,
      },
    });
  }

  // The session

  /** A session is held and lives. Private features ask for `hasAccount`. */
  get signedIn(): boolean {
    return this._duties.session.signedIn;
  }

  /** Signed in with an ordinary account, not as the customer of a hosted mini-app. */
  get hasAccount(): boolean {
    return this._duties.session.hasAccount;
  }

  /** Hosted as a mini-app: whoever is signed in there has no ordinary account. */
  get isMiniApp(): boolean {
    return this._duties.session.kind === 'mini-app';
  }

  /**
   * The id of this sign-in while it lasts. Compare it after a wait, to see whether the answer still belongs to it.
   */
  get sessionIdentity(): string | undefined {
    return this._duties.session.identity;
  }

  get privateContextAllowed(): boolean {
    return this._duties.session.privateContextAllowed;
  }

  get accessToken(): string | undefined {
    return this._duties.session.accessToken;
  }

  get sessionId(): string | undefined {
    return this._duties.session.sessionId;
  }

  /** Milliseconds since 1970. */
  get expiresAt(): number | undefined {
    return this._duties.session.expiresAt;
  }

  /** Tells when something ends for which the shop has named a time. */
  get shopClock(): ShopClock {
    return this._client.shopClock;
  }

  /** The account as the shop describes it; empty when signed out. */
  get profile(): JsonObject {
    return this._duties.session.profile;
  }

  /** The account's number, 0 when signed out. */
  get accountId(): number {
    return this._duties.session.accountId;
  }

  /** Rises whenever the held session ends or is replaced. */
  get sessionGeneration(): number {
    return this._duties.session.generation;
  }

  /** What the shopper is called; empty when signed out. */
  get displayName(): string {
    return textForm(this.profile.display_name);
  }

  get phoneVerified(): boolean {
    return this._profileIdentity.phone_verified === true;
  }

  /** The shop wants a phone number that the account has yet to verify. */
  get phoneRequired(): boolean {
    return this._profileIdentity.requires_phone_verification === true;
  }

  get googleLinked(): boolean {
    return this._profileIdentity.google_linked === true;
  }

  /** As much of the mail address as may be shown; empty when there is none. */
  get emailMasked(): string {
    return textForm(this._profileIdentity.email_masked);
  }

  get pendingMerge(): AccountMerge | undefined {
    return this._duties.session.merges.pendingMerge;
  }

  /** What the device has written down of a merge can't be read: its outcome stays unknown. */
  get mergeJournalUnreadable(): boolean {
    return this._duties.session.merges.signedOutMergeMarker;
  }

  /** An account merge must be settled before anything of the account may change. */
  get mergeNeedsRecovery(): boolean {
    return this._duties.session.mergeNeedsRecovery;
  }

  /** Writes down the merge of the signed-in account into another, as the shopper has confirmed it. */
  async prepareAccountMerge(
    operationId: string,
    planId: string,
    revision: string,
    sourceUserId: number,
    targetUserId: number,
  ): Promise<AccountMerge> {
    const { prepareAccountMerge } = await import('../account-merge/account-merge-preparation.ts');
    const intent = { operationId, planId, revision, sourceUserId, targetUserId };
    return prepareAccountMerge(this._duties, intent);
  }

  /** Restores the stored session; never fails. */
  async restore(): Promise<void> {
    if (!this.privateContextAllowed) return;
    if (!this.hasAccount) this._identity ??= deferred();
    await restoreSession(this._duties).catch(() => undefined); // signed out is a state like any other
    this._tellIdentity();
  }

  /**
   * For who must know whether somebody is signed in. It ends at once, unless the session of the last run is just
   * being taken up.
   */
  async restoreIfNeeded(): Promise<void> {
    await this._identity?.promise;
  }

  /** The session of the last run is just being taken up: nobody knows yet whether somebody is signed in. */
  get restoring(): boolean {
    return this._identity !== undefined;
  }

  /** Signs out this device, or another one of the account; whether the shop knows of it. */
  logout({ sessionId }: { sessionId?: string } = {}): Promise<boolean> {
    return this._duties.signOut.logout(sessionId);
  }

  // Requests

  /** Sends a request in the account's name. A refusal is thrown as an `AuthFailure`, a lost connection as it is. */
  request(method: string, path: string, options?: RequestOptions): Promise<JsonObject> {
    return this._duties.requests.request(method, path, options);
  }

  /** Long polling: what happened to the account since a cursor. The shop waits for news up to ten seconds. */
  readAccountEventStream(cursor: number, signal?: AbortSignal): Promise<JsonObject> {
    return this.request('GET', `/account/events?cursor=${cursor}&wait=10`, {
      extraHeaders: { Accept: 'text/event-stream' },
      signal,
    });
  }

  /** Opens the shopper's websocket, for a guest without a token. */
  async openEventChannel(endpoint: Uri, lastEventId: string, signal?: AbortSignal): Promise<HostSocket> {
    if (!this.privateContextAllowed) throw publicBrowsingOnly();
    const origin = Uri.parse(this._baseUrl);
    if (!origin || !isShopperSocketEndpoint(endpoint, origin)) {
      throw new AuthFailure(400, 'نشانی اتصال زنده معتبر نیست.');
    }
    const token = this.hasAccount ? this.accessToken : undefined;
    return createShopperSocket(this._platform.sockets, endpoint, token, lastEventId, {
      clock: this.shopClock,
      signal,
    });
  }

  /** Something of the account has changed elsewhere. */
  accountInvalidated(kind: AccountEventKind): void {
    if (!this.hasAccount) return;
    if (kind !== 'profile.updated') {
      this.accountRevision++;
      this._duties.access.renewGrant();
    }
    if (kind !== 'order.updated') void this._duties.data.followProfile();
    this._notify();
  }

  /** By these headers the shop knows whose catalog searches they are. */
  catalogSearchIdentityHeaders(): Record<string, string> {
    return this.hasAccount ? { Authorization: `Bearer ${this.accessToken}` } : {};
  }

  /** For the device's push messages; nothing unless an ordinary account is signed in. */
  createPushSessionLease(): PushSessionLease | undefined {
    return PushSessionLease.create(this._duties.session, this._duties.requests);
  }

  // The account

  refreshProfile(): Promise<void> {
    return this._duties.data.refreshProfile();
  }

  saveProfile(fields: JsonObject): Promise<void> {
    return this._duties.data.saveProfile(fields);
  }

  acceptLinkedProfile(profile: JsonObject, sessionId: string): Promise<void> {
    return this._duties.data.acceptLinkedProfile(profile, sessionId);
  }

  sessions(): Promise<JsonObject[]> {
    return this._duties.data.sessions();
  }

  orders(page: number): Promise<JsonObject> {
    return this._duties.data.orders(page);
  }

  orderById(id: string): Promise<JsonObject> {
    return this._duties.data.orderById(id);
  }

  uploadChunk(path: string, bytes: Uint8Array, offset: number, total: number): Promise<JsonObject> {
    return this._duties.data.uploadChunk(path, bytes, offset, total);
  }

  /** A fresh reading of the account is due: `refreshProfile` does it. */
  get needsNativeAccountCheck(): boolean {
    return this._duties.access.shouldCheck;
  }

  setNativeAccountForeground(foreground: boolean): void {
    this._duties.access.foreground = foreground;
    if (foreground) this._duties.checkTimes();
  }

  allowsNativeAdmin(capability: string): boolean {
    return this._duties.access.allows(capability);
  }

  /** The reading of the account that gave the rights to administer, compared by identity; nothing once it is old. */
  get nativeAdminGrant(): CheckTicket | undefined {
    return this._duties.access.grant;
  }

  get accountSuspension(): NativeAccountSuspension | undefined {
    return this._duties.access.suspension;
  }

  // Signing in

  /** A step of signing in is under way. */
  get busy(): boolean {
    return this._duties.steps.busy;
  }

  /** Why the last step of signing in failed, in Persian. */
  get error(): string | undefined {
    return this._duties.steps.error;
  }

  /** The code that was sent and waits to be typed. */
  get challenge(): OtpChallenge | undefined {
    return this._duties.otp.challenge;
  }

  /** Sends a code to a phone; true when one is on its way. `webOtp` has no message format of its own. */
  requestOtp(
    phone: string,
    resend: boolean,
    { androidSms = false }: { androidSms?: boolean; webOtp?: boolean } = {},
  ): Promise<boolean> {
    return this._duties.phone.requestOtp(phone, resend, androidSms);
  }

  /** Checks a code; true when the shopper is signed in. */
  verifyOtp(code: string, { linkConsent = false }: { linkConsent?: boolean } = {}): Promise<boolean> {
    return this._duties.phone.verifyOtp(code, linkConsent);
  }

  resetChallenge(): void {
    this._duties.phone.resetChallenge();
  }

  /** Whether the code for this phone should come in a message that the phone reads by itself. */
  preferAndroidSms(phone: string): boolean {
    return this._duties.phone.prefersAndroidSms(phone, this.androidSmsRetriever);
  }

  /** The phone itself filled in the code that is being waited for. */
  recordRetrieverAutofill(): Promise<void> {
    return this._duties.phone.recordRetrieverAutofill();
  }

  get loginPhoneDraft(): string {
    return this._duties.phoneDraft.text;
  }

  updateLoginPhoneDraft(text: string): void {
    this._duties.phoneDraft.update(text);
  }

  async requestPhoneAuthentication(
    path: PhoneAuthenticationPath,
    body: JsonObject,
    onOtpResponse?: RequestOptions['onOtpResponse'],
  ): Promise<JsonObject> {
    if (!phoneAuthenticationPaths.includes(path)) throw new AuthFailure(403, publicBrowsingMessage);
    return this.request('POST', path, { authenticated: false, body, onOtpResponse });
  }

  /** Takes the session in a sign-in answer; true when the shopper is signed in. */
  acceptPhoneAuthentication(answer: JsonObject): Promise<boolean> {
    return this._duties.acceptance.accept(answer);
  }

  // A new account

  /** A phone is verified for which the shop knows no account. It stays for a while after its time is over. */
  get registrationGrant(): JsonObject | undefined {
    return this._duties.registration.grant;
  }

  get registrationReady(): boolean {
    return this._duties.registration.ready;
  }

  /** What the shop wants to know of the new shopper; nothing when it asks for no names. */
  get registrationIdentityPolicy(): RegistrationIdentityPolicy | undefined {
    return this._duties.registration.identityPolicy;
  }

  /** The shop wants something that this version does not know. */
  get registrationPolicyUnsupported(): boolean {
    return this._duties.registration.isPolicyUnsupported;
  }

  get registrationRequestId(): string | undefined {
    return this._duties.registration.requestId;
  }

  /** What was sent and may have reached the shop. Until its outcome is known, nothing else is sent. */
  get registrationSubmission(): JsonObject | undefined {
    return this._duties.registration.submission;
  }

  get registrationIdentity(): RegistrationIdentity {
    return this._duties.registration.draft.identity;
  }

  get registrationTermsAccepted(): boolean {
    return this._duties.registration.draft.termsAccepted;
  }

  /** The shopper agrees that the Google account is linked to the new account. */
  get linkConsent(): boolean {
    return this._duties.registration.draft.linkConsent;
  }

  /** Rises when what was filled in is gone: a screen then shows the new state. */
  get registrationDraftRevision(): number {
    return this._duties.registration.draftRevision;
  }

  /** Keeps what the shopper has filled in, also over a restart. */
  updateRegistrationDraft(
    identity: RegistrationIdentity,
    linkConsent: boolean,
    termsAccepted: boolean,
  ): Promise<void> {
    return this._duties.accountRegistration.updateDraft({ identity, linkConsent, termsAccepted });
  }

  /** Opens the account; true when the shopper is signed in. Without an identity the draft's is sent. */
  register(
    identity: RegistrationIdentity | undefined,
    linkConsent: boolean,
    termsAccepted: boolean,
  ): Promise<boolean> {
    const draft = { identity: identity ?? this.registrationIdentity, linkConsent, termsAccepted };
    return this._duties.accountRegistration.register(draft);
  }

  // Google

  /** Signs in with a Google account of the phone; true when the shopper is signed in. */
  signInWithGoogle(): Promise<boolean> {
    return this._duties.googleSignIn.run();
  }

  /** Only a hosted mini-app could go on in a browser; this application never does. */
  async retryBrowserSignIn(): Promise<false> {
    return false;
  }

  /** A Google account that waits for a phone to be verified with it. */
  get googleContinuation(): PhoneContinuation | undefined {
    return this._duties.google.held;
  }

  /** The time to verify the phone ran out: Google must be confirmed again. */
  get googleContinuationExpired(): boolean {
    return this._duties.google.expired;
  }

  /** Time is left to check a code. */
  get googlePhoneLinkReady(): boolean {
    return this._duties.google.linkReady;
  }

  /** Time is left to ask for a code and to check it. */
  get googlePhoneRequestReady(): boolean {
    return this._duties.google.requestReady;
  }

  /** Gives up a sign-in that went on beyond its first step. */
  async cancelGoogleContinuation(): Promise<void> {
    await this._duties.google.cancel().finally(() => this._notify());
  }

  /** Proves anew that the shopper holds the linked Google account; true when the shop believes it. */
  reauthenticateGoogle(): Promise<boolean> {
    return this._duties.reauthentication.run();
  }

  cancelGoogleReauthentication(): void {
    this._duties.reauthentication.cancel();
  }

  /** Where the last such proof failed, without anything private. */
  get reauthenticationFailure(): ReauthenticationFailure | undefined {
    return this._duties.reauthentication.failure;
  }

  // Messengers

  /** The messengers through which the shopper can sign in now. */
  get nativeMessengers(): ReadonlySet<NativeMessenger> {
    return this._duties.messaging.available;
  }

  /** Takes the shop's word on which messengers it has a bot. */
  configureNativeMessaging(bootstrap: JsonObject): void {
    this._duties.messaging.configure(bootstrap);
  }

  /** Begins a sign-in through a messenger; nothing when it can't begin now. */
  startMessagingLogin(messenger: NativeMessenger): NativeMessagingLogin | undefined {
    return this._duties.messaging.start(messenger);
  }

  /** Ends the one under way, if any: no other way of signing in can begin while it waits for the bot. */
  cancelMessagingLogin(): void {
    this._duties.sides.messengerLogin?.cancel();
  }

  // A second account

  /** Begins to sign in to the account of a phone, while the present one stays open. */
  createPendingPhoneSignIn(phoneText: string): PendingPhoneSignIn {
    const { session, steps, sides, access } = this._duties;
    const phone = normalizePhone(phoneText);
    if (session.identity === undefined || phone === undefined || steps.busy) {
      throw new AuthFailure(409, 'برای ورود به حساب شماره همراه، دوباره تلاش کنید.');
    }
    sides.cancelPhoneSignIns();
    access.retire();
    const pending = new PendingPhoneSignIn({
      phone,
      source: this._duties,
      androidSms: this,
      createAuth: (candidate) => this._createCandidate(candidate),
      onReplaced: () => {
        this.accountRevision++;
        this._notify();
      },
    });
    sides.pendingPhoneSignIns.add(pending);
    return pending;
  }

  override dispose(): void {
    this._duties.dispose();
    super.dispose();
  }

  private get _profileIdentity(): JsonObject {
    return objectMap(this.profile.identity);
  }

  /** A controller that keeps everything in memory, and leaves no records of its codes. */
  private _createCandidate(candidate: CandidateRules) {
    const auth = new AuthController(this._baseUrl, this._client, {
      platform: this._platform,
      kind: 'pending-phone',
      candidate,
      storage: new PendingSessionStorage(),
      mergeStorage: new PendingSessionStorage(),
      continuationStorage: new PendingSessionStorage(),
    });
    return { auth, duties: auth._duties };
  }

  private _tellIdentity(): void {
    this._identity?.resolve();
    this._identity = undefined;
  }

  private _notify(): void {
    if (this.disposed || this._duties.session.disposed) return;
    if (this.hasAccount) {
      this._tellIdentity();
      this._duties.phoneDraft.clear();
    }
    this._duties.access.retireWhenDisturbed();
    this.notifyListeners();
  }
}

const phoneAuthenticationPaths: readonly string[] = [
  '/auth/otp/request',
  '/auth/otp/verify',
  '/auth/register',
] satisfies PhoneAuthenticationPath[];
