import { Parser } from 'htmlparser2';
import { textForm } from './json.ts';

/**
 * The text of an HTML fragment: tags drop out without a trace, character references are decoded, spaces stay;
 * every line ends in one line feed.
 */
export function plainText(value: unknown): string {
  const html = textForm(value).replace(/\r\n?/g, '\n');
  if (!html.includes('<') && !html.includes('&')) return html;
  let text = '';
  const parser = new Parser({
    ontext(piece) {
      text += piece;
    },
  });
  parser.end(html);
  return text;
}
