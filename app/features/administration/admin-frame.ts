import type { JsonObject } from '../../base/json.ts';
import { type AdminCapability, type CheckTicket, isFresh } from '../../data/session/native-account-access.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { adminFailure, adminFailureOf } from './admin-failure.ts';

/** The permission check that lets somebody administer. Another check is another grant. */
export type AdminGrant = CheckTicket;

interface AdminRequestOptions {
  /** Its "request_id" is the idempotency key. */
  readonly body?: JsonObject & { readonly request_id: string };
  /** The one status that counts; 200 when not given. */
  readonly expected?: number;
  /** Optimistic locking: the state that the write starts from. The shop refuses it when there is a newer one. */
  readonly revision?: string;
}

/**
 * Sends the requests of administrators. The grant is checked again after every wait, and answers from a cache are
 * refused.
 */
export class AdminFrame {
  private readonly _auth: AuthController;

  constructor(auth: AuthController) {
    this._auth = auth;
  }

  /** The grant that holds now; fails with 403 for who may not administer this. */
  adminGrant(capability: AdminCapability): AdminGrant {
    const { nativeAdminGrant: grant, disposed } = this._auth;
    if (disposed || !grant || !this._auth.allowsNativeAdmin(capability)) throw adminFailure(403);
    return grant;
  }

  /** Fails with 403 unless the same grant still holds. */
  stillAdmin(grant: AdminGrant, capability: AdminCapability): void {
    if (this.adminGrant(capability) !== grant) throw adminFailure(403);
  }

  /** One request to the shop; every failure is an `AuthFailure` as `adminFailure` lists them. */
  async adminRequest(
    grant: AdminGrant,
    capability: AdminCapability,
    method: 'GET' | 'PUT' | 'POST',
    path: string,
    { body, expected = 200, revision }: AdminRequestOptions = {},
  ): Promise<JsonObject> {
    this.stillAdmin(grant, capability);
    let fresh = false;
    try {
      const answer = await this._auth.request(method, path, {
        ...(body && { body }),
        extraHeaders: {
          'Cache-Control': 'no-cache, no-store',
          ...(revision !== undefined && { 'If-Match': `"${revision}"` }),
          ...(body && { 'Idempotency-Key': body.request_id }),
        },
        onResponse: (status, headers) => {
          fresh = status === expected && isFresh(headers);
        },
        recoverSession: false,
      });
      if (!fresh) throw adminFailure(502);
      this.stillAdmin(grant, capability);
      return answer;
    } catch (error) {
      this.stillAdmin(grant, capability);
      throw adminFailureOf(error, { mayReauthenticate: capability === 'admin_product_photos' });
    }
  }
}
