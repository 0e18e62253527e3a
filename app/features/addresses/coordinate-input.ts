import { latinDigits } from '../../base/digits.ts';
import { parseDecimal } from '../../base/json.ts';

/** The number that a typed coordinate means, in Persian or Latin digits. A comma is no decimal sign. */
export function coordinateInput(text: string): number | undefined {
  return parseDecimal(latinDigits(text.trim().replaceAll('٫', '.')));
}
