import { BackOff } from '../../base/back-off.ts';
import { type Clock, delay } from '../../base/clock.ts';
import type { JsonObject } from '../../base/json.ts';
import { isPassing } from '../../data/passing-failure.ts';
import type { AccountRequests } from '../../data/session/account-requests.ts';
import { isLocalSessionId } from '../../data/session/session-record.ts';

/** Four hours. */
const mostFailures = 50;

/**
 * Signs out sessions that the shop gave out but nobody holds, each once. As long as the application runs, the shop
 * is told later what it could not hear.
 */
export class UnadoptedLogins {
  private readonly _requests: AccountRequests;
  private readonly _clock: Clock;
  private readonly _discarded = new Set<string>();

  constructor(requests: AccountRequests, clock: Clock) {
    this._requests = requests;
    this._clock = clock;
  }

  /** Takes whatever the shop has answered to a sign-in. */
  discard(answer: JsonObject): void {
    const { access_token: token, session_id: sessionId } = answer;
    if (typeof token !== 'string' || token.length < 1 || token.length > 16_384) return;
    if (typeof sessionId !== 'string' || sessionId.length < 1 || sessionId.length > 128) return;
    void this.end(token, sessionId);
  }

  /**
   * Without the shop's own name for the session, its token alone says which one is meant. Ends when the shop knows, or
   * can't be told.
   */
  async end(token: string, ownId: string | undefined): Promise<void> {
    const sessionId = isLocalSessionId(ownId) ? undefined : ownId;
    const name = sessionId ?? token;
    if (this._discarded.has(name)) return;
    this._discarded.add(name);
    await this._tell(token, sessionId === undefined ? {} : { session_id: sessionId });
  }

  private async _tell(token: string, body: JsonObject): Promise<void> {
    const pauses = new BackOff(5000, 300_000);
    const options = { authenticated: false, body, extraHeaders: { Authorization: `Bearer ${token}` } };
    while (pauses.failures < mostFailures) {
      try {
        await this._requests.request('POST', '/auth/logout', options);
        return;
      } catch (error) {
        if (!isPassing(error)) return; // it is over, or will be in time
      }
      await delay(this._clock, pauses.next());
    }
  }
}
