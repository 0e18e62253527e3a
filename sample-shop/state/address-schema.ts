/*
 * Holds one table of countries and derives from it both the form descriptions and the check of a
 * saved address. The check builds the same book schema that describes the form and tests each
 * field against it, so a changed limit or option applies to both. The profile form is built
 * separately from the same table and takes no part in that check. Faults come back as short codes,
 * which the address books use to refuse a write.
 */
import { latinDigits } from '../../app/base/digits.ts';
import type { JsonObject } from '../../app/base/json.ts';
import { AddressLocation } from '../../app/features/addresses/address-location.ts';

interface Country {
  readonly name: string;
  /** Code and name; without any a province is written freely. */
  readonly provinces?: readonly (readonly [string, string])[];
  /** Without any a city is written freely. */
  readonly cities?: readonly string[];
  /**
   * Only makes the postcode obligatory; the stricter form for IR is tested in faultOf.
   */
  readonly needsPostcode?: boolean;
}

/**
 * An entry here is enough for a country to appear among the options and be accepted in the book.
 * The options keep the order of this table.
 */
const countries: Readonly<Record<string, Country>> = {
  IR: {
    name: 'ایران',
    needsPostcode: true,
    provinces: [
      ['EAZ', 'آذربایجان شرقی'],
      ['WAZ', 'آذربایجان غربی'],
      ['ADL', 'اردبیل'],
      ['ESF', 'اصفهان'],
      ['ABZ', 'البرز'],
      ['ILM', 'ایلام'],
      ['BHR', 'بوشهر'],
      ['THR', 'تهران'],
      ['CHB', 'چهارمحال و بختیاری'],
      ['SKH', 'خراسان جنوبی'],
      ['RKH', 'خراسان رضوی'],
      ['NKH', 'خراسان شمالی'],
      ['KHZ', 'خوزستان'],
      ['ZJN', 'زنجان'],
      ['SMN', 'سمنان'],
      ['SBN', 'سیستان و بلوچستان'],
      ['FRS', 'فارس'],
      ['GZN', 'قزوین'],
      ['QHM', 'قم'],
      ['KRD', 'کردستان'],
      ['KRN', 'کرمان'],
      ['KRH', 'کرمانشاه'],
      ['KBD', 'کهگیلویه و بویراحمد'],
      ['GLS', 'گلستان'],
      ['GIL', 'گیلان'],
      ['LRS', 'لرستان'],
      ['MZN', 'مازندران'],
      ['MKZ', 'مرکزی'],
      ['HRZ', 'هرمزگان'],
      ['HDN', 'همدان'],
      ['YZD', 'یزد'],
    ],
  },
  AE: {
    name: 'امارات متحده عربی',
    cities: ['ابوظبی', 'العین', 'دبی', 'شارجه', 'عجمان'],
  },
  TR: { name: 'ترکیه', needsPostcode: true },
};

export const ownCountry = 'IR';

/**
 * Spread first in each field, so that a field's own "required" replaces the false given here.
 */
const texts = { type: 'text', required: false } as const;
const contact: readonly JsonObject[] = [
  { ...texts, key: 'first_name', label: 'نام', required: true, max_length: 60 },
  { ...texts, key: 'last_name', label: 'نام خانوادگی', required: true, max_length: 60 },
  { ...texts, key: 'company', label: 'شرکت', max_length: 100 },
];
const reachable: readonly JsonObject[] = [
  { key: 'phone', type: 'tel', label: 'شماره تماس', required: true, max_length: 20 },
  { key: 'email', type: 'email', label: 'ایمیل', required: false, max_length: 100 },
];

/**
 * An empty list gives empty options, which the check reads as free text.
 */
function choices(pairs: readonly (readonly [string, string])[]): JsonObject[] {
  return pairs.map(([value, label]) => ({ value, label }));
}

/**
 * Built once when the module loads, so the table of countries must stand above it.
 */
const countryField: JsonObject = {
  ...texts,
  key: 'country',
  label: 'کشور',
  required: true,
  options: choices(Object.entries(countries).map(([code, { name }]) => [code, name])),
};
const streetFields: readonly JsonObject[] = [
  { ...texts, key: 'address_1', label: 'نشانی', required: true, max_length: 200 },
  { ...texts, key: 'address_2', label: 'ادامهٔ نشانی', max_length: 100 },
];

