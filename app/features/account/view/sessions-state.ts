import type { AppState } from '../../../app-state/app-state.ts';
import type { Recovery } from '../../../app-state/events/recovery.ts';
import { FormatError } from '../../../base/errors.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { ShopReading } from '../../../data/shop-reading.ts';
import { toldMessage } from '../../../data/told-message.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';

/** The devices on which the account is open. */
export class SessionsState extends ShopReading<readonly JsonObject[]> {
  private readonly _auth: AuthController;
  private readonly _recovery: Pick<Recovery, 'insist'>;
  private _sessions: readonly JsonObject[] | undefined;
  private _revoking: string | undefined;

  constructor({ auth, recovery }: Pick<AppState, 'auth'> & { readonly recovery: Pick<Recovery, 'insist'> }) {
    super();
    this._auth = auth;
    this._recovery = recovery;
  }

  /** Nothing before the shop has told them. */
  get sessions(): readonly JsonObject[] | undefined {
    return this._sessions;
  }

  /** The one that is being ended. */
  get revoking(): string | undefined {
    return this._revoking;
  }

  /** Signs a device out, this one or another; true when that is done. */
  async revoke(session: JsonObject): Promise<boolean> {
    if (this._revoking !== undefined) return false;
    const sessionId = textForm(session.id);
    this._revoking = sessionId;
    this.notifyListeners();
    const { sessionIdentity } = this._auth;
    const signOut = () => this._auth.logout({ sessionId });
    try {
      await signOut();
    } catch (error) {
      if (this.disposed && isPassing(error)) {
        // The page is gone, and nobody there to press again.
        const isWanted = () => this._auth.sessionIdentity === sessionIdentity;
        this._recovery.insist(signOut, isWanted).catch(() => undefined);
        return false;
      }
      // Only the answer may have been lost, or that device has signed out by itself.
      if (!(await this._hasEnded(sessionId))) {
        // The list comes back by itself: from there the shopper tries again.
        this.isCutOff = isPassing(error);
        this.fail(toldMessage(error, 'خروج دستگاه انجام نشد.'));
        return false;
      }
    } finally {
      this._revoking = undefined;
      this.notifyListeners();
    }
    const { isReading: isAsked } = this;
    this.startOver(); // what was asked before still lists it
    if (isAsked) void this.renew();
    this._sessions = this._sessions?.filter(({ id }) => textForm(id) !== sessionId);
    this.notifyListeners();
    return true;
  }

  protected get isWanted(): boolean {
    return this._auth.privateContextAllowed;
  }

  protected async ask(): Promise<readonly JsonObject[]> {
    const sessions = await this._auth.sessions();
    // The shopper is signed in on this very device.
    if (sessions.length === 0) throw new FormatError('Expected this device among the sessions');
    return sessions;
  }

  protected take(sessions: readonly JsonObject[]): void {
    this._sessions = sessions;
  }

  protected explain(error: unknown): string {
    return toldMessage(error, 'دریافت نشست‌ها انجام نشد.');
  }

  private async _hasEnded(sessionId: string): Promise<boolean> {
    const sessions = await this._auth.sessions().catch(() => []);
    return sessions.length > 0 && !sessions.some(({ id }) => textForm(id) === sessionId);
  }
}
