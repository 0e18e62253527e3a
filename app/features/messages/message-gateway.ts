import type { JsonObject } from '../../base/json.ts';
import type { Account } from '../../data/session/account.ts';

/** Authenticated requests to the shop's support. */
export interface MessageGateway {
  readonly signedIn: boolean;
  /** The account's number, 0 when there is none. */
  readonly accountId: number;
  /** Names this very sign-in while it lasts. */
  readonly sessionIdentity: string | undefined;
  /** A `body` carries its operation's id. Refusals are an `AuthFailure`, a lost connection stays what it is. */
  request(method: string, path: string, body?: JsonObject): Promise<JsonObject>;
}

/** Only an ordinary account can write to the support, not the customer of a hosted mini-app. */
export class AuthMessageGateway implements MessageGateway {
  private readonly _auth: Account;

  constructor(auth: Account) {
    this._auth = auth;
  }

  get signedIn(): boolean {
    return this._auth.hasAccount;
  }

  get accountId(): number {
    return this._auth.accountId;
  }

  get sessionIdentity(): string | undefined {
    return this._auth.isMiniApp ? undefined : this._auth.sessionIdentity;
  }

  request(method: string, path: string, body?: JsonObject): Promise<JsonObject> {
    return this._auth.request(method, path, body && { body });
  }
}
