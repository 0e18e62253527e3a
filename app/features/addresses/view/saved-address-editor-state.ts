import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { FormatError } from '../../../base/errors.ts';
import { type JsonObject, objectMap, textForm } from '../../../base/json.ts';
import { isPassing } from '../../../data/passing-failure.ts';
import { addressFailureMessage, isRefusedWrite, isUndecided } from '../address-failure.ts';
import { AddressField } from '../address-field.ts';
import type { AddressLocation } from '../address-location.ts';
import { mergeSavedAddress } from '../merge-saved-address.ts';
import { orderedAddressFields } from '../ordered-address-fields.ts';
import { type SavedAddress, savedAddressKeys } from '../saved-address.ts';
import type { SavedAddressList } from '../saved-address-list.ts';
import type { SavedAddressRepository } from '../saved-address-repository.ts';
import { isOpen } from './saved-addresses-state.ts';

/** A field that somebody else has changed as well; the shopper's own value stands in the form. */
export interface AddressClash {
  readonly label: string;
  /** What the account now has. */
  readonly value: string;
}

const goesOnAlone = 'ارتباط با فروشگاه برقرار نشد. نشانی محفوظ است و با برگشتن ارتباط خودبه‌خود ذخیره می‌شود.';

/** One address while it is written, up to its outcome. Nothing typed is lost to a refusal. */
export class SavedAddressEditorState extends ChangeNotifier {
  isCutOff = false;
  private readonly _repository: SavedAddressRepository;
  private readonly _onSettled: (address: SavedAddress | undefined) => void;
  private _list: SavedAddressList;
  private _address: SavedAddress | undefined;
  private _values: Record<string, string>;
  private _location: AddressLocation | undefined;
  private _schema: JsonObject | undefined;
  /** Asked for last, also when the shop did not answer. */
  private _country: string | undefined;
  private _busy = false;
  private _isSaving = false;
  private _unsettled = false;
  private _error: string | undefined;
  private _notice: string | undefined;
  private _clashes: readonly AddressClash[] = [];
  private _edition = 0;

  /** `onSettled` hears of a save without an answer that has turned out well. */
  constructor(
    repository: SavedAddressRepository,
    list: SavedAddressList,
    address: SavedAddress | undefined,
    onSettled: (address: SavedAddress | undefined) => void = () => undefined,
  ) {
    super();
    this._repository = repository;
    this._onSettled = onSettled;
    this._list = list;
    this._address = address;
    this._values = address?.values ?? {};
    this._location = address?.location;
    this._country = address?.values.country;
  }

  get values(): Readonly<Record<string, string>> {
    return this._values;
  }

  get location(): AddressLocation | undefined {
    return this._location;
  }

  set location(location: AddressLocation | undefined) {
    this._location = location;
    this.notifyListeners();
  }

  /** The form can be shown. */
  get ready(): boolean {
    return this._schema !== undefined;
  }

  /** The fields of the form, the address's name last. */
  get fields(): readonly JsonObject[] {
    const { fields, label } = this._schema ?? {};
    const isKnown = ({ key }: JsonObject) => savedAddressKeys.some((known) => known === key);
    return [
      ...orderedAddressFields(fields, textForm(this._values.country)).filter(isKnown),
      { key: 'label', ...objectMap(label) },
    ];
  }

  /** Rises when the form's texts were changed by somebody else than the shopper. */
  get edition(): number {
    return this._edition;
  }

  get busy(): boolean {
    return this._busy;
  }

  /** What has become of the last save must be found out first, on the page of the book. */
  get unsettled(): boolean {
    return this._unsettled;
  }

  /** The shopper has written something that would be lost with the page. */
  get isUnsaved(): boolean {
    if (this._isSaving || this._unsettled) return false; // the save has it
    const saved = this._address;
    const isWritten = savedAddressKeys.some((key) => {
      const isGiven = !saved && key === 'country'; // by the shop
      return !isGiven && (this._values[key] ?? '') !== (saved?.values[key] ?? '');
    });
    return isWritten || this._location?.coordinates !== saved?.location?.coordinates;
  }

  get error(): string | undefined {
    return this._error;
  }

  /** What was done about a refusal. */
  get notice(): string | undefined {
    return this._notice;
  }

  get clashes(): readonly AddressClash[] {
    return this._clashes;
  }

  open(): Promise<void> {
    return this._load(this._country);
  }

  /** Asks once more for the form of the country that was chosen last. */
  retry(): Promise<void> {
    return this._load(this._country);
  }

  /** What could not be saved is on its way again; until then, as without the form, everything stays as it is. */
  async heal(): Promise<void> {
    if (!this._unsettled) {
      await this._load(this._country, { quietly: true });
      return;
    }
    const saved = await this._settle(() => this._repository.recover(), isUndecided);
    this.notifyListeners();
    if (saved && !this.disposed) this._onSettled(saved.address);
  }

