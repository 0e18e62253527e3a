import { latinDigits } from './digits.ts';

/** Normalises a text for comparing: lower case, and one spelling for what Persian and Arabic keyboards write apart. */
export function localText(text: string): string {
  return latinDigits(text.toLowerCase().replaceAll('ي', 'ی').replaceAll('ك', 'ک'));
}
