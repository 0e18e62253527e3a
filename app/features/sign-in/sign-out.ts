import type { JsonObject } from '../../base/json.ts';
import { within } from '../../base/time-limit.ts';
import type { AccountRequests } from '../../data/session/account-requests.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';
import type { GoogleAccounts } from './google-accounts.ts';
import type { GooglePhoneContinuation } from './google-phone-continuation.ts';
import type { SideSignIns } from './side-sign-ins.ts';

interface SignOutOptions {
  readonly session: AuthSession;
  readonly requests: AccountRequests;
  readonly google: GooglePhoneContinuation;
  readonly sides: SideSignIns;
  readonly googleAccounts: GoogleAccounts;
}

const longestGoogleSignOut = 3000;

/** Signs out this device, whatever the shop answers, or another device of the account. */
export class SignOut {
  /** The sign-out from Google, for which the next sign-in with Google waits. Never fails. */
  googleSignOut: Promise<void> | undefined;
  private readonly _options: SignOutOptions;

  constructor(options: SignOutOptions) {
    this._options = options;
  }

  /** Whether the shop knows of it. */
  async logout(sessionId: string | undefined): Promise<boolean> {
    const { session, requests } = this._options;
    if (!session.privateContextAllowed) return false;
    const body: JsonObject = sessionId === undefined ? {} : { session_id: sessionId };
    if (sessionId !== undefined && sessionId !== session.sessionId) {
      await requests.request('POST', '/auth/logout', { body });
      return true;
    }
    const { accessToken } = session;
    const end = { mergeLogoutOperation: session.merges.unfinished?.operationId };
    const signOut = ++session.signInGeneration;
    await this._endSignIns();
    await session.forget(end).catch(() => undefined); // tried again at the end
    const told = await requests.request('POST', '/auth/logout', { body }).then(
      () => true,
      () => false,
    );
    // Somebody may have signed in while the shop was asked: that session stays.
    const isHeld = session.accessToken === accessToken || session.accessToken === undefined;
    if (session.signInGeneration === signOut && isHeld) {
      this.googleSignOut = this._signOutGoogle();
      await session.clear(end).catch((error) => {
        // A record that can't be deleted opens nothing any more, unless the shop still knows the session.
        if (!told) throw error;
      });
      await this.googleSignOut;
    }
    return told;
  }

  private async _signOutGoogle(): Promise<void> {
    const { session, googleAccounts } = this._options;
    try {
      await within(session.clock, longestGoogleSignOut, googleAccounts.signOut(), 'Google does not sign out');
    } catch {
      // At worst the phone suggests the same account next time.
    }
  }

  /** Whatever fails here must not keep the device signed in. */
  private async _endSignIns(): Promise<void> {
    const { session, google, sides } = this._options;
    sides.cancelAll();
    await google.cancel().catch(() => undefined);
    await session.merges.discardAuthority().catch(() => undefined);
  }
}
