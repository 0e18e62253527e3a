import { latinDigits } from './digits.ts';

/** What people write between the digits, and the unseen marks that phones put around a number they copy. */
const separators = /[\s()\-\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g;

/** A phone number with nothing but its signs, the digits in Latin. */
export function compactPhone(text: string): string {
  return latinDigits(text).replace(separators, '');
}
