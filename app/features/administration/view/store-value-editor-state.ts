import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../../base/clock.ts';
import { latinDigits } from '../../../base/digits.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { type StoreRate, StoreRates } from '../../../domain/store-rates.ts';
import type { Device } from '../../../platform/platform.ts';
import type { StackRoute } from '../../../toolkit/pages/stack-route.ts';
import type { AuthController } from '../../sign-in/auth-controller.ts';
import type { AdminCurrencyResult } from '../admin-currency.ts';
import { type AdminProductTitle, isTitle } from '../admin-product-title.ts';
import type { NativeManagement } from '../native-management.ts';
import { capabilityFor, type ManagedValue } from './managed-value.ts';

interface EditorOptions {
  readonly value: ManagedValue;
  /** The sign-in in which the editor was opened. */
  readonly sessionId: string;
  readonly auth: AuthController;
  readonly management: NativeManagement;
  readonly device: Pick<Device, 'state'>;
  readonly route: Pick<StackRoute<boolean>, 'isActive' | 'isCurrent' | 'close'>;
  readonly clock?: Clock;
}

/** Seconds until the shop is asked by itself what became of an edit; later only the administrator asks. */
const recheckAfter = [1, 3, 6];

/**
 * Reads a title or a rate, takes a new one, has it confirmed and writes it. It always starts from what the shop has
 * now: whatever went wrong, the value is read again first, or the edit under way is asked for.
 */
export class StoreValueEditorState extends ChangeNotifier {
  readonly value: ManagedValue;
  private readonly _options: EditorOptions;
  private _valueField = '';
  private _dateField = '';
  private _busy = false;
  private _reviewed = false;
  private _checking = false;
  private _needsLoad = true;
  private _message: string | undefined;
  private _loadedTitle: AdminProductTitle | undefined;
  private _loadedRates: StoreRates | undefined;
  private _retryTimer: Timer | undefined;
  private _retries = 0;

  constructor(options: EditorOptions) {
    super();
    this.value = options.value;
    this._options = options;
  }

  get valueField(): string {
    return this._valueField;
  }

  set valueField(text: string) {
    this._valueField = text;
    this.notifyListeners();
  }

  /** The day from which a rate applies. */
  get dateField(): string {
    return this._dateField;
  }

  set dateField(text: string) {
    this._dateField = text;
    this.notifyListeners();
  }

  get busy(): boolean {
    return this._busy;
  }

  /** The entry can be written, and waits for the last word. */
  get reviewed(): boolean {
    return this._reviewed;
  }

  /** An edit of the rates is open: all that can be done is to ask what became of it. */
  get checking(): boolean {
    return this._checking;
  }

  get needsLoad(): boolean {
    return this._needsLoad;
  }

  get message(): string | undefined {
    return this._message;
  }

  get loadedTitle(): string | undefined {
    return this._loadedTitle?.title;
  }

  get loadedRate(): StoreRate | undefined {
    return this._loadedRates?.rates.find(({ code }) => code === this.value.code);
  }

  /** The same sign-in still has the right to this. */
  get allowed(): boolean {
    const { auth, sessionId } = this._options;
    return auth.sessionIdentity === sessionId && auth.allowsNativeAdmin(capabilityFor(this.value));
  }

  /** What was typed, as it would be written. */
  get entry(): { readonly text: string; readonly date: string } {
    return this.value.code === undefined
      ? { text: this._valueField.trim(), date: '' }
      : { text: latinDigits(this._valueField.trim()), date: latinDigits(this._dateField.trim()) };
  }

  /** What the main button does: read, ask, show for the last word, or write. */
  proceed(): void {
    if (this._needsLoad || this._checking || this._reviewed) void this.perform();
    else this.prepare();
  }

  /** Back to the fields. */
  revise(): void {
    this._reviewed = false;
    this.notifyListeners();
  }

  prepare(): void {
    this._message = this.value.code === undefined ? this._titleFault() : this._rateFault();
    this._reviewed = this._message === undefined;
    this.notifyListeners();
  }

  /** Reads the value, asks for the open edit, or writes. */
  async perform(): Promise<void> {
    if (this._busy || !this.allowed) return;
    this._retryTimer?.cancel();
    this._busy = true;
    this._message = undefined;
    this.notifyListeners();
    try {
      if (this._needsLoad) await this._load();
      else if (this._options.route.isCurrent) await this._write();
    } catch (error) {
      this._goOn(this._hasOpenEdit, messageOf(error));
    }
    this._busy = false;
    this.notifyListeners();
  }

