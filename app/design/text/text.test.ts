/*
 * Checks the pure text functions with tables of input and result, without drawing anything.
 */
import { expect, test } from 'vitest';
import { mixedTextRuns } from './mixed-text-runs.ts';
import { productNameDirection } from './product-name-direction.ts';
import { textDirection } from './text-direction.ts';
import { zvTomanAmount } from './toman-amount.ts';

// Digits and signs decide nothing, so texts without a letter fall back to `rtl`. An isolate that
// is never closed hides all that follows it, while a stray closing mark has no effect. «𝐀» takes
// two UTF-16 units and counts only because the text is read by whole characters.
test.each([
  ['', 'rtl'],
  ['123', 'rtl'],
  ['۱۲۳', 'rtl'],
  ['(؟)', 'rtl'],
  ['ماژول ESP32', 'rtl'],
  ['ESP32 ماژول', 'ltr'],
  ['۴ عدد LED', 'rtl'],
  ['12V رله', 'ltr'],
  ['\u2067ABC\u2069مقاومت', 'rtl'],
  ['\u2067ABC مقاومت', 'rtl'],
  ['\u2069ABC', 'ltr'],
  ['\u200eماژول', 'ltr'],
  ['\u061cESP', 'rtl'],
  ['𝐀 ماژول', 'ltr'],
])('the name «%s» is laid out %s', (name, direction) => {
  expect(productNameDirection(name)).toBe(direction);
});

// Persian digits belong to the Arabic script but are no letters, so «-۴۰» stays `ltr`.
test.each([
  ['ESP32 دو هسته‌ای', 'rtl'],
  ['-40 °C', 'ltr'],
  ['-۴۰', 'ltr'],
])('the value «%s» is read %s', (value, direction) => {
  expect(textDirection(value)).toBe(direction);
});

test.each([
  ['', []],
  ['ماژول ESP32 DevKit برد', ['ماژول ', 'ESP32 DevKit *', 'برد']],
  ['2N2222 ترانزیستور', ['2N2222 *', 'ترانزیستور']],
  ['5V', ['5V*']],
  ['ولتاژ 3.3V', ['ولتاژ 3.', '3V*']],
  ['12 عدد', ['12 عدد']],
  ['AB-12/C.D+E_F', ['AB-12/C.D+E_F*']],
  ['Wi\u2011Fi', ['Wi*', '\u2011', 'Fi*']],
  ['A12é3B', ['A12*', 'é', '3B*']],
])('Latin words of «%s»', (text, runs) => {
  // A star marks the Latin runs, so that one list of strings shows both the cuts and the kind of
  // each run.
  expect(mixedTextRuns(text).map((run) => run.text + (run.isLatin ? '*' : ''))).toEqual(runs);
});

// The unit includes the space before it: «تومان» alone does not match, and « تومان» leaves no
// digit.
test.each([
  ['۱٬۲۵۰٬۰۰۰ تومان', 'IRT', '۱٬۲۵۰٬۰۰۰'],
  ['از ۱٬۲۵۰٬۰۰۰ تومان', 'IRT', 'از ۱٬۲۵۰٬۰۰۰'],
  ['١٢ تومان', 'IRT', '١٢'],
  ['۱۲٬۵۰۰ تومان', 'IRR', undefined],
  [' تومان', 'IRT', undefined],
  ['تومان', 'IRT', undefined],
  ['مشاهده جزئیات', 'IRT', undefined],
])('the Toman amount of «%s» in %s', (text, currency, amount) => {
  expect(zvTomanAmount(text, currency)).toBe(amount);
});
