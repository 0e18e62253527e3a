import { type JsonObject, objectMap } from '../../base/json.ts';
import { sameItems } from '../../base/same-items.ts';
import type { GooglePhoneContinuation } from './google-phone-continuation.ts';
import { NativeMessagingLogin, type NativeMessagingLoginOptions } from './native-messaging-login.ts';
import { NativeMessenger } from './native-messenger.ts';
import type { OtpRequest } from './otp-request.ts';
import type { RegistrationFlow } from './registration-flow.ts';

interface NativeMessagingOptions extends Omit<NativeMessagingLoginOptions, 'messaging'> {
  readonly otp: OtpRequest;
  readonly google: GooglePhoneContinuation;
  readonly registration: RegistrationFlow;
  /** Whether this controller speaks for the application itself to the shop itself. */
  readonly inContext: () => boolean;
}

/** Knows on which messengers the shop signs shoppers in, and begins such sign-ins. */
export class NativeMessaging {
  /** Here the shopper confirms in the bot. */
  loginMessengers: ReadonlySet<NativeMessenger> = new Set();
  /** Here the bot hands out a code. */
  botCodeMessengers: ReadonlySet<NativeMessenger> = new Set();
  private readonly _options: NativeMessagingOptions;

  constructor(options: NativeMessagingOptions) {
    this._options = options;
  }

  /** Takes the shop's word on its bots; a sign-in through one that is gone ends. */
  configure(bootstrap: JsonObject): void {
    const { session, sides } = this._options;
    if (session.disposed) return;
    const isOffered = this._isInContext;
    const login = isOffered ? discover(bootstrap, 'messaging_login') : [];
    const botCode = isOffered ? discover(bootstrap, 'messaging_login_browser_code') : [];
    if (sameItems(login, [...this.loginMessengers]) && sameItems(botCode, [...this.botCodeMessengers]))
      return;
    this.loginMessengers = new Set(login);
    this.botCodeMessengers = new Set(botCode);
    const { messengerLogin } = sides;
    if (messengerLogin && !this.offers(messengerLogin)) messengerLogin.withdraw();
    else session.changed();
  }

  /** The messengers through which the shopper can sign in now. */
  get available(): ReadonlySet<NativeMessenger> {
    return new Set(this.isOpen ? [...this.botCodeMessengers, ...this.loginMessengers] : []);
  }

  /** Nothing when a sign-in can't begin now. */
  start(messenger: NativeMessenger): NativeMessagingLogin | undefined {
    const { steps, sides } = this._options;
    if (steps.busy || sides.messengerLogin || !this.available.has(messenger)) return undefined;
    const botCode = this.botCodeMessengers.has(messenger);
    const login = new NativeMessagingLogin(messenger, botCode, { ...this._options, messaging: this });
    sides.messengerLogin = login;
    steps.begin();
    return login;
  }

  /** The shop still signs in on this way. */
  offers({ messenger, botCode }: Pick<NativeMessagingLogin, 'messenger' | 'botCode'>): boolean {
    return (botCode ? this.botCodeMessengers : this.loginMessengers).has(messenger);
  }

  /** Nobody is signed in, and no other sign-in has got beyond its first step. */
  get isOpen(): boolean {
    const { session, google, otp, registration } = this._options;
    return (
      this._isInContext &&
      !session.signedIn &&
      !google.held &&
      !google.expired &&
      !session.mergeNeedsRecovery &&
      !otp.challenge &&
      !registration.grant
    );
  }

  private get _isInContext(): boolean {
    const { session, inContext } = this._options;
    return !session.disposed && session.privateContextAllowed && inContext();
  }
}

/** The messengers in one entry of the shop's description. Only our own bots count, whatever it says. */
function discover(
  bootstrap: JsonObject,
  name: 'messaging_login' | 'messaging_login_browser_code',
): NativeMessenger[] {
  const capabilities = objectMap(bootstrap.capabilities);
  const entry = objectMap(capabilities[name]);
  if (entry.enabled !== true || capabilities.native_auth === false) return [];
  const providers = objectMap(entry.providers);
  const { values } = NativeMessenger;
  if (name === 'messaging_login_browser_code') {
    const isKnown = Object.keys(providers).every((key) => values.some((messenger) => messenger.name === key));
    if (Object.keys(entry).length !== 2 || !isKnown) return [];
  }
  return values.filter((messenger) => {
    const provider = objectMap(providers[messenger.name]);
    return Object.keys(provider).length === 1 && provider.bot_url === messenger.botLink();
  });
}
