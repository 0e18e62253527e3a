import { sha256 } from '@noble/hashes/sha2.js';
import { encodeBase64Url } from '../../base/base64.ts';
import { ChangeNotifier } from '../../base/change-notifier.ts';
import type { Timer } from '../../base/clock.ts';
import { isDigest } from '../../base/digest.ts';
import { parseInstant } from '../../base/instant.ts';
import { isInteger, type JsonObject, objectMap } from '../../base/json.ts';
import { nextTask } from '../../base/next-task.ts';
import { secureBytes } from '../../base/random.ts';
import { encodeUtf8 } from '../../base/utf8.ts';
import { NotStored } from '../../data/not-stored.ts';
import type { AccountRequests } from '../../data/session/account-requests.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import { type FederatedLogin, MessagingRefusal } from './federated-login.ts';
import type { NativeMessaging } from './native-messaging.ts';
import type { NativeMessenger } from './native-messenger.ts';
import type { SideSignIns } from './side-sign-ins.ts';
import type { SignInAcceptance } from './sign-in-acceptance.ts';
import type { SignInSteps } from './sign-in-steps.ts';
import type { UnadoptedLogins } from './unadopted-logins.ts';

export type MessagingPhase =
  | 'starting'
  | 'waiting'
  | 'exchanging'
  | 'signedIn'
  | 'denied'
  | 'rateLimited'
  | 'expired'
  | 'consumed'
  | 'cancelled'
  | 'unavailable'
  | 'failed'
  | 'notStored'
  | 'uncertain';

export interface NativeMessagingLoginOptions {
  readonly session: AuthSession;
  readonly steps: SignInSteps;
  readonly sides: SideSignIns;
  readonly requests: AccountRequests;
  readonly federated: FederatedLogin;
  readonly unadopted: UnadoptedLogins;
  readonly acceptance: SignInAcceptance;
  readonly messaging: Pick<NativeMessaging, 'offers' | 'isOpen'>;
}

/** What the shop calls a sign-in that it expects. */
interface Challenge {
  readonly id: string;
  readonly comparisonCode?: string;
}

// In seconds
const challengeLife = 180;
const codeLife = 300;
const pollEvery = 2;

/**
 * One sign-in through the shop's bot on a messenger. The shopper confirms in the bot what is seen here, or types the
 * code that the bot hands out. Its end is final: a session that comes later is revoked.
 */
export class NativeMessagingLogin extends ChangeNotifier {
  readonly messenger: NativeMessenger;
  /** The bot hands out a code that the shopper types, instead of asking for a confirmation. */
  readonly botCode: boolean;
  private readonly _options: NativeMessagingLoginOptions;
  private readonly _isUntouched: () => boolean;
  private _phase: MessagingPhase = 'starting';
  private _finished = false;
  private _begun = false;
  private _codeVerifier: string | undefined;
  private _challengeId: string | undefined;
  private _comparisonCode: string | undefined;
  private _deadline = Number.POSITIVE_INFINITY;
  private _polledAt = 0;
  private _codeTimer: Timer | undefined;
  private _opening = false;
  private _botOpened = false;
  private _polling = false;

  constructor(messenger: NativeMessenger, botCode: boolean, options: NativeMessagingLoginOptions) {
    super();
    this.messenger = messenger;
    this.botCode = botCode;
    this._options = options;
    this._isUntouched = options.session.watchSignIns();
  }

  /** Whether a text can be the code that a bot hands out. */
  static validPrivateCode(text: string): boolean {
    return /^[0-9a-fA-F]{12}$/.test(text);
  }

  get phase(): MessagingPhase {
    return this._phase;
  }

  /** No other phase will follow. */
  get finished(): boolean {
    return this._finished;
  }

  /** Six digits that the bot shows too. */
  get comparisonCode(): string | undefined {
    return this._comparisonCode;
  }

  get botOpened(): boolean {
    return this._botOpened;
  }

  /** The session may still be taken. */
  get canCommit(): boolean {
    const { sides, messaging } = this._options;
    const isHeld = !this._finished && sides.messengerLogin === this;
    return isHeld && messaging.offers(this) && messaging.isOpen && !this._isExpired;
  }

  /** Asks the shop to expect this sign-in. Happens once. */
  async begin(): Promise<void> {
    if (this._begun || !this._isActive()) return;
    this._begun = true;
    const codeVerifier = encodeBase64Url(secureBytes(32));
    const codeChallenge = encodeBase64Url(sha256(encodeUtf8(codeVerifier)));
    try {
      const challenge = await (this.botCode ? this._prepare(codeChallenge) : this._announce(codeChallenge));
      if (!this._isActive()) return;
      if (!challenge) {
        this._finish('failed');
        return;
      }
      this._codeVerifier = codeVerifier;
      this._challengeId = challenge.id;
      this._comparisonCode = challenge.comparisonCode;
      this._polledAt = this._options.session.clock.monotonic();
      this._enter('waiting');
    } catch (error) {
      this._fail(error);
    }
  }

