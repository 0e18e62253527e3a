import { latinDigits } from '../../base/digits.ts';
import { intValue, isFilledObject, type JsonObject, objectList, textForm } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';
import { knownAddressField } from './known-address-fields.ts';
import { orderedAddressFields } from './ordered-address-fields.ts';

export interface AddressOption {
  readonly value: string;
  readonly label: string;
}

/** Form field of an address, with its validation rules: from the shop's schema and by the address's country. */
export class AddressField {
  readonly key: string;
  /** With another one its control begins afresh: provinces belong to their country. */
  readonly identity: string;
  readonly isIranian: boolean;
  readonly isPhone: boolean;
  readonly isEmail: boolean;
  readonly isPostcode: boolean;
  /** Street, house, floor: texts that may take several lines. */
  readonly isAddressLine: boolean;
  readonly isRequired: boolean;
  readonly label: string;
  readonly hint: string | undefined;
  /** By this name the phone knows what it can fill in. */
  readonly autofill: string | undefined;
  /** The values to choose from; without any the field is a free text. */
  readonly options: readonly AddressOption[];
  /** In characters. */
  readonly maxLength: number | undefined;
  /** What the address now holds in this field. */
  readonly value: string;

  /** `values` are those of the whole address, whose country counts as well. */
  constructor(record: JsonObject, values: Readonly<JsonObject>) {
    const country = textForm(values.country);
    const key = textForm(record.key);
    const type = textForm(record.type);
    const known = knownAddressField(key);
    this.key = key;
    this.identity = key === 'state' ? `state.${country}` : key;
    this.isIranian = country === 'IR';
    this.isPhone = type === 'tel' || known?.kind === 'phone';
    this.isEmail = type === 'email' || known?.kind === 'email';
    this.isPostcode = known?.kind === 'postcode';
    this.isAddressLine = known?.kind === 'line';
    this.isRequired = record.required === true;
    this.autofill = known?.autofill;
    const words = this.isIranian ? known?.iranianWords : undefined;
    this.label = words?.label ?? plainText(record.label ?? key);
    this.hint = words?.hint;
    this.options = optionsOf(record, country);
    const length = intValue(record.max_length);
    this.maxLength = length >= 1 ? length : undefined;
    this.value = Object.hasOwn(values, key) ? textForm(values[key]) : '';
  }

  /** The fields that the shop asks for in its schema, in the order in which an address of this country is entered. */
  static listOf(schema: unknown, values: Readonly<JsonObject>): readonly AddressField[] {
    return orderedAddressFields(schema, textForm(values.country)).map(
      (record) => new AddressField(record, values),
    );
  }

  /** What is wrong with a text in this field, in Persian; nothing when it can be sent. */
  validate(text: string): string | undefined {
    const value = text.trim();
    if (value === '') return this.isRequired ? `${this.label} را وارد کنید.` : undefined;
    if (this.isEmail && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(value)) return 'ایمیل معتبر وارد کنید.';
    if (this.isPostcode && this.isIranian && !/^[0-9]{10}$/.test(latinDigits(value))) {
      return 'کد پستی باید ۱۰ رقم باشد.';
    }
    return undefined;
  }
}

function optionsOf(record: JsonObject, country: string): readonly AddressOption[] {
  const { options_by_country: byCountry } = record;
  const options = isFilledObject(byCountry)
    ? Object.hasOwn(byCountry, country)
      ? byCountry[country]
      : undefined
    : record.options;
  return objectList(options).map(({ value, label }) => ({
    value: textForm(value),
    label: plainText(label),
  }));
}
