import { ChangeNotifier } from '../../base/change-notifier.ts';
import { isPassing } from '../../data/passing-failure.ts';
import { AuthFailure } from '../../data/session/auth-failure.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { type OrderPreferenceRecord, readOrderPreference } from './order-preference-record.ts';

const path = '/account/order-notifications';
const changedElsewhere = 'این تنظیم تغییر کرده است. وضعیت تازه را ببینید و دوباره انتخاب کنید.';

/** The shopper's wish for order notices in Bale. It shows the shop's word only, and serves one sign-in. */
export class BaleOrderPreferenceState extends ChangeNotifier {
  isCutOff = false;
  private readonly _auth: AuthController;
  private readonly _session: string | undefined;
  private _record: OrderPreferenceRecord | undefined;
  private _busy = true;
  private _notice: string | undefined;
  /** What the shopper has chosen while the shop could not take it, and the state on which that stands. */
  private _choice: OrderPreferenceRecord | undefined;

  constructor(auth: AuthController) {
    super();
    this._auth = auth;
    this._session = auth.hasAccount ? auth.sessionIdentity : undefined;
  }

  /** The sign-in for which it was made is still the present one. */
  get isCurrent(): boolean {
    const { _auth: auth, _session: session } = this;
    const isSame = session !== undefined && auth.hasAccount && auth.sessionIdentity === session;
    return !this.disposed && isSame && auth.privateContextAllowed;
  }

  get record(): OrderPreferenceRecord | undefined {
    return this._record;
  }

  get busy(): boolean {
    return this._busy;
  }

  get notice(): string | undefined {
    return this._notice;
  }

  /** Asks the shop again, and tells it what the shopper has chosen meanwhile. */
  async heal(): Promise<void> {
    if (this._busy) return;
    await this._read();
    const { _record: record, _choice: choice } = this;
    if (!record) return;
    this._choice = undefined;
    this.isCutOff = false;
    this._notice = undefined;
    if (choice && record.enabled !== choice.enabled) {
      // Whoever has changed it elsewhere is not overruled unseen.
      if (record.draftId === choice.draftId) await this.change(choice.enabled);
      else this._notice = changedElsewhere;
    }
    this.notifyListeners();
  }

  /** Asks the shop; `notice` tells meanwhile, and afterwards, why. */
  async read(notice?: string): Promise<void> {
    if (!this.isCurrent) return;
    this._busy = true;
    this._notice = notice;
    this.notifyListeners();
    await this._read();
  }

  private async _read(): Promise<void> {
    let record: OrderPreferenceRecord | undefined;
    try {
      record = readOrderPreference(await this._auth.request('GET', path));
      this.isCutOff = this._choice !== undefined;
    } catch (error) {
      this.isCutOff = isPassing(error);
    }
    if (!this.isCurrent) return;
    this._record = record;
    if (!record) this._notice = 'وضعیت دریافت پیام مشخص نشد. دوباره بررسی کنید.';
    this._busy = false;
    this.notifyListeners();
  }

  async change(enabled: boolean): Promise<void> {
    const { _record: record } = this;
    if (!this.isCurrent || this._busy || !record || record.enabled === enabled) return;
    this._busy = true;
    this._notice = undefined;
    this.notifyListeners();
    let notice: string | undefined;
    this._choice = undefined;
    try {
      const body = { enabled, draft_id: record.draftId };
      readOrderPreference(await this._auth.request('PUT', path, { body }));
    } catch (error) {
      notice = noticeOf(error);
      if (isPassing(error)) this._choice = { ...record, enabled };
    }
    await this.read(notice);
  }
}

function noticeOf(error: unknown): string {
  if (!(error instanceof AuthFailure)) return 'نتیجهٔ تغییر مشخص نشد. وضعیت فعلی دوباره بررسی شد.';
  return error.status === 409 ? changedElsewhere : 'تغییر تأیید نشد. وضعیت فعلی دوباره بررسی شد.';
}
