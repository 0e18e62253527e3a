import type { JsonObject } from '../../base/json.ts';
import type { AccountRequests } from '../../data/session/account-requests.ts';
import { isLocalSessionId } from '../../data/session/session-record.ts';

/** Signs out sessions that the shop gave out but nobody holds, each once. */
export class UnadoptedLogins {
  private readonly _requests: AccountRequests;
  private readonly _discarded = new Set<string>();

  constructor(requests: AccountRequests) {
    this._requests = requests;
  }

  /** Takes whatever the shop has answered to a sign-in. */
  discard(answer: JsonObject): void {
    const { access_token: token, session_id: sessionId } = answer;
    if (typeof token !== 'string' || token.length < 1 || token.length > 16_384) return;
    if (typeof sessionId !== 'string' || sessionId.length < 1 || sessionId.length > 128) return;
    this.end(token, sessionId);
  }

  /** Without the shop's own name for the session, its token alone says which one is meant. */
  end(token: string, ownId: string | undefined): void {
    const sessionId = isLocalSessionId(ownId) ? undefined : ownId;
    const name = sessionId ?? token;
    if (this._discarded.has(name)) return;
    this._discarded.add(name);
    this._requests
      .request('POST', '/auth/logout', {
        authenticated: false,
        body: sessionId === undefined ? {} : { session_id: sessionId },
        extraHeaders: { Authorization: `Bearer ${token}` },
      })
      .catch(() => undefined); // it ends by itself in time
  }
}
