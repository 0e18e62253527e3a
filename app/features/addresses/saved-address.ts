import { FormatError } from '../../base/errors.ts';
import { isInteger, type JsonObject, textForm } from '../../base/json.ts';
import { AddressLocation } from './address-location.ts';

/** Without one of these texts an address is unreadable. */
const requiredKeys = ['label', 'country', 'state', 'city', 'address_1', 'address_2', 'postcode'];

/** The fields that the form of the address book shows and sends, in this order. A new one is added here. */
export const editableKeys = [
  'label',
  'country',
  'state',
  'city',
  'address_1',
  'address_2',
  'postcode',
] as const;

/** Address of the book, parsed and validated, at one revision. */
export class SavedAddress {
  /** Everything that the shop says of it. */
  readonly json: Readonly<JsonObject>;
  readonly id: string;
  readonly revision: number;

  private constructor(json: JsonObject, id: string, revision: number) {
    this.json = Object.freeze({ ...json });
    this.id = id;
    this.revision = revision;
  }

  /** Fails for anything that is not a whole address. */
  static parse(map: JsonObject): SavedAddress {
    const id = textForm(map.id);
    const { revision, location } = map;
    const isWhole =
      /^[a-f0-9]{32}$/.test(id) &&
      isInteger(revision) &&
      revision >= 1 &&
      requiredKeys.every((key) => typeof map[key] === 'string') &&
      (location === undefined || location === null || AddressLocation.fromJson(location));
    if (!isWhole) throw new FormatError('Invalid saved address');
    return new SavedAddress(map, id, revision);
  }

  /** The name that the shopper gave it. */
  get label(): string {
    return textForm(this.json.label);
  }

  /** Where it is, in one line. */
  get summary(): string {
    return [this.json.city, this.json.address_1, this.json.address_2]
      .filter((part) => typeof part === 'string' && part.trim() !== '')
      .join('، ');
  }

  /** How others keep which address was chosen, and in which state it was seen. */
  get selection(): { readonly id: string; readonly revision: number } {
    return { id: this.id, revision: this.revision };
  }

  /** A copy of its editable texts. */
  get values(): Record<string, string> {
    return Object.fromEntries(editableKeys.map((key) => [key, textForm(this.json[key])]));
  }

  get location(): AddressLocation | undefined {
    return AddressLocation.fromJson(this.json.location);
  }
}
