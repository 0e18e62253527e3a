/*
 * Gives the push controller the signed-in account's session and a lease that can register and
 * revoke for it. The getters read the auth controller at each call, whereas a captured lease stays
 * tied to its own session, so the journal can still revoke with it after the account has changed.
 */
import { FormatError } from '../../base/errors.ts';
import type { PushSessionLease } from '../../data/session/push-session-lease.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { PushEnvelope } from './push-envelope.ts';

/** What registers one session's push messages, and ends them also after the shopper has signed out. */
export interface PushRegistrationLease {
  readonly session: string;
  readonly expiresAt: number;
  /** Answers with the id of the binding. */
  register(target: string, registrationId: string): Promise<string>;
  revoke(registrationId: string): Promise<void>;
}

/** Whose push messages come here. */
export interface PushGateway {
  readonly session: string | undefined;
  readonly expiresAt: number | undefined;
  capture(): PushRegistrationLease | undefined;
}

/** Push registrations of the signed-in ordinary account. */
export class AuthPushGateway implements PushGateway {
  private readonly _auth: AuthController;

  constructor(auth: AuthController) {
    this._auth = auth;
  }

  get session(): string | undefined {
    // Without an account both this and expiresAt are undefined, which makes the controller serve
    // nobody and retire every entry.
    return this._auth.hasAccount ? this._auth.sessionId : undefined;
  }

  get expiresAt(): number | undefined {
    return this._auth.hasAccount ? this._auth.expiresAt : undefined;
  }

  capture(): PushRegistrationLease | undefined {
    // Passes on undefined when auth has no lease to give; the controller then has nothing to keep
    // for this session.
    const lease = this._auth.createPushSessionLease();
    return lease && new AuthLease(lease);
  }
}

class AuthLease implements PushRegistrationLease {
  private readonly _lease: PushSessionLease;

  constructor(lease: PushSessionLease) {
    this._lease = lease;
  }

  get session(): string {
    return this._lease.sessionId;
  }

  get expiresAt(): number {
    return this._lease.expiresAt;
  }

  async register(target: string, registrationId: string): Promise<string> {
    const answer = await this._lease.register(target, registrationId);
    const { registration_id: id, status, binding_id: bindingId } = answer;
    // The answer must repeat the id that was sent, be active and carry a well-formed binding id.
    // Otherwise this throws, and the controller retires the journal entry, since the shop may have
    // registered it all the same.
    if (id !== registrationId || status !== 'active' || !PushEnvelope.validOpaque(bindingId))
      throw new FormatError('Invalid registration result');
    return bindingId;
  }

  revoke(registrationId: string): Promise<void> {
    return this._lease.revoke(registrationId);
  }
}
