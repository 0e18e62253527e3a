import { textForm } from '../../base/json.ts';
import { plainText } from '../../base/plain-text.ts';

const endOfLine = /<(?:br|\/(?:p|div|li|tr|h[1-6]|pre|caption|blockquote))\b[^>]*>/gi;
const endOfCell = /<\/t[dh]>/gi;

/** The text of a description from the shop, without its looks: one line for each paragraph, row or entry. */
export function readableLines(html: unknown): string[] {
  const text = plainText(textForm(html).replace(endOfLine, '\n').replace(endOfCell, ' '));
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line !== '');
}
