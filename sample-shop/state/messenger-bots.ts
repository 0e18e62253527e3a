import { createHash, randomBytes, randomInt } from 'node:crypto';
import type { Clock } from '../../app/base/clock.ts';
import type { JsonObject } from '../../app/base/json.ts';
import type { NativeMessenger } from '../../app/features/sign-in/native-messenger.ts';

/** One sign-in that a bot knows of. */
export interface BotLogin {
  /** What the messenger tells the bot when the shopper comes from the application. */
  readonly start: string;
  /** How the application calls it. */
  readonly id: string;
  readonly messenger: NativeMessenger;
  readonly codeChallenge: string;
  /** Shown in both places; without one, the bot hands out a code. */
  readonly comparisonCode: string | undefined;
  readonly expiresAt: number;
  state: 'pending' | 'approved' | 'denied' | 'consumed';
  /** Whose messenger answered. */
  accountId: number | undefined;
  code: string | undefined;
}

const confirmationLife = 180_000;
const codeLife = 300_000;

/** The shop's bots on the messengers, with the sign-ins of the last minutes. */
export class MessengerBots {
  private readonly _clock: Clock;
  private readonly _logins = new Map<string, BotLogin>();

  constructor(clock: Clock) {
    this._clock = clock;
  }

  /** Expects a shopper who will confirm. */
  expectAnswer(messenger: NativeMessenger, codeChallenge: string): BotLogin {
    const id = randomBytes(32).toString('base64url');
    const comparisonCode = String(randomInt(1_000_000)).padStart(6, '0');
    return this._add(`zvnative_${id}`, { id, messenger, codeChallenge, comparisonCode }, confirmationLife);
  }

  /** Expects a shopper who will ask for a code. */
  expectQuestion(messenger: NativeMessenger, codeChallenge: string): BotLogin {
    const nonce = randomBytes(32);
    const login = { id: nonce.toString('hex'), messenger, codeChallenge, comparisonCode: undefined };
    return this._add(`zvlogin_${nonce.toString('base64url')}`, login, codeLife);
  }

  /** The sign-in that the application began and still can prove. */
  find(id: unknown, codeVerifier: unknown): BotLogin | undefined {
    const digest = createHash('sha256').update(String(codeVerifier)).digest('base64url');
    return [...this._logins.values()].find((login) => login.id === id && login.codeChallenge === digest);
  }

  /** The sign-in with which a shopper comes to the bot. */
  visited(start: string): BotLogin | undefined {
    return this._logins.get(start);
  }

  isOver({ expiresAt }: BotLogin): boolean {
    return expiresAt <= this._clock.now();
  }

  /** What the shopper whose account this is says in the bot; gives the code, where the bot hands one out. */
  answer(start: string, accountId: number | undefined): string | undefined {
    const login = this._logins.get(start);
    if (login?.state !== 'pending' || this.isOver(login)) return undefined;
    login.accountId = accountId;
    if (accountId === undefined) login.state = 'denied';
    else if (login.comparisonCode) login.state = 'approved';
    else login.code = randomBytes(6).toString('hex');
    return login.code;
  }

  /** For the shop's description of itself. */
  offer(...messengers: readonly NativeMessenger[]): JsonObject {
    const providers = messengers.map((messenger) => [messenger.name, { bot_url: messenger.botLink() }]);
    return { enabled: true, providers: Object.fromEntries(providers) };
  }

  private _add(
    start: string,
    login: Pick<BotLogin, 'id' | 'messenger' | 'codeChallenge' | 'comparisonCode'>,
    life: number,
  ): BotLogin {
    const expiresAt = this._clock.now() + life;
    const added: BotLogin = {
      ...login,
      start,
      expiresAt,
      state: 'pending',
      accountId: undefined,
      code: undefined,
    };
    this._logins.set(start, added);
    return added;
  }
}
