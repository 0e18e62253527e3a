const persianLetter = /(?=\p{L})\p{Script=Arabic}/u;

/**
 * The direction of a sentence or value: from right to left as soon as it holds a Persian letter, though it may
 * begin with a Latin name («ESP32 دو هسته‌ای»). Anything else keeps its signs in front («-40 °C»).
 */
export function textDirection(text: string): 'rtl' | 'ltr' {
  return persianLetter.test(text) ? 'rtl' : 'ltr';
}