  override dispose(): void {
    this._retryTimer?.cancel();
    super.dispose();
  }

  private get _hasOpenEdit(): boolean {
    return this.value.code !== undefined && this._options.management.adminCurrencyPending;
  }

  /** An answer still has somebody to hear it. */
  private get _isAwaited(): boolean {
    return !this.disposed && this._options.route.isActive && this.allowed;
  }

  private async _load(): Promise<void> {
    const { management } = this._options;
    const { code, productId = 0 } = this.value;
    if (code === undefined) {
      const title = await management.readAdminTitle(productId);
      if (!this._isAwaited) return;
      this._loadedTitle = title;
      this._valueField = title.title;
    } else {
      const rates = await management.readAdminCurrency();
      if (!this._isAwaited) return;
      this._loadedRates = rates;
      this._checking = this._hasOpenEdit;
      this._valueField = String(this.loadedRate?.priceToman ?? '');
      this._dateField = this.loadedRate?.effectiveDate ?? '';
    }
    this._needsLoad = false;
    this._reviewed = false;
  }

  private async _write(): Promise<void> {
    const { management, route } = this._options;
    const { text, date } = this.entry;
    if (this.value.code === undefined) {
      if (!this._reviewed || !this._loadedTitle) return;
      await management.editAdminTitle(this._loadedTitle, text);
      if (this._isAwaited) route.close(true);
    } else if (this._checking) {
      this._take(await management.checkAdminCurrency());
    } else if (this._reviewed && this._loadedRates) {
      const base = this._loadedRates;
      this._take(await management.editAdminCurrency(this.value.code, Number(text), date, base));
    }
  }

  private _take({ outcome }: AdminCurrencyResult): void {
    if (!this._isAwaited) return;
    if (outcome === 'confirmed') {
      this._options.route.close(true);
      return;
    }
    this._goOn(outcome === 'pending' || outcome === 'unknown', outcomeMessages[outcome]);
    if (outcome === 'pending') this._recheckLater();
  }

  /** After anything but success the value must be read again, unless an edit is still open. */
  private _goOn(hasOpenEdit: boolean, message: string | undefined): void {
    this._checking = hasOpenEdit;
    this._needsLoad = !hasOpenEdit;
    this._reviewed = false;
    this._message = message;
  }

  private _recheckLater(): void {
    const seconds = recheckAfter[this._retries];
    if (seconds === undefined) return;
    this._retries++;
    const { clock = systemClock, device, route } = this._options;
    this._retryTimer = clock.after(seconds * 1000, () => {
      const isWanted = this._isAwaited && this._checking && !this._needsLoad;
      if (isWanted && device.state === 'resumed' && route.isCurrent) void this.perform();
    });
  }

  private _titleFault(): string | undefined {
    const { text } = this.entry;
    if (!isTitle(text)) return 'عنوان معتبر و بدون نشانه‌گذاری وارد کنید.';
    return text === this.loadedTitle ? 'عنوان تغییری نکرده است.' : undefined;
  }

  private _rateFault(): string | undefined {
    const { text, date } = this.entry;
    if (!/^[1-9][0-9]{0,9}$/.test(text) || !StoreRates.validDate(date)) {
      return 'مبلغ صحیح به تومان و تاریخ معتبر میلادی وارد کنید.';
    }
    const now = this.loadedRate;
    const isSame = Number(text) === now?.priceToman && date === now.effectiveDate;
    return isSame ? 'نرخ و تاریخ تغییری نکرده‌اند.' : undefined;
  }
}

const outcomeMessages = {
  pending: undefined,
  unknown: undefined,
  conflict: 'نرخ قبلی تغییر کرده است. مقدار تازه را بخوانید و دوباره تأیید کنید.',
  failed: 'تغییر ثبت نشد. ابتدا نرخ جاری را دریافت کنید.',
};

function messageOf(error: unknown): string {
  switch (error instanceof AuthFailure ? error.status : undefined) {
    case 409:
      return 'اطلاعات تغییر کرده است. نسخهٔ تازه را بخوانید و دوباره تأیید کنید.';
    case 401:
    case 403:
      return 'اجازهٔ کافی ندارید یا باید دوباره وارد شوید.';
    case 400:
      return 'مقدار واردشده معتبر نیست.';
    default:
      return 'نتیجه تأیید نشد. وضعیت موجود را بررسی کنید.';
  }
}
