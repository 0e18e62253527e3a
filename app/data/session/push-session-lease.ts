/*
 * Registers and withdraws a push target with credentials copied from one session when the lease is
 * made. `create` takes the copy, `register` also demands that the session has not changed since,
 * and `revoke` looks only at the expiry. Both send through `_send`, which uses the copied token.
 */
import type { JsonObject } from '../../base/json.ts';
import { isUuid } from '../../base/uuid.ts';
import { hasStatus } from '../shop-failures.ts';
import type { AccountRequests } from './account-requests.ts';
import { AuthFailure } from './auth-failure.ts';
import type { AuthSession } from './auth-session.ts';
import type { Session } from './session-record.ts';

/**
 * One session's credentials for registering push messages. Registering needs the session to be signed in;
 * unregistering works until it would have expired, whoever is signed in by then.
 */
export class PushSessionLease {
  readonly sessionId: string;
  readonly accessToken: string;
  readonly expiresAt: number;
  private readonly _session: AuthSession;
  private readonly _requests: AccountRequests;
  private readonly _isCurrent: () => boolean;

  private constructor(session: AuthSession, held: Session, requests: AccountRequests) {
    this.sessionId = held.sessionId;
    this.accessToken = held.accessToken;
    this.expiresAt = held.expiresAt;
    this._session = session;
    this._requests = requests;
    // Watching starts in the same synchronous run in which `create` copies the credentials, so
    // both speak of the same session.
    this._isCurrent = session.watch();
  }

  /** Nothing unless an ordinary account is signed in. */
  static create(session: AuthSession, requests: AccountRequests): PushSessionLease | undefined {
    const { sessionId, accessToken, expiresAt, profile } = session;
    if (!session.hasAccount || !sessionId || accessToken === undefined || expiresAt === undefined)
      return undefined;
    return new PushSessionLease(session, { sessionId, accessToken, expiresAt, profile }, requests);
  }

  /**
   * The checks run before anything is sent, and their failures arrive as a rejected promise. The
   * registration id goes out as `request_id` and later names the registration in the path of
   * `revoke`, so the caller has to keep it.
   */
  async register(target: string, registrationId: string): Promise<JsonObject> {
    validateRegistration(registrationId);
    if (!/^[A-Za-z0-9_-]{16,128}$/.test(target)) throw new AuthFailure(400, 'شناسه دستگاه معتبر نیست.');
    if (!this._isCurrent()) throw new AuthFailure(409, 'نشست تغییر کرده است.');
    return this._send('POST', '/push/installations', {
      request_id: registrationId,
      provider: 'fcm',
      target_kind: 'fid',
      target,
      platform: 'android',
    });
  }

  async revoke(registrationId: string): Promise<void> {
    validateRegistration(registrationId);
    // The instant of expiry already counts as expired: with both at 1000, nothing is sent and the
    // call ends quietly.
    if (this.expiresAt <= this._session.clock.now()) return;
    try {
      await this._send('DELETE', `/push/installations/${registrationId}`);
    } catch (error) {
      // The lease has ended, or the registration: nobody hears from it any more.
      if (!hasStatus(error, 401, 404)) throw error;
    }
  }

  private _send(method: string, path: string, body?: JsonObject): Promise<JsonObject> {
    // The header is set by hand because the session signed in by now may be another one, whose
    // token would not fit this lease.
    return this._requests.request(method, path, {
      authenticated: false,
      body,
      extraHeaders: { Authorization: `Bearer ${this.accessToken}` },
    });
  }
}

function validateRegistration(registrationId: string): void {
  // Lower case serves the check alone; the id is sent as the caller wrote it.
  if (!isUuid(registrationId.toLowerCase())) throw new AuthFailure(400, 'شناسه اعلان معتبر نیست.');
}
