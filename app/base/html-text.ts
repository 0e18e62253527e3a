import { Parser } from 'htmlparser2';
import { learnHtml } from './plain-text.ts';

/**
 * Some texts were read before the reader below was there: whoever kept them should read them again. The reader is
 * large, and the home page has no need of it.
 */
export const hasMisread = learnHtml((html) => {
  let text = '';
  const parser = new Parser({
    ontext(piece) {
      text += piece;
    },
  });
  parser.end(html);
  return text;
});