/** What the book asks of an address in a country; nothing for a country where the shop does not deliver. */
export function bookSchema(code: string): JsonObject | undefined {
  // Codes come from the address itself; without the test for an own key, a text such as
  // "constructor" would find an inherited member instead of a country.
  const country = Object.hasOwn(countries, code) ? countries[code] : undefined;
  if (!country) return undefined;
  // The defaults turn a missing list into free text. For AE the province is free and optional, the
  // city must be one of the list and the postcode may be empty; for TR province and city are free
  // but the postcode is required.
  const { provinces = [], cities = [], needsPostcode = false } = country;
  return {
    country: code,
    fields: [
      countryField,
      {
        ...texts,
        key: 'state',
        label: 'استان',
        required: provinces.length > 0,
        max_length: 60,
        options: choices(provinces),
      },
      {
        ...texts,
        key: 'city',
        label: 'شهر',
        required: true,
        max_length: 60,
        options: choices(cities.map((city) => [city, city])),
      },
      ...streetFields,
      { ...texts, key: 'postcode', label: 'کد پستی', required: needsPostcode, max_length: 20 },
    ],
    label: { label: 'نام نشانی', required: true, max_length: 60 },
  };
}

/** The fields of an address in the profile and at the checkout, for all countries at once. */
export function profileSchema(section: 'billing' | 'shipping'): JsonObject[] {
  // One form serves all countries, so it is looser on places and stricter on postcodes than the
  // book: the province is never marked required, cities have no list, and the postcode is always
  // required. Only countries with provinces get an entry in options_by_country.
  return [
    ...contact,
    countryField,
    {
      ...texts,
      key: 'state',
      label: 'استان',
      max_length: 60,
      options_by_country: Object.fromEntries(
        Object.entries(countries).flatMap(([code, { provinces }]) =>
          provinces ? [[code, choices(provinces)]] : [],
        ),
      ),
    },
    { ...texts, key: 'city', label: 'شهر', required: true, max_length: 60 },
    ...streetFields,
    { ...texts, key: 'postcode', label: 'کد پستی', required: true, max_length: 20 },
    ...(section === 'billing' ? reachable : []),
  ];
}

/** Why an address cannot be taken as it is; nothing when it can. */
export function faultOf(address: JsonObject): string | undefined {
  // A missing country becomes the text "undefined", which is no key of the table and so ends as
  // invalid_country.
  const schema = bookSchema(String(address.country));
  if (!schema) return 'invalid_country';
  // The label stands outside the schema's fields and without a key, so it is given one here to
  // pass through the same test.
  const fields = [...(schema.fields as JsonObject[]), { ...(schema.label as JsonObject), key: 'label' }];
  const isFaulty = (field: JsonObject) => !fits(field, address[String(field.key)]);
  // The digits are converted for this test only; the address keeps the postcode as it was written.
  const isWrongPostcode = address.country === 'IR' && !/^[0-9]{10}$/.test(latinDigits(`${address.postcode}`));
  // Field faults win over a bad location, so an address with both reports invalid_address.
  if (fields.some(isFaulty) || isWrongPostcode) return 'invalid_address';
  const { location = null } = address;
  return location === null || AddressLocation.fromJson(location) ? undefined : 'invalid_address_location';
}

/**
 * A value that is not a text fails even in an optional field, so callers must fill absent fields
 * with "". The length is measured before trimming.
 */
function fits({ required, max_length: longest, options }: JsonObject, value: unknown): boolean {
  if (typeof value !== 'string' || (typeof longest === 'number' && value.length > longest)) return false;
  // Blank text is settled before the options are looked at, so an optional field with a list may
  // stay empty.
  if (value.trim() === '') return required !== true;
  const known = Array.isArray(options) ? (options as JsonObject[]) : [];
  // The comparison is exact: "THR" is accepted for IR, "THR " with a space is not.
  return known.length === 0 || known.some((option) => option.value === value);
}
