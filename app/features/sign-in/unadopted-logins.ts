import type { JsonObject } from '../../base/json.ts';
import type { AccountRequests } from '../../data/session/account-requests.ts';

/** Revokes sessions that the shop gave out but nobody holds, each once; a failure is ignored. */
export class UnadoptedLogins {
  private readonly _requests: AccountRequests;
  private readonly _discarded = new Set<string>();

  constructor(requests: AccountRequests) {
    this._requests = requests;
  }

  /** Takes whatever the shop has answered to a sign-in. */
  discard({ access_token: token, session_id: sessionId }: JsonObject): void {
    if (typeof token !== 'string' || token.length < 1 || token.length > 16_384) return;
    if (typeof sessionId !== 'string' || sessionId.length < 1 || sessionId.length > 128) return;
    if (this._discarded.has(sessionId)) return;
    this._discarded.add(sessionId);
    const request = this._requests.request('POST', '/auth/logout', {
      authenticated: false,
      body: { session_id: sessionId },
      extraHeaders: { Authorization: `Bearer ${token}` },
    });
    request.catch(() => undefined);
  }
}
