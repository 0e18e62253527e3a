interface KnownAddressField {
  /** What is written there, beyond a plain text. */
  readonly kind?: 'phone' | 'email' | 'postcode' | 'line';
  /** By this name the phone knows what it can fill in. */
  readonly autofill: string;
  /** Where it comes in Iran, where an address goes from the large to the small. What has no place follows as the shop has it. */
  readonly iranianPlace?: number;
  /** What people in Iran call it, whatever the shop's general word for it is. */
  readonly iranianWords?: { readonly label: string; readonly hint: string };
}

/** Traits of address fields, by key: autofill token, kind of input, order and labels in Iran. Any other is a plain text. */
const knownAddressFields: Readonly<Record<string, KnownAddressField>> = {
  first_name: { autofill: 'given-name' },
  last_name: { autofill: 'family-name' },
  company: { autofill: 'organization' },
  phone: { autofill: 'tel', kind: 'phone' },
  email: { autofill: 'email', kind: 'email' },
  country: { autofill: 'country-name', iranianPlace: 1 },
  state: { autofill: 'address-level1', iranianPlace: 2 },
  city: { autofill: 'address-level2', iranianPlace: 3 },
  address_1: {
    autofill: 'address-line1',
    kind: 'line',
    iranianPlace: 4,
    iranianWords: { label: 'نشانی دقیق', hint: 'خیابان، کوچه و پلاک' },
  },
  address_2: {
    autofill: 'address-line2',
    kind: 'line',
    iranianPlace: 5,
    iranianWords: { label: 'طبقه و واحد', hint: 'شماره طبقه و واحد' },
  },
  postcode: {
    autofill: 'postal-code',
    kind: 'postcode',
    iranianPlace: 6,
    iranianWords: { label: 'کد پستی', hint: '۱۰ رقم' },
  },
};

export function knownAddressField(key: string): KnownAddressField | undefined {
  return Object.hasOwn(knownAddressFields, key) ? knownAddressFields[key] : undefined;
}
