const rightToLeftLetter = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
const letter = /\p{L}/u;

/** The direction of a product's name: that of its first letter or mark outside isolates; right to left without one. */
export function productNameDirection(text: string): 'rtl' | 'ltr' {
  let isolates = 0;
  for (const character of text) {
    if (character >= '\u2066' && character <= '\u2068') isolates++;
    else if (character === '\u2069') isolates = Math.max(0, isolates - 1);
    else if (isolates > 0) continue;
    else if (character === '\u200f' || character === '\u061c') return 'rtl';
    else if (character === '\u200e') return 'ltr';
    else if (letter.test(character)) return rightToLeftLetter.test(character) ? 'rtl' : 'ltr';
  }
  return 'rtl';
}