  /** `launcher` opens the link in the messenger; true when the shopper is there now. */
  async openBot(launcher: (link: string) => Promise<boolean>): Promise<boolean> {
    if (this._opening || this._phase !== 'waiting' || !this._isActive()) return false;
    this._opening = true;
    try {
      if (!(await launcher(this._link)) || !this._isActive()) return false;
      this._botOpened = true;
      this.notifyListeners();
      return true;
    } catch {
      return false; // no messenger here
    } finally {
      this._opening = false;
    }
  }

  /** Asks whether the shopper has confirmed in the bot; only while the sign-in page is seen. */
  async check(isVisible: () => boolean): Promise<void> {
    const { clock } = this._options.session;
    if (this.botCode || this._polling || this._phase !== 'waiting' || !this._isActive()) return;
    if (!this._botOpened || !isVisible() || clock.monotonic() - this._polledAt < pollEvery * 1000) return;
    this._polling = true;
    this._polledAt = clock.monotonic();
    try {
      const { state } = await this._ask('status', this._proof);
      if (!this._isActive()) return;
      if (state === 'approved') {
        if (isVisible())
          await this._exchange(isVisible, () =>
            this._ask('exchange', { ...this._proof, device_name: 'Android' }),
          );
      } else if (state === 'denied' || state === 'expired' || state === 'consumed') this._finish(state);
      else if (state !== 'pending') this._finish('failed');
    } catch (error) {
      // A question that the line has lost decides nothing: the next one is due in a moment.
      const isStillOpen = this._phase === 'waiting' && !(error instanceof AuthFailure);
      if (!isStillOpen) this._fail(error);
    } finally {
      this._polling = false;
    }
  }

  /** Signs in with the code that the bot has handed out. */
  async submitPrivateCode(code: string, isVisible: () => boolean): Promise<void> {
    if (!this.botCode || this._phase !== 'waiting' || !this._botOpened || this._opening) return;
    if (!this._isActive() || !isVisible() || !NativeMessagingLogin.validPrivateCode(code)) return;
    try {
      await this._exchange(isVisible, () => {
        const answer = this._options.federated.complete(this.messenger.name, {
          nonce: this._challengeId ?? null,
          credential: code.toLowerCase(),
          code_verifier: this._codeVerifier ?? null,
          device_name: 'Android',
        });
        // The code is good for one try.
        this._challengeId = undefined;
        this._codeVerifier = undefined;
        return answer;
      });
    } catch (error) {
      this._fail(error);
    }
  }

  /** The shop no longer signs in on this way. */
  withdraw(): void {
    this._finish('unavailable');
  }

  cancel(): void {
    this._finish('cancelled');
  }

  override dispose(): void {
    this.cancel();
    super.dispose();
  }

  override toString(): string {
    return 'NativeMessagingLogin([redacted])';
  }

  private get _isExpired(): boolean {
    return this._options.session.clock.monotonic() >= this._deadline;
  }

  /** Opens the bot and tells it which sign-in this is. */
  private get _link(): string {
    return this.messenger.botLink(startParameter(this._challengeId ?? '', this.botCode));
  }

  private get _proof(): JsonObject {
    return { challenge_id: this._challengeId ?? null, code_verifier: this._codeVerifier ?? null };
  }

  /** Asked before and after every wait: false once this sign-in has ended, which it may do here. */
  private _isActive(): boolean {
    if (this._finished) return false;
    if (this._isExpired) this._finish('expired');
    else if (!this.canCommit || !this._isUntouched()) this._finish('cancelled');
    return !this._finished;
  }

  /** For a confirmation in the bot; nothing when the shop's answer is none that can be used. */
  private async _announce(codeChallenge: string): Promise<Challenge | undefined> {
    this._endAfter(challengeLife);
    const answer = await this._ask('begin', { provider: this.messenger.name, code_challenge: codeChallenge });
    const { challenge_id: id, comparison_code: comparisonCode } = answer;
    const isValid =
      typeof id === 'string' &&
      /^[A-Za-z0-9_-]{43}$/.test(id) &&
      answer.provider === this.messenger.name &&
      answer.start_parameter === startParameter(id, false) &&
      typeof comparisonCode === 'string' &&
      /^[0-9]{6}$/.test(comparisonCode) &&
      answer.expires_in === challengeLife &&
      answer.poll_after === pollEvery;
    return isValid ? { id, comparisonCode } : undefined;
  }

