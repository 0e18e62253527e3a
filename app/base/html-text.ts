import { Parser } from 'htmlparser2';
import { learnHtml } from './plain-text.ts';

/**
 * Loads the HTML parser, which is large, and not needed by the home page. True when texts were read without it before:
 * whoever kept them should read them again.
 */
export const hasMisread = learnHtml((html) => {
  let text = '';
  const parser = new Parser({
    ontext(piece) {
      text += piece;
    },
  });
  // A tag that never ends is no text, but the parser takes the first letters of some for it.
  const lastEnd = html.lastIndexOf('>') + 1;
  const unended = html.slice(lastEnd).search(/<(?:[a-z]|\/.)/is);
  parser.end(unended < 0 ? html : html.slice(0, lastEnd + unended));
  return text;
});
