import { latinDigits } from './digits.ts';

/** One spelling for letters and digits that Persian and Arabic keyboards write apart. */
export function localText(text: string): string {
  return latinDigits(text.toLowerCase().replaceAll('ي', 'ی').replaceAll('ك', 'ک'));
}