  change(key: string, text: string): void {
    if (key === 'country' && text !== this._values.country) {
      this._values = { ...this._values, state: '' };
      void this._load(text);
    } else this._values = { ...this._values, [key]: text };
  }

  /** Whether the save was accepted, with the address as the shop now has it; nothing when it was not. */
  async save(): Promise<{ readonly address: SavedAddress | undefined } | undefined> {
    if (this._busy) return undefined;
    this._busy = true;
    this._isSaving = true;
    this._error = undefined;
    this._notice = undefined;
    this._clashes = [];
    this.notifyListeners();
    const save = () => this._repository.save(this._list, this._address, this._content);
    const saved = await this._settle(save, isPassing);
    this._busy = false;
    this._isSaving = false;
    this.notifyListeners();
    return saved;
  }

  /** After a failure for which `goesOn` holds, the save is settled by itself. */
  private async _settle(
    write: () => Promise<SavedAddress | undefined>,
    goesOn: (error: unknown) => boolean,
  ): Promise<{ readonly address: SavedAddress | undefined } | undefined> {
    try {
      const address = await write();
      this._unsettled = false;
      this.isCutOff = false;
      return { address };
    } catch (error) {
      this._unsettled = await isOpen(this._repository);
      this.isCutOff = this._unsettled && goesOn(error);
      this._error = this.isCutOff ? goesOnAlone : addressFailureMessage(error);
      if (isRefusedWrite(error)) await this._catchUp().catch(() => undefined); // the next refusal tries again
      return undefined;
    }
  }

  private get _content(): JsonObject {
    const texts = savedAddressKeys.flatMap((key) => {
      const text = this._values[key];
      return text === undefined ? [] : [[key, text] as const];
    });
    return { ...Object.fromEntries(texts), location: this._location?.toJson() ?? null };
  }

  private async _load(country: string | undefined, { quietly = false } = {}): Promise<void> {
    this._country = country;
    this.isCutOff = false;
    if (!quietly) {
      this._busy = true;
      this._error = undefined;
      this.notifyListeners();
    }
    try {
      const schema = await this._repository.schema(country);
      if (!Array.isArray(schema.fields) || typeof schema.country !== 'string') {
        throw new FormatError('Invalid address schema');
      }
      this._schema = schema;
      if (quietly) this._error = undefined;
      this._values = { ...this._values, country: schema.country };
      // The form still shows the country that was chosen.
      if (country !== undefined && schema.country !== country) this._edition++;
    } catch (error) {
      this._error = addressFailureMessage(error);
      this.isCutOff = isPassing(error);
      this._schema = undefined;
    }
    this._busy = false;
    this.notifyListeners();
  }

  /** After a refusal: the next save stands on what the account has now. */
  private async _catchUp(): Promise<void> {
    const list = await this._repository.list();
    const opened = this._address;
    const newest = opened && list.byId(opened.id);
    const isNews = opened ? newest?.revision !== opened.revision : list.revision !== this._list.revision;
    this._list = list;
    if (!isNews) return;
    if (!opened) {
      this._notice = 'فهرست نشانی‌ها به‌روز شد. می‌توانید دوباره ذخیره کنید.';
      return;
    }
    if (!newest) {
      this._address = undefined;
      this._notice = 'این نشانی در جای دیگری حذف شده است. با ذخیره دوباره، نشانی تازه‌ای ثبت می‌شود.';
      return;
    }
    const merged = mergeSavedAddress(opened, this, newest);
    const labels = new Map(
      this.fields.map((field) => [textForm(field.key), new AddressField(field, this._values).label]),
    );
    this._clashes = merged.conflicts.map((key) => ({
      label: key === 'location' ? 'نقطه روی نقشه' : (labels.get(key) ?? key),
      value: key === 'location' ? (newest.location?.coordinates ?? '') : this._shown(key, newest),
    }));
    this._notice =
      merged.conflicts.length > 0
        ? 'این نشانی در جای دیگری هم تغییر کرده است. نوشته شما مانده است؛ پیش از ذخیره دوباره، این موارد را ببینید:'
        : 'این نشانی در جای دیگری تغییر کرده بود؛ مقدارهای تازه گرفته شد. می‌توانید دوباره ذخیره کنید.';
    this._address = newest;
    this._values = merged.values;
    this._location = merged.location;
    this._edition++;
    if (merged.values.country === this._country) return;
    const refusal = this._error;
    await this._load(merged.values.country);
    this._error ??= refusal;
  }

  /** A value as the form shows it: provinces by their names. */
  private _shown(key: string, address: SavedAddress): string {
    const value = textForm(address.json[key]);
    const field = this.fields.find((known) => known.key === key);
    const options = field ? new AddressField(field, address.json).options : [];
    return options.find((option) => option.value === value)?.label ?? value;
  }
}
