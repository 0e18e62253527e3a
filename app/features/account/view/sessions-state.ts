import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { FormatError } from '../../../base/errors.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';

/** The devices on which the account is open. */
export class SessionsState extends ChangeNotifier {
  isCutOff = false;
  private readonly _auth: AuthController;
  private _sessions: readonly JsonObject[] | undefined;
  private _revoking: string | undefined;
  private _error: string | undefined;

  constructor(auth: AuthController) {
    super();
    this._auth = auth;
  }

  /** Nothing before the shop has told them. */
  get sessions(): readonly JsonObject[] | undefined {
    return this._sessions;
  }

  /** The one that is being ended. */
  get revoking(): string | undefined {
    return this._revoking;
  }

  get error(): string | undefined {
    return this._error;
  }

  heal(): Promise<void> {
    return this.load({ quietly: true });
  }

  /** `quietly` shows nothing of it until it has worked. */
  async load({ quietly = false } = {}): Promise<void> {
    if (!this._auth.privateContextAllowed) return;
    if (!quietly) this._error = undefined;
    this.isCutOff = false;
    this.notifyListeners();
    try {
      const sessions = await this._auth.sessions();
      // The shopper is signed in on this very device.
      if (sessions.length === 0) throw new FormatError('Expected this device among the sessions');
      this._sessions = sessions;
      this._error = undefined;
    } catch (error) {
      this.isCutOff = isPassing(error);
      this._fail(error, 'دریافت نشست‌ها انجام نشد.');
    }
    this.notifyListeners();
  }

  /** Signs a device out, this one or another; true when that is done. */
  async revoke(session: JsonObject): Promise<boolean> {
    if (this._revoking !== undefined) return false;
    const sessionId = textForm(session.id);
    this._revoking = sessionId;
    this.notifyListeners();
    try {
      await this._auth.logout({ sessionId });
      return true;
    } catch (error) {
      // Only the answer may have been lost, or that device has signed out by itself.
      if (await this._hasEnded(sessionId)) return true;
      // The list comes back by itself: from there the shopper tries again.
      this.isCutOff = isPassing(error);
      this._fail(error, 'خروج دستگاه انجام نشد.');
      return false;
    } finally {
      this._revoking = undefined;
      this.notifyListeners();
    }
  }

  private async _hasEnded(sessionId: string): Promise<boolean> {
    const sessions = await this._auth.sessions().catch(() => []);
    return sessions.length > 0 && !sessions.some(({ id }) => textForm(id) === sessionId);
  }

  private _fail(error: unknown, message: string): void {
    this._error = error instanceof AuthFailure ? error.message : message;
  }
}
