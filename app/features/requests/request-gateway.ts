import type { JsonObject } from '../../base/json.ts';
import type { Account } from '../../data/session/account.ts';
import { AuthFailure, publicBrowsingMessage } from '../../data/session/auth-failure.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';

export type RequestAccount = Pick<
  Account,
  'hasAccount' | 'accountId' | 'isMiniApp' | 'sessionIdentity' | 'request'
> &
  Pick<AuthController, 'uploadChunk'>;

/** Authenticated requests to the shop. Only an ordinary account has them, not the customer of a hosted mini-app. */
export class AuthRequestGateway {
  private readonly _auth: RequestAccount;

  constructor(auth: RequestAccount) {
    this._auth = auth;
  }

  /** The account's number, 0 when there is none. */
  get owner(): number {
    return this._auth.hasAccount ? this._auth.accountId : 0;
  }

  /** Names this very sign-in while it lasts. */
  get sessionIdentity(): string | undefined {
    return this._auth.sessionIdentity;
  }

  /** A `body` carries its request's id. Refusals are an `AuthFailure`, a lost connection stays what it is. */
  async json(
    method: string,
    path: string,
    { authenticated = true, body }: { authenticated?: boolean; body?: JsonObject } = {},
  ): Promise<JsonObject> {
    if (this._auth.isMiniApp && !authenticated)
      throw new AuthFailure(403, publicBrowsingMessage, { code: 'miniapp_ordinary_authority_denied' });
    return this._auth.request(method, path, { authenticated, ...(body && { body }) });
  }

  uploadChunk(path: string, bytes: Uint8Array, offset: number, total: number): Promise<JsonObject> {
    return this._auth.uploadChunk(path, bytes, offset, total);
  }

  /** Whether the sign-in that began something still lasts. */
  watch(): () => boolean {
    const { owner, sessionIdentity } = this;
    return () =>
      owner >= 1 &&
      sessionIdentity !== undefined &&
      this.owner === owner &&
      this.sessionIdentity === sessionIdentity;
  }
}
