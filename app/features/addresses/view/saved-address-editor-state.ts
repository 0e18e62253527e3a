import { ChangeNotifier } from '../../../base/change-notifier.ts';
import { FormatError } from '../../../base/errors.ts';
import { type JsonObject, objectMap } from '../../../base/json.ts';
import { isPassing } from '../../../data/shop-failures.ts';
import { addressFailureMessage, isRefusedWrite } from '../address-failure.ts';
import { AddressField } from '../address-field.ts';
import type { AddressLocation } from '../address-location.ts';
import { editableKeys, type SavedAddress } from '../saved-address.ts';
import type { SavedAddressList } from '../saved-address-list.ts';
import type { SavedAddressRepository } from '../saved-address-repository.ts';
import { isOpen } from './saved-addresses-state.ts';

/** State of the address form. Nothing typed is lost to a refusal. */
export class SavedAddressEditorState extends ChangeNotifier {
  isCutOff = false;
  private readonly _repository: SavedAddressRepository;
  private readonly _address: SavedAddress | undefined;
  private _list: SavedAddressList;
  private _values: Record<string, string>;
  private _location: AddressLocation | undefined;
  private _schema: JsonObject | undefined;
  /** Asked for last, also when the shop did not answer. */
  private _country: string | undefined;
  private _busy = false;
  private _unsettled = false;
  private _error: string | undefined;
  private _edition = 0;

  /** Without an address a new one is written. */
  constructor(repository: SavedAddressRepository, list: SavedAddressList, address: SavedAddress | undefined) {
    super();
    this._repository = repository;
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
  get fields(): readonly AddressField[] {
    const { fields, label } = this._schema ?? {};
    const isEditable = ({ key }: AddressField) => editableKeys.some((known) => known === key);
    return [
      ...AddressField.listOf(fields, this._values).filter(isEditable),
      new AddressField({ key: 'label', ...objectMap(label) }, this._values),
    ];
  }

  /** Rises when the shop has answered with another country than the one that was chosen: the fields begin afresh. */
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

  get error(): string | undefined {
    return this._error;
  }

  /** Asks for the form of the country that was chosen last; `quietly` shows nothing of it until the form is there. */
  async load({ quietly = false } = {}): Promise<void> {
    const { _country: country } = this;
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

  heal(): Promise<void> {
    return this.load({ quietly: true });
  }

  change(key: string, text: string): void {
    if (key === 'country' && text !== this._values.country) {
      this._values = { ...this._values, state: '' };
      this._country = text;
      void this.load();
    } else this._values = { ...this._values, [key]: text };
  }

  /** Whether the save was accepted, with the address as the shop now has it; nothing when it was not. */
  async save(): Promise<{ readonly address: SavedAddress | undefined } | undefined> {
    if (this._busy) return undefined;
    this._busy = true;
    this._error = undefined;
    this.notifyListeners();
    try {
      return { address: await this._repository.save(this._list, this._address, this._content) };
    } catch (error) {
      this._error = addressFailureMessage(error);
      this._unsettled = await isOpen(this._repository);
      // A new address goes out with the book's new revision. A changed one keeps its own: what another device has made
      // of it is not overwritten unseen.
      if (isRefusedWrite(error)) this._list = await this._repository.list().catch(() => this._list);
      return undefined;
    } finally {
      this._busy = false;
      this.notifyListeners();
    }
  }

  private get _content(): JsonObject {
    const texts = editableKeys.flatMap((key) => {
      const text = this._values[key];
      return text === undefined ? [] : [[key, text] as const];
    });
    return { ...Object.fromEntries(texts), location: this._location?.toJson() ?? null };
  }
}
