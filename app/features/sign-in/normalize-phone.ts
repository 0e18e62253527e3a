import { latinDigits } from '../../base/digits.ts';

const separators = /[\s()\-\u061c\u200e\u200f\u2066-\u2069]/g;

/** An Iranian mobile number in the one form that the shop knows, "+989" and nine digits; nothing for any other text. */
export function normalizePhone(text: string): string | undefined {
  const phone = latinDigits(text)
    .replace(separators, '')
    .replace(/^0098/, '+98')
    .replace(/^0(?=9\d{9}$)/, '+98')
    .replace(/^(?=989\d{9}$)/, '+');
  return /^\+989\d{9}$/.test(phone) ? phone : undefined;
}
