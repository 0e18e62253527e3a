/*
 * Covers the three uses of a phone number: shown to a reader, dialled, and edited in a field. The
 * same number comes in many spellings, so the tables pair each form with its one expected result.
 */
import { expect, test } from 'vitest';
import { persianPhoneDisplay, persianPhoneInput, telephoneUri } from './phone-numbers.ts';

// A masked number turns national only with its prefix written as +98 or 0098; with a bare 98, as
// with foreign or too short numbers, just the digits change.
test.each([
  ['+98 912 345 6789', '۰۹۱۲۳۴۵۶۷۸۹'],
  ['00989123456789', '۰۹۱۲۳۴۵۶۷۸۹'],
  ['989123456789', '۰۹۱۲۳۴۵۶۷۸۹'],
  ['+98 0912 345 6789', '۰۹۱۲۳۴۵۶۷۸۹'],
  ['۰۹۱۲ ۳۴۵ ۶۷۸۹', '۰۹۱۲۳۴۵۶۷۸۹'],
  ['\u2067+98 912 345 6789\u2069', '۰۹۱۲۳۴۵۶۷۸۹'],
  ['021 1234 5678', '۰۲۱-۱۲۳۴۵۶۷۸'],
  ['(021) 12345678', '۰۲۱-۱۲۳۴۵۶۷۸'],
  ['+98 21 1234 5678', '۰۲۱-۱۲۳۴۵۶۷۸'],
  ['+98912***4567', '۰۹۱۲***۴۵۶۷'],
  ['98912***4567', '۹۸۹۱۲***۴۵۶۷'],
  ['+44 20 7946 0958', '+۴۴ ۲۰ ۷۹۴۶ ۰۹۵۸'],
  ['0912345', '۰۹۱۲۳۴۵'],
])('«%s» is shown as «%s»', (value, shown) => {
  expect(persianPhoneDisplay(value)).toBe(shown);
});

test('a field shows a landline without its dash', () => {
  expect(persianPhoneDisplay('+98 21 1234 5678', { groupLandline: false })).toBe('۰۲۱۱۲۳۴۵۶۷۸');
});

// 02112345678 loses its 0 and gains +98. An extension that is not one to eight digits is dropped
// and the number still dials, whereas 0912345 fits no dialable form and gives undefined.
test.each([
  ['021-1234-5678', '۱۲۳', 'tel:+982112345678,123'],
  ['021-1234-5678', '123456789', 'tel:+982112345678'],
  ['021-1234-5678', '12a', 'tel:+982112345678'],
  ['+44 20 7946 0958', null, 'tel:+442079460958'],
  ['0044 20 7946 0958', undefined, 'tel:+442079460958'],
  ['0912345', '', undefined],
])('«%s» with the extension «%s» dials %s', (phone, extension, address) => {
  expect(telephoneUri(phone, extension)).toBe(address);
});

// A rewritten +98 number sends the caret to its end, 11. Otherwise the caret moves back only by
// the marks removed before it, 15 to 13, and a text being composed is left alone.
test.each([
  ['09', 1, false, '۰۹', 1],
  ['0912 345-67', 4, false, '۰۹۱۲ ۳۴۵-۶۷', 4],
  ['+989123456789', 3, false, '۰۹۱۲۳۴۵۶۷۸۹', 11],
  ['\u202a+98 912 345 6789\u202c', 18, false, '۰۹۱۲۳۴۵۶۷۸۹', 11],
  ['\u202a0912 345 6789\u202c', 15, false, '۰۹۱۲ ۳۴۵ ۶۷۸۹', 13],
  ['09', 2, true, '09', 2],
])('a phone field turns «%s» (caret %i, composing %s) into «%s»', (text, at, isComposing, shown, caret) => {
  const edit = persianPhoneInput({ text, start: at, end: at, isComposing });
  expect([edit.text, edit.start, edit.end]).toEqual([shown, caret, caret]);
});
