import { publicBrowsingMessage } from '../../data/session/auth-failure.ts';
import type { AuthSession } from '../../data/session/auth-session.ts';

/** What all ways of signing in share: one step at a time, and the message of the last one that failed. */
export class SignInSteps {
  busy = false;
  /** In Persian, for the sign-in screens. */
  error: string | undefined;
  /** Rises when a sign-in under way is given up: late answers of its steps are dropped. */
  generation = 0;
  private readonly _session: AuthSession;

  constructor(session: AuthSession) {
    this._session = session;
  }

  /** Whether anything private may begin in this environment; says so when not. */
  beginPrivateAction(): boolean {
    const allowed = this._session.kind !== 'mini-app' && this._session.privateContextAllowed;
    return allowed || this.refuse(publicBrowsingMessage);
  }

  begin(): void {
    this.busy = true;
    this.error = undefined;
    this._session.changed();
  }

  /** Ends the step under way, with a message when it failed. */
  end(error?: string): void {
    this.busy = false;
    if (error !== undefined) this.error = error;
    this._session.changed();
  }

  /** Says why a step does not even begin. */
  refuse(error: string): false {
    this.error = error;
    this._session.changed();
    return false;
  }
}