  /** For a code from the bot. */
  private async _prepare(codeChallenge: string): Promise<Challenge | undefined> {
    const { session, federated } = this._options;
    this._endAfter(codeLife);
    // Nothing asks again and again here, so the end must come by itself.
    this._codeTimer = session.clock.after(codeLife * 1000, () => this._finish('expired'));
    const answer = await federated.prepare(this.messenger.name, { code_challenge: codeChallenge });
    const { nonce: id } = answer;
    const isValid =
      Object.keys(answer).length === 3 &&
      typeof id === 'string' &&
      isDigest(id) &&
      answer.expires_in === codeLife &&
      answer.bot_url === this.messenger.botLink(startParameter(id, true));
    return isValid ? { id } : undefined;
  }

  private _ask(step: 'begin' | 'status' | 'exchange', body: JsonObject): Promise<JsonObject> {
    const options = { authenticated: false, recoverSession: false, body };
    return this._options.requests.request('POST', `/auth/messaging/${step}`, options);
  }

  /** Gets the session and takes it, as long as the shopper looks on. */
  private async _exchange(isVisible: () => boolean, ask: () => Promise<JsonObject>): Promise<void> {
    const { unadopted, acceptance, session } = this._options;
    this._enter('exchanging');
    if (!this._isActive() || !isVisible()) {
      this._finish('cancelled');
      return;
    }
    const answer = await ask();
    if (this._isActive() && isSession(answer, session.clock.now())) {
      this._finish((await acceptance.accept(answer, this)) ? 'signedIn' : 'uncertain');
      return;
    }
    this._finish('uncertain');
    unadopted.discard(answer);
  }

  private _endAfter(seconds: number): void {
    this._deadline = this._options.session.clock.monotonic() + seconds * 1000;
  }

  private _enter(phase: 'waiting' | 'exchanging'): void {
    this._phase = phase;
    this.notifyListeners();
  }

  private _fail(error: unknown): void {
    const code = error instanceof AuthFailure ? error.body.code : undefined;
    const unknown = this._phase === 'exchanging' ? 'uncertain' : 'failed';
    if (error instanceof MessagingRefusal) this._finish(error.phase);
    else if (error instanceof NotStored) this._finish('notStored');
    else this._finish((typeof code === 'string' ? refusals.get(code) : undefined) ?? unknown);
  }

  /** The only way to an end. */
  private _finish(phase: MessagingPhase): void {
    if (this._finished) return;
    const { session, steps, sides } = this._options;
    this._finished = true;
    this._codeTimer?.cancel();
    this._phase = phase;
    this._comparisonCode = undefined;
    this._challengeId = undefined;
    this._codeVerifier = undefined;
    if (sides.messengerLogin === this) {
      sides.messengerLogin = undefined;
      steps.busy = false;
      // A page that is just closing must not be redrawn by it.
      if (phase === 'cancelled') void nextTask().then(() => session.changed());
      else session.changed();
    }
    if (phase !== 'cancelled') this.notifyListeners();
  }
}

const refusals: ReadonlyMap<string, MessagingPhase> = new Map([
  ['messaging_login_unavailable', 'unavailable'],
  ['messaging_login_expired', 'expired'],
  ['messaging_login_invalid', 'denied'],
  ['messaging_login_conflict', 'consumed'],
]);

function startParameter(challengeId: string, botCode: boolean): string {
  if (!botCode) return `zvnative_${challengeId}`;
  const pairs = challengeId.match(/../g) ?? [];
  return `zvlogin_${encodeBase64Url(Uint8Array.from(pairs, (pair) => Number.parseInt(pair, 16)))}`;
}

/** A whole session: anything less may be somebody else's answer. */
function isSession(answer: JsonObject, now: number): boolean {
  const {
    registered,
    token_type: type,
    access_token: token,
    session_id: id,
    profile,
    expires_at: expiry,
  } = answer;
  const expiresAt = parseInstant(expiry);
  const accountId = objectMap(profile).id;
  return (
    registered === true &&
    type === 'Bearer' &&
    typeof token === 'string' &&
    /^[\x21-\x7e]{1,16384}$/.test(token) &&
    typeof id === 'string' &&
    /^[\x21-\x7e]{1,128}$/.test(id) &&
    isInteger(accountId) &&
    accountId > 0 &&
    expiresAt !== undefined &&
    expiresAt > now
  );
}
