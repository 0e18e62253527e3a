/** Truncates a text by characters as a reader counts them (grapheme clusters): «👩‍🔧» is one. */
export function firstCharacters(text: string, most: number): string {
  if (text.length <= most) return text; // whoever has so few code units has no more characters
  const characters = new Intl.Segmenter('fa').segment(text);
  return Array.from(characters, ({ segment }) => segment)
    .slice(0, most)
    .join('');
}
