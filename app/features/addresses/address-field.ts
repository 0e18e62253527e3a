import { latinDigits } from '../../base/digits.ts';
import { intValue, isJsonObject, type JsonObject, objectList, textForm } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';

export interface AddressOption {
  readonly value: string;
  readonly label: string;
}

interface FieldWords {
  readonly label: string;
  readonly hint: string;
}

/** What people in Iran call these fields, whatever the shop's general word for them is. */
const iranianWords: Readonly<Record<string, FieldWords>> = {
  address_1: { label: 'نشانی دقیق', hint: 'خیابان، کوچه و پلاک' },
  address_2: { label: 'طبقه و واحد', hint: 'شماره طبقه و واحد' },
  postcode: { label: 'کد پستی', hint: '۱۰ رقم' },
};

/** One field of an address, as the shop describes it and as the address's country wants it. */
export class AddressField {
  readonly key: string;
  readonly isIranian: boolean;
  readonly isPhone: boolean;
  readonly isEmail: boolean;
  readonly isPostcode: boolean;
  /** Street, house, floor: texts that may take several lines. */
  readonly isAddressLine: boolean;
  readonly isRequired: boolean;
  readonly label: string;
  readonly hint: string | undefined;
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
    this.key = key;
    this.isIranian = country === 'IR';
    this.isPhone = type === 'tel' || key === 'phone';
    this.isEmail = type === 'email' || key === 'email';
    this.isPostcode = key === 'postcode';
    this.isAddressLine = key === 'address_1' || key === 'address_2';
    this.isRequired = record.required === true;
    const words = this.isIranian && Object.hasOwn(iranianWords, key) ? iranianWords[key] : undefined;
    this.label = words?.label ?? plainText(record.label ?? key);
    this.hint = words?.hint;
    this.options = optionsOf(record, country);
    const length = intValue(record.max_length);
    this.maxLength = length >= 1 ? length : undefined;
    this.value = Object.hasOwn(values, key) ? textForm(values[key]) : '';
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
  const isByCountry = isJsonObject(byCountry) && Object.keys(byCountry).length > 0;
  const options = isByCountry
    ? Object.hasOwn(byCountry, country)
      ? byCountry[country]
      : undefined
    : record.options;
  return objectList(options).map(({ value, label }) => ({
    value: textForm(value),
    label: plainText(label),
  }));
}
