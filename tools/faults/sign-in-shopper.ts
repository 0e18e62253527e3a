/*
 * Plays the person at the sign-in pages during one run of the application, against the sample
 * shop. Codes are read from the shop's own text messages and bots, and Google answers through the
 * simulated channels. The controller's requests pass through one watched client, which is told
 * which session is being given up before the controller acts on it. Waits run on the phone's clock
 * and choices come from the shared chance. Login and pending sign-in stay in fields, so that
 * leaving a page can break them off midway.
 */
import { delay } from '../../app/base/clock.ts';
import { objectMap, textForm } from '../../app/base/json.ts';
import { BoundedHttp } from '../../app/data/bounded-http.ts';
import { shopOrigin } from '../../app/data/shop-address.ts';
import { AuthController } from '../../app/features/sign-in/auth-controller.ts';
import type { NativeMessagingLogin } from '../../app/features/sign-in/native-messaging-login.ts';
import type { NativeMessenger } from '../../app/features/sign-in/native-messenger.ts';
import type { PendingPhoneSignIn } from '../../app/features/sign-in/pending-phone-sign-in.ts';
import { RegistrationIdentity } from '../../app/features/sign-in/registration-identity.ts';
import { type Channels, HostError, type HostValue, type Sockets } from '../../app/platform/platform.ts';
import type { Shop } from '../../sample-shop/shop.ts';
import type { Chance } from './chance.ts';
import type { Phone } from './phone.ts';
import type { SessionBook } from './session-book.ts';
import { WatchedClient } from './watched-client.ts';

export interface SignInShopperOptions {
  readonly phone: Phone;
  readonly shop: Shop;
  readonly chance: Chance;
  readonly book: SessionBook;
  /** Whose Google account the phone has. */
  readonly email: string;
  /** Whose messengers the phone has. */
  readonly account: number;
}

const noSockets: Sockets = { connect: () => Promise.reject(new Error('Nobody here listens')) };
const frame = 16;

/** One run of the application with the shopper's hand on it: does what the sign-in pages would do. */
export class SignInShopper {
  readonly auth: AuthController;
  readonly client: WatchedClient;
  private readonly _options: SignInShopperOptions;
  private _login: NativeMessagingLogin | undefined;
  private _pending: PendingPhoneSignIn | undefined;

  constructor(options: SignInShopperOptions) {
    this._options = options;
    const { phone, shop, book } = options;
    const { secureStore, http, life } = phone;
    const { clock } = life;
    const now = () => clock.now();
    const sessionOf = (token: string) => shop.accounts.findToken(token)?.sessionId;
    this.client = new WatchedClient({ client: http, book, now, sessionOf });
    // Field initializers run before the constructor body, so the channels declared further down
    // already exist here. Their closures read the options only when called.
    const platform = { secureStore, sockets: noSockets, channels: this._channels };
    this.auth = new AuthController(shopOrigin.toString(), new BoundedHttp(this.client, clock), {
      platform,
    });
    this.auth.googleServerClientId = shop.google.clientId;
    this.auth.configureNativeMessaging(shop.bootstrap);
    // A constructor cannot wait, so an act may come while this is still under way.
    void this.auth.restore();
  }

  /** Types the code that has come, with all the consent that is asked for. */
  async typeCode(): Promise<void> {
    const { auth } = this;
    await auth.verifyOtp(this._codeFor(auth.challenge?.phone), { linkConsent: true });
  }

  async register(): Promise<void> {
    // A registration that was already submitted is repeated with the identity the controller kept,
    // not with a fresh one.
    const { registrationSubmission: sent, registrationIdentity: known } = this.auth;
    const identity = sent ? known : new RegistrationIdentity('walker', 'رهگذر', true);
    await this.auth.register(identity, true, true);
  }

  /** Goes to a bot and does there what the chance wants. */
  async useMessenger(messenger: NativeMessenger): Promise<void> {
    const { shop, chance, account } = this._options;
    const login = this.auth.startMessagingLogin(messenger);
    if (!login) return;
    this._login = login;
    let start = '';
    await login.begin();
    // Catches the link instead of opening it. This has to come before the bot is asked, because
    // the bot is given the start value from the link.
    await login.openBot(async (link) => {
      start = new URL(link).searchParams.get('start') ?? '';
      return true;
    });
    const code = shop.bots.answer(start, chance.happens(0.8) ? account : undefined);
    const isSeen = () => true;
    // One code in five is typed wrong, as twelve zeros. If the bot gives no code, nothing is typed
    // and only the polling below follows.
    if (code) await login.submitPrivateCode(chance.happens(0.8) ? code : '0'.repeat(12), isSeen);
    while (!login.finished) {
      await this._wait(2000);
      await login.check(isSeen);
    }
  }

  /** Changes to the account of another phone, which takes over in the next frame. */
  async changeAccount(phone: string): Promise<void> {
    if (!this.auth.hasAccount || this.auth.busy) return;
    const pending = this.auth.createPendingPhoneSignIn(phone);
    // Kept before the first request, so that leave() can cancel a change that still waits for its
    // code.
    this._pending = pending;
    await pending.auth.requestOtp(phone, false);
    await this._wait(1000);
    if (!(await pending.auth.verifyOtp(this._codeFor(phone)))) return;
    await this._wait(frame);
    const { sessionId: former } = this.auth;
    // The id is read after the last wait and named before the commit, while the controller still
    // holds the session that is to be replaced.
    if (former !== undefined) this.client.replaces(former);
    // Another page may lie over this one just then.
    if (!(await pending.commit(() => this._options.chance.happens(0.8)))) pending.cancel();
  }

  async signOut(): Promise<void> {
    const { sessionId } = this.auth;
    if (sessionId !== undefined) this.client.leaves(sessionId);
    await this.auth.logout();
  }

  /** Closes whatever page of signing in is open. */
  leave(): void {
    this._login?.dispose();
    this._pending?.cancel();
    if (!this.auth.hasAccount) this.auth.cancelGoogleContinuation().catch(() => undefined);
  }

  /**
   * The last code sent to the phone. Without a challenge or a message it is 000000, so the caller
   * always has something to type.
   */
  private _codeFor(phone = ''): string {
    return this._options.shop.textMessages.last.get(phone)?.code ?? '000000';
  }

  private _wait(ms: number): Promise<void> {
    return delay(this._options.phone.life.clock, ms);
  }

  private readonly _channels: Channels = {
    invoke: async (...[, method, argument = null]) => {
      // The answer takes at least 5 ms of the phone's time, which leaves room for the shopper to
      // go away or the phone to die meanwhile.
      await this._wait(5 + this._options.chance.below(3000));
      return method === 'authenticate' || method === 'reauthenticateGoogle'
        ? this._askGoogle(argument)
        : null;
    },
    handle: () => () => undefined,
    listen: () => () => undefined,
  };

  private _askGoogle(argument: HostValue): HostValue {
    const { shop, chance, email } = this._options;
    // One request in ten is declined. The error is spelled canceled when no argument came and
    // cancelled when one did, so the controller meets both spellings.
    if (chance.happens(0.1)) throw new HostError(argument === null ? 'canceled' : 'cancelled');
    const nonce = textForm(objectMap(argument).nonce) || undefined;
    return { idToken: shop.google.prove(email, shop.google.clientId, nonce) };
  }
}
