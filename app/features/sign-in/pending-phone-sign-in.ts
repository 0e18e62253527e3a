import type { AuthSession } from '../../data/session/auth-session.ts';
import { type Session, sessionMembers } from '../../data/session/session-record.ts';
import type { SessionStorage } from '../../data/session/session-storage.ts';
import type { AuthController } from './auth-controller.ts';
import type { AuthDuties } from './auth-duties.ts';
import type { CandidateRules } from './candidate-sign-in.ts';

interface PendingPhoneOptions {
  readonly phone: string;
  /** The duties of the controller that holds the present session. */
  readonly source: AuthDuties;
  /** The source's own switch. */
  readonly androidSms: Pick<AuthController, 'androidSmsRetriever'>;
  /** Makes the controller on which the sign-in runs. */
  readonly createAuth: (rules: CandidateRules) => {
    readonly auth: AuthController;
    readonly duties: AuthDuties;
  };
  /** The source holds another account now. */
  readonly onReplaced: () => void;
}

/**
 * A sign-in to the account of another phone, while the present session stays open. The sessions are swapped in one
 * step at the very end: whatever fails before leaves the shopper signed in as she was.
 */
export class PendingPhoneSignIn implements CandidateRules {
  readonly phone: string;
  /** Runs the phone steps; it is not the application's own controller. */
  readonly auth: AuthController;
  private readonly _options: PendingPhoneOptions;
  private readonly _duties: AuthDuties;
  private readonly _sourceIdentity: string | undefined;
  private readonly _sourceGeneration: number;
  private _cancelled = false;
  private _committing = false;
  private _committed = false;
  /** The session that was held could not be put back. */
  private _failed = false;

  constructor(options: PendingPhoneOptions) {
    const { session } = options.source;
    this._options = options;
    this.phone = options.phone;
    this._sourceIdentity = session.identity;
    this._sourceGeneration = session.generation;
    const { auth, duties } = options.createAuth(this);
    this.auth = auth;
    this._duties = duties;
  }

  /** The session that it would replace is still the held one. */
  get sourceCurrent(): boolean {
    return !this._cancelled && this._isSourceHeld;
  }

  /** The new session is the held one now. */
  get committed(): boolean {
    return this._committed;
  }

  get androidSmsRetriever(): boolean {
    return this._options.androidSms.androidSmsRetriever;
  }

  set androidSmsRetriever(available: boolean) {
    this._options.androidSms.androidSmsRetriever = available;
  }

  /** Takes the held session's place, as long as `valid` says that this is wanted; true when it did. */
  async commit(valid: () => boolean): Promise<boolean> {
    const { session } = this._options.source;
    if (this._committing || this._committed || !this.sourceCurrent || !this.auth.signedIn) return false;
    this._committing = true;
    session.signInGeneration++; // whatever else signs in there is dropped
    try {
      await session.merges.discardAuthority();
      await session.store((storage) => this._swap(storage, valid));
    } catch {
      if (!this._cancelled && !this._failed) {
        this._duties.steps.refuse('ورود ذخیره نشد. حساب قبلی شما همچنان باز است؛ دوباره تلاش کنید.');
      }
    }
    this._committing = false;
    return this._committed;
  }

  /** Ends it; a session that has not taken the held one's place ends at the shop too. */
  cancel(): void {
    if (this._cancelled) return;
    this._cancelled = true;
    this._options.source.sides.pendingPhoneSignIns.delete(this);
    if (!this._committed) this._discard();
    this.auth.dispose();
  }

  private get _isSourceHeld(): boolean {
    const { session } = this._options.source;
    const isSame = session.identity === this._sourceIdentity && session.generation === this._sourceGeneration;
    return !session.disposed && session.signedIn && isSame;
  }

  /** Runs while no other record of the session can be written. */
  private async _swap(storage: SessionStorage, valid: () => boolean): Promise<void> {
    const wanted = () => (this.sourceCurrent && valid() ? heldSession(this._duties.session) : undefined);
    const former = wanted() && (await storage.read());
    const next = wanted();
    if (former === undefined || !next) return;
    try {
      await storage.write(JSON.stringify(sessionMembers(next)));
    } catch (error) {
      await this._putBack(storage, former);
      throw error;
    }
    if (wanted()) this._takeOver(next);
    else await this._putBack(storage, former);
  }

  private _takeOver(next: Session): void {
    const { source, onReplaced } = this._options;
    const { session, access, reauthentication, otp, registration, steps, sides } = source;
    reauthentication.cancel();
    session.generation++;
    session.take(next);
    access.bind();
    otp.forget();
    registration.reset();
    steps.error = undefined;
    this._committed = true;
    sides.pendingPhoneSignIns.delete(this);
    onReplaced();
  }

  private async _putBack(storage: SessionStorage, former: string): Promise<void> {
    try {
      await (this._isSourceHeld ? storage.write(former) : storage.clear());
    } catch {
      this._failed = true;
      const { session, steps } = this._options.source;
      steps.error = 'ذخیره امن ورود انجام نشد. برای ادامه دوباره وارد حساب شوید.';
      // The store may hold either session, so neither can be trusted. Clearing it has its turn after this step.
      session.clear().catch(() => undefined);
      this.cancel();
    }
  }

  private _discard(): void {
    const { session, unadopted } = this._duties;
    unadopted.discard(sessionMembers(session));
    session.store((storage) => storage.clear()).catch(() => undefined); // it is only memory
  }
}

function heldSession(session: AuthSession): Session | undefined {
  const { signedIn, accessToken, expiresAt, sessionId, profile } = session;
  if (!signedIn || accessToken === undefined || expiresAt === undefined || !sessionId) return undefined;
  return { accessToken, expiresAt, sessionId, profile: { ...profile } };
}
