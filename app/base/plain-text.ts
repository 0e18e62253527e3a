import { textForm } from './json.ts';

/** The character references that a shop's texts are full of. `html-text.ts` knows all that there are. */
const characters: Readonly<Record<string, string>> = {
  amp: '&',
  lt: '<',
  gt: '>',
  quot: '"',
  apos: "'",
  nbsp: '\u00a0',
  zwnj: '\u200c',
  zwj: '\u200d',
  lrm: '\u200e',
  rlm: '\u200f',
  ndash: '–',
  mdash: '—',
  lsquo: '‘',
  rsquo: '’',
  ldquo: '“',
  rdquo: '”',
  laquo: '«',
  raquo: '»',
  hellip: '…',
  bull: '•',
  middot: '·',
  times: '×',
  deg: '°',
  plusmn: '±',
  micro: 'µ',
  Omega: 'Ω',
  reg: '®',
  trade: '™',
  copy: '©',
};

/**
 * A whole tag, the beginning of any other markup, or a character reference. Elements whose content is no text like any
 * other need the reader that knows everything.
 */
const markup =
  /<\/?(?!(?:script|style|title|textarea|xmp|iframe|noembed|noframes|noscript|plaintext|svg|math|template)\b)[a-z][a-z0-9]*(?:\s(?:[^"'<>]|"[^"]*"|'[^']*')*)?\/?>|<[a-z/!?]|&(?:#([0-9]+);|#x([0-9a-f]+);|([a-z][a-z0-9]*);|(?=[#a-z]))/gi;

let readAnything: ((html: string) => string) | undefined;
let hasGuessed = false;

/** Lazy loading of the HTML parser, for texts that are out of the ordinary. True when some were read without it. */
export function learnHtml(read: (html: string) => string): boolean {
  readAnything = read;
  return hasGuessed;
}

/**
 * The text of an HTML fragment: tags drop out without a trace, character references are decoded, spaces stay;
 * every line ends in one line feed.
 */
export function plainText(value: unknown): string {
  const html = textForm(value).replace(/\r\n?/g, '\n');
  if (!html.includes('<') && !html.includes('&')) return html;
  let isOrdinary = true;
  const text = html.replace(markup, (written: string, decimal?: string, hex?: string, name = '') => {
    if (written.endsWith('>')) return '';
    const code = Number.parseInt(decimal ?? hex ?? '', decimal ? 10 : 16);
    const character = isPlain(code) ? String.fromCodePoint(code) : characters[name];
    if (character === undefined) isOrdinary = false;
    return character ?? written;
  });
  if (isOrdinary) return text;
  if (readAnything) return readAnything(html);
  hasGuessed = true;
  return text;
}

/** Stands for the character of that number, and not for another one. */
function isPlain(code: number): boolean {
  const isControl = code < 0x20 || (code >= 0x7f && code < 0xa0);
  return !isControl && (code < 0xd800 || (code >= 0xe000 && code <= 0x10ffff));
}
