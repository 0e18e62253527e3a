import { latinDigits } from './digits.ts';
import { parseDecimal } from './json.ts';

/** A number as a shopper writes it: "12.5" or «۱۲٫۵». A comma is no decimal sign. */
export function writtenNumber(text: string): number | undefined {
  return parseDecimal(latinDigits(text).replaceAll('٫', '.'));
}
