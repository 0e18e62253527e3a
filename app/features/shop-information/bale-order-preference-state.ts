/*
 * Reads and changes one setting of the signed-in shopper. A change sends the wish together with
 * the token of the record it started from, and then reads the setting again whether or not that
 * went well. The record therefore comes from a reading and never from the wish itself. The session
 * noted at construction guards both ways in, and the base class calls back into the members below
 * for asking, storing and failing.
 */
import { AuthFailure } from '../../data/session/auth-failure.ts';
import { ShopReading } from '../../data/shop-reading.ts';
import type { AuthController } from '../sign-in/auth-controller.ts';
import { type OrderPreferenceRecord, readOrderPreference } from './order-preference-record.ts';

const path = '/account/order-notifications';

/** The shopper's wish for order notices in Bale. It shows the shop's word only, and serves one sign-in. */
export class BaleOrderPreferenceState extends ShopReading<OrderPreferenceRecord> {
  private readonly _auth: AuthController;
  private readonly _session: string | undefined;
  private _record: OrderPreferenceRecord | undefined;
  private _isChanging = false;
  private _notice: string | undefined;

  constructor(auth: AuthController) {
    super();
    this._auth = auth;
    this._session = auth.hasAccount ? auth.sessionIdentity : undefined;
  }

  /** The sign-in for which it was made is still the present one. */
  get isCurrent(): boolean {
    const { _auth: auth, _session: session } = this;
    // Without the first test, a state made with no account would rest on comparing undefined.
    const isSame = session !== undefined && auth.hasAccount && auth.sessionIdentity === session;
    return !this.disposed && isSame && auth.privateContextAllowed;
  }

  get record(): OrderPreferenceRecord | undefined {
    return this._record;
  }

  get busy(): boolean {
    return this._isChanging || this.loading;
  }

  get notice(): string | undefined {
    // A failed reading matters more than the outcome of an earlier change, so its error hides that
    // notice.
    return this.error ?? this._notice;
  }

  /** Asks the shop; `notice` tells meanwhile, and afterwards, why. */
  read(notice?: string): Promise<void> {
    this._notice = notice;
    return this.load();
  }

  async change(enabled: boolean): Promise<void> {
    const { _record: record } = this;
    // A second press while one is under way is dropped, not queued.
    if (!this.isCurrent || this.busy || !record || record.enabled === enabled) return;
    this.startOver(); // what was asked before does not know of it
    this._isChanging = true;
    this._notice = undefined;
    this.notifyListeners();
    let notice: string | undefined;
    try {
      const body = { enabled, draft_id: record.draftId };
      // The answer is checked and then let go: it decides the notice, while the record waits for
      // the reading below.
      readOrderPreference(await this._auth.request('PUT', path, { body }));
    } catch (error) {
      notice = noticeOf(error);
    }
    const reading = this.read(notice);
    // From here on busy rests on loading alone.
    this._isChanging = false;
    await reading;
  }

  protected get isWanted(): boolean {
    return this.isCurrent;
  }

  protected async ask(): Promise<OrderPreferenceRecord> {
    return readOrderPreference(await this._auth.request('GET', path));
  }

  protected take(record: OrderPreferenceRecord): void {
    this._record = record;
  }

  protected override miss(): void {
    // An old record would offer a switch with an outdated position and token. Without one, change
    // does nothing until a reading succeeds.
    this._record = undefined;
  }

  protected explain(): string {
    return 'وضعیت دریافت پیام مشخص نشد. دوباره بررسی کنید.';
  }
}

/**
 * A failure of another kind, such as a lost connection or an unreadable answer, leaves open
 * whether the shop took the change, so the text claims neither.
 */
function noticeOf(error: unknown): string {
  if (!(error instanceof AuthFailure)) return 'نتیجهٔ تغییر مشخص نشد. وضعیت فعلی دوباره بررسی شد.';
  return error.status === 409
    ? 'این تنظیم تغییر کرده است. وضعیت تازه را ببینید و دوباره انتخاب کنید.'
    : 'تغییر تأیید نشد. وضعیت فعلی دوباره بررسی شد.';
}
