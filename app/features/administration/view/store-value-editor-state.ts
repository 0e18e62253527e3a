import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../../base/clock.ts';
import { latinDigits } from '../../../base/digits.ts';
import { NotStored } from '../../../data/not-stored.ts';
import { AuthFailure } from '../../../data/session/auth-failure.ts';
import { isPassing } from '../../../data/shop-failures.ts';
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

interface Entry {
  readonly text: string;
  /** The day from which a rate applies; empty for a title. */
  readonly date: string;
}

/** Where an edit stands: what the main button does next. */
export type EditorStep =
  /** The value must be read first. */
  | 'read'
  | 'enter'
  /** The entry is valid, and waits for the confirmation. */
  | 'confirm'
  /** An edit of the rates is open: all that can be done is to ask what became of it. */
  | 'check';

/** Seconds until the shop is asked by itself what became of an edit; later only the administrator asks. */
const recheckAfter = [1, 3, 6];

/**
 * Reads a title or a rate, takes a new one, has it confirmed and writes it. After any failure the value is read again
 * first, or the open edit is asked for.
 */
export class StoreValueEditorState extends ChangeNotifier {
  readonly value: ManagedValue;
  private readonly _options: EditorOptions;
  private _fields: Entry = { text: '', date: '' };
  private _step: EditorStep = 'read';
  private _busy = false;
  private _message: string | undefined;
  private _isCutOff = false;
  /** What the shop had when the entry was begun. */
  private _present: Entry | undefined;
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
    return this._fields.text;
  }

  set valueField(text: string) {
    this._fields = { ...this._fields, text };
    this.notifyListeners();
  }

  /** The day from which a rate applies. */
  get dateField(): string {
    return this._fields.date;
  }

  set dateField(date: string) {
    this._fields = { ...this._fields, date };
    this.notifyListeners();
  }

  get busy(): boolean {
    return this._busy;
  }

  get step(): EditorStep {
    return this._step;
  }

  get message(): string | undefined {
    return this._message;
  }

  /** The shop was out of reach or busy when it was asked. */
  get isCutOff(): boolean {
    return this._isCutOff;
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
  get entry(): Entry {
    const text = this.valueField.trim();
    return this.value.code === undefined
      ? { text, date: '' }
      : { text: latinDigits(text), date: latinDigits(this.dateField.trim()) };
  }

  /** Checks the entry before it is shown for confirmation. */
  prepare(): void {
    this._message = this.value.code === undefined ? this._titleFault() : this._rateFault();
    this._step = this._message === undefined ? 'confirm' : 'enter';
    this.notifyListeners();
  }

  /** Back to the fields. */
  revise(): void {
    this._step = 'enter';
    this.notifyListeners();
  }

  /** What the main button does: reads the value, asks for the open edit, checks the entry, or writes it. */
  async proceed(): Promise<void> {
    if (this._step === 'enter') {
      this.prepare();
      return;
    }
    if (!this._busy && this.allowed) this._message = undefined;
    await this._perform();
  }

  /** Reads what could not be read; never writes. */
  async heal(): Promise<void> {
    if (this._isCutOff && (this._step === 'read' || this._step === 'check')) await this._perform();
  }

  override dispose(): void {
    this._retryTimer?.cancel();
    super.dispose();
  }

  private get _hasOpenEdit(): boolean {
    return this.value.code !== undefined && this._options.management.adminCurrencyPending;
  }

  /** The dialog is still open for an answer. */
  private get _isAwaited(): boolean {
    return !this.disposed && this._options.route.isActive && this.allowed;
  }

  private async _perform(): Promise<void> {
    if (this._busy || !this.allowed) return;
    this._retryTimer?.cancel();
    this._busy = true;
    this.notifyListeners();
    try {
      if (this._step === 'read') await this._load();
      else if (this._options.route.isCurrent) await this._write();
    } catch (error) {
      this._isCutOff = isPassing(error);
      this._goOn(this._hasOpenEdit, messageOf(error));
    }
    this._busy = false;
    this.notifyListeners();
  }

  private async _load(): Promise<void> {
    const { management } = this._options;
    const { code, productId = 0 } = this.value;
    if (code === undefined) {
      const title = await management.readAdminTitle(productId);
      if (!this._isAwaited) return;
      this._loadedTitle = title;
      this._show({ text: title.title, date: '' });
    } else {
      const rates = await management.readAdminCurrency();
      if (!this._isAwaited) return;
      this._loadedRates = rates;
      const { priceToman = '', effectiveDate = '' } = this.loadedRate ?? {};
      this._show({ text: String(priceToman), date: effectiveDate });
    }
    this._step = this._hasOpenEdit ? 'check' : 'enter';
    this._isCutOff = false;
    this._message = undefined;
  }

  /** Fills the fields, unless the value is still the one from which the entry was begun: then what was typed stays. */
  private _show(present: Entry): void {
    const { _present: before } = this;
    if (before?.text === present.text && before.date === present.date) return;
    this._present = present;
    this._fields = present;
  }

  private async _write(): Promise<void> {
    const { management, route } = this._options;
    const { text, date } = this.entry;
    if (this._step === 'check') this._take(await management.checkAdminCurrency());
    else if (this.value.code !== undefined && this._loadedRates) {
      const base = this._loadedRates;
      this._take(await management.editAdminCurrency(this.value.code, Number(text), date, base));
    } else if (this._loadedTitle) {
      await management.editAdminTitle(this._loadedTitle, text);
      if (this._isAwaited) route.close(true);
    }
  }

  private _take({ outcome }: AdminCurrencyResult): void {
    if (!this._isAwaited) return;
    if (outcome === 'confirmed') {
      this._options.route.close(true);
      return;
    }
    this._isCutOff = outcome === 'unknown';
    this._goOn(outcome === 'pending' || outcome === 'unknown', outcomeMessages[outcome]);
    if (outcome === 'pending') this._recheckLater();
  }

  /** After anything but success the value must be read again, unless an edit is still open. */
  private _goOn(hasOpenEdit: boolean, message: string | undefined): void {
    this._step = hasOpenEdit ? 'check' : 'read';
    this._message = message;
  }

  private _recheckLater(): void {
    const seconds = recheckAfter[this._retries];
    if (seconds === undefined) return;
    this._retries++;
    const { clock = systemClock, device, route } = this._options;
    this._retryTimer = clock.after(seconds * 1000, () => {
      const isWanted = this._isAwaited && this._step === 'check';
      if (isWanted && device.state === 'resumed' && route.isCurrent) void this.proceed();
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
  if (error instanceof NotStored) return error.message;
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
