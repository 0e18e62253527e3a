import { FormatError } from '../../../base/errors.ts';
import { type JsonObject, textForm } from '../../../base/json.ts';
import { errorMessage } from '../../../data/error-message.ts';
import { ShopReading } from '../../../data/shop-reading.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';

/** The devices on which the account is open. */
export class SessionsState extends ShopReading<readonly JsonObject[]> {
  private readonly _auth: AuthController;
  private _sessions: readonly JsonObject[] | undefined;
  private _revoking: string | undefined;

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

  /** Signs a device out, this one or another; true when that is done. Then the list is to be loaded again. */
  async revoke(session: JsonObject): Promise<boolean> {
    if (this._revoking !== undefined) return false;
    this._revoking = textForm(session.id);
    this.notifyListeners();
    try {
      await this._auth.logout({ sessionId: this._revoking });
      this.startOver(); // what was asked before still lists it
      return true;
    } catch (error) {
      this.fail(errorMessage(error, 'خروج دستگاه انجام نشد.'));
      return false;
    } finally {
      this._revoking = undefined;
      this.notifyListeners();
    }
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
    return errorMessage(error, 'دریافت نشست‌ها انجام نشد.');
  }
}
