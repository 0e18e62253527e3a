import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { type Clock, systemClock, type Timer } from '../../../base/clock.ts';
import { latinDigits } from '../../../base/digits.ts';
import { NotStored } from '../../../data/not-stored.ts';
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

interface Entry {
  readonly text: string;
  /** The day from which a rate applies; empty for a title. */
  readonly date: string;
}

/** Seconds until the shop is asked by itself what became of an edit; later only the administrator asks. */
const recheckAfter = [1, 3, 6];

/**
 * Reads a title or a rate, takes a new one, has it confirmed and writes it. It always starts from what the shop has
 * now: whatever went wrong, the value is read again first, or the edit under way is asked for. What was typed stays.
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
  /** The shop was asked before, whatever came of it. */
  private _wasAsked = false;
  private _message: string | undefined;
  /** What the shop had when it was read last. */
  private _present: Entry | undefined;
  private _hasChanged = false;
  private _isCutOff = true;
  /** The last word had been given when the shop got out of reach. */
  private _wasReviewed = false;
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

  /** The value could not be read, or holds no longer: not while it is on its way for the first time. */
  get readsAgain(): boolean {
    return this._needsLoad && this._wasAsked;
  }

  get message(): string | undefined {
    return this._message;
  }

  /** Nothing was read yet, or the shop was out of reach; or the right that is asked for anew was. */
  get isCutOff(): boolean {
    return this._isCutOff;
  }

  /** Somebody else has changed the value since the entry was begun. */
  get hasChanged(): boolean {
    return this._hasChanged;
  }

  get loadedTitle(): string | undefined {
    return this._loadedTitle?.title;
  }

  get loadedRate(): StoreRate | undefined {
    return this._loadedRates?.rates.find(({ code }) => code === this.value.code);
  }

  /** The same sign-in still has the right to this. */
  get allowed(): boolean {
    return this._isSameSession && this._options.auth.allowsNativeAdmin(capabilityFor(this.value));
  }

  /** The right is asked for anew, as after every break of the connection: the entry stays open until it is told. */
  get awaitsRight(): boolean {
    return this._isSameSession && this._options.auth.awaitsNativeAdmin(capabilityFor(this.value));
  }

  /** What was typed, as it would be written. */
  get entry(): Entry {
    return this.value.code === undefined
      ? { text: this._valueField.trim(), date: '' }
      : { text: latinDigits(this._valueField.trim()), date: latinDigits(this._dateField.trim()) };
  }

  /** The next step is not to be made without the shop. */
  get asksShop(): boolean {
    return this._needsLoad || this._checking || this._reviewed;
  }

  /** What the main button does: read, ask, show for the last word, or write. */
  proceed(): void {
    if (this.asksShop) void this.perform();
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

  /** Goes on by itself as soon as the right is there again. Gives the way to stop. */
  follow(): () => void {
    const { auth } = this._options;
    const heal = () => void this.heal();
    auth.addListener(heal);
    return () => auth.removeListener(heal);
  }

  /** Asks what could not be asked; never writes. */
  async heal(): Promise<void> {
    if (!this._isCutOff || !(this._needsLoad || this._checking)) return;
    const isRead = !this._needsLoad;
    await this._perform();
    // What was sent before the line was lost is asked for, too.
    if (!isRead && this._checking) await this._perform();
  }

  /** Reads the value, asks for the open edit, or writes. */
  async perform(): Promise<void> {
    if (!this._busy && this.allowed) this._message = undefined;
    await this._perform();
  }

  override dispose(): void {
    this._retryTimer?.cancel();
    super.dispose();
  }

  private get _isSameSession(): boolean {
    return this._options.auth.sessionIdentity === this._options.sessionId;
  }

  private get _hasOpenEdit(): boolean {
    return this.value.code !== undefined && this._options.management.adminCurrencyPending;
  }

  /** An answer still has somebody to hear it. */
  private get _isAwaited(): boolean {
    return !this.disposed && this._options.route.isActive && this.allowed;
  }

  private async _perform(): Promise<void> {
    if (this._busy || !this.allowed) return;
    this._retryTimer?.cancel();
    this._isCutOff = false;
    this._busy = true;
    this.notifyListeners();
    const { auth, route } = this._options;
    const { nativeAdminGrant: grant } = auth;
    try {
      if (this._needsLoad) await this._load();
      else if (route.isCurrent) await this._write();
      if (this._message === unsettled) this._message = undefined;
    } catch (error) {
      const message = grant === auth.nativeAdminGrant ? messageOf(error) : unsettled;
      this._isCutOff = message === unsettled;
      this._wasReviewed = this._isCutOff && (this._reviewed || this._wasReviewed);
      this._goOn(this._hasOpenEdit, message);
    }
    this._busy = false;
    this._wasAsked = true;
    this.notifyListeners();
  }

  private async _load(): Promise<void> {
    const { management, route } = this._options;
    const { code, productId = 0 } = this.value;
    if (code === undefined) {
      const title = await management.readAdminTitle(productId);
      if (!this._isAwaited) return;
      const isWritten = this._loadedTitle !== undefined && this._loadedTitle.revision !== title.revision;
      this._loadedTitle = title;
      // The answer got lost, but not the new title.
      if (isWritten && title.title === this.entry.text) route.close(true);
      else this._show({ text: title.title, date: '' });
    } else {
      const rates = await management.readAdminCurrency();
      if (!this._isAwaited) return;
      this._loadedRates = rates;
      this._checking = this._hasOpenEdit;
      const { priceToman = '', effectiveDate = '' } = this.loadedRate ?? {};
      this._show({ text: String(priceToman), date: effectiveDate });
    }
    this._needsLoad = false;
  }

  /** Fills the fields, but not over what was typed: that stays, beside what somebody else has made of the value. */
  private _show(present: Entry): void {
    const { _present: before, _valueField: text, _dateField: date } = this;
    const isTyped = before !== undefined && !isSame(before, { text, date });
    const { _wasReviewed: wasReviewed } = this;
    this._wasReviewed = false;
    if (isTyped && isSame(before, present)) {
      this._reviewed ||= wasReviewed && !this._checking;
      return;
    }
    this._present = present;
    this._reviewed = false;
    if (isTyped) {
      this._hasChanged = true;
      this._message = 'مقدار فعلی در این میان تغییر کرده است. نوشتهٔ شما محفوظ است.';
      return;
    }
    this._hasChanged = false;
    this._valueField = present.text;
    this._dateField = present.date;
  }

  private async _write(): Promise<void> {
    if (this._checking) {
      this._take(await this._options.management.checkAdminCurrency());
      return;
    }
    if (!this._reviewed || !(await this._standsOnPresent())) return;
    const { management, route } = this._options;
    const { text, date } = this.entry;
    if (this.value.code !== undefined && this._loadedRates) {
      const base = this._loadedRates;
      this._take(await management.editAdminCurrency(this.value.code, Number(text), date, base));
    } else if (this._loadedTitle) {
      await management.editAdminTitle(this._loadedTitle, text);
      if (this._isAwaited) route.close(true);
    }
  }

  /** A right that was given anew wants a new reading. Where that shows the same value, the last word still holds. */
  private async _standsOnPresent(): Promise<boolean> {
    const base = this._loadedTitle ?? this._loadedRates;
    const { _present: seen } = this;
    if (!base || !seen || this._options.management.isBase(base)) return true;
    await this._load();
    return this._isAwaited && !this._checking && this._present !== undefined && isSame(seen, this._present);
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

const unsettled = 'نتیجه تأیید نشد. وضعیت موجود را بررسی کنید.';

function isSame(one: Entry, other: Entry): boolean {
  return one.text === other.text && one.date === other.date;
}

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
      return unsettled;
  }
}
