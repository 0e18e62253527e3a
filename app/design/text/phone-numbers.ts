import { compactPhone } from '../../base/compact-phone.ts';
import { latinDigits, persianDigits } from '../../base/digits.ts';
import { allowCharacters, type TextFormatter } from '../../toolkit/controls/text-formatter.ts';

const domestic = /^0[1-9][0-9]{9}$/;
const iranInternational = /^(?:\+98|0098|98)0?([1-9][0-9]{9})$/;
/** As the shop masks numbers: «+98912***4567». */
const iranMasked = /^(?:\+98|0098)0?([1-9*•●×][0-9*•●×]{5,12})$/;
const international = /^\+[1-9][0-9]{6,14}$/;
/** The shop refuses a number with marks of direction, which a copied one has around it. */
const withoutMarks = allowCharacters(/[^\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/);

/** A number as people in Iran write it, whatever form it came in: «۰۹۱۲۳۴۵۶۷۸۹», «۰۲۱-۱۲۳۴۵۶۷۸». */
export function persianPhoneDisplay(value: string, { groupLandline = true } = {}): string {
  const compact = compactPhone(value);
  const national = nationalNumber(compact);
  if (national === undefined) {
    const masked = iranMasked.exec(compact)?.[1];
    return persianDigits(masked === undefined ? latinDigits(value) : `0${masked}`);
  }
  const isLandline = !national.startsWith('09');
  return persianDigits(
    groupLandline && isLandline ? `${national.slice(0, 3)}-${national.slice(3)}` : national,
  );
}

/** What a phone field makes of each edit: Persian digits, and a pasted «+98…» in its national form. */
export const persianPhoneInput: TextFormatter = (edit) => {
  if (edit.isComposing) return edit;
  const compact = compactPhone(edit.text);
  const national = iranInternational.test(compact) ? nationalNumber(compact) : undefined;
  if (national === undefined) return withoutMarks({ ...edit, text: persianDigits(latinDigits(edit.text)) });
  return { ...edit, text: persianDigits(national), start: national.length, end: national.length };
};

/** The address that dials a number, or nothing when it cannot be dialled. */
export function telephoneUri(phone: string, extension?: string | null): string | undefined {
  const compact = compactPhone(phone);
  const national = nationalNumber(compact);
  const number = national === undefined ? compact.replace(/^00/, '+') : `+98${national.slice(1)}`;
  if (!international.test(number)) return undefined;
  const suffix = compactPhone(extension ?? '');
  return `tel:${number}${/^[0-9]{1,8}$/.test(suffix) ? `,${suffix}` : ''}`;
}

function nationalNumber(compact: string): string | undefined {
  if (domestic.test(compact)) return compact;
  const subscriber = iranInternational.exec(compact)?.[1];
  return subscriber === undefined ? undefined : `0${subscriber}`;
}
