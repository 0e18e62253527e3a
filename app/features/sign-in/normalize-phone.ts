import { compactPhone } from '../../base/compact-phone.ts';

/** An Iranian mobile number in the one form that the shop knows, "+989" and nine digits; nothing for any other text. */
export function normalizePhone(text: string): string | undefined {
  const phone = compactPhone(text)
    .replace(/^0098/, '+98')
    .replace(/^0(?=9\d{9}$)/, '+98')
    .replace(/^(?=989\d{9}$)/, '+');
  return /^\+989\d{9}$/.test(phone) ? phone : undefined;
}
