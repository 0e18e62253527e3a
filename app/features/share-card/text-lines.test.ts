/*
 * Checks how textLines breaks mixed Persian and Latin text, with a measure that lets widths be
 * counted by hand. The helper joins the pieces of each line back into a string, so an expected
 * line shows its words and its font borders together.
 */
import { expect, test } from 'vitest';
import { textLines } from './text-lines.ts';

/** Ten points to a letter; Latin ones in "<>", and "+" behind a text that was cut. */
function write(text: string, letters: number, { maxLines = 9, mixed = true } = {}): string[] {
  const { lines, isWhole } = textLines(text, {
    width: letters * 10,
    maxLines,
    mixed,
    measure: (piece) => piece.text.length * 10,
  });
  const written = lines.map((line) =>
    line.map(({ text: piece, isLatin }) => (isLatin ? `<${piece}>` : piece)).join(''),
  );
  return isWhole ? written : [...written, '+'];
}

test.each<[string, number, string[]]>([
  ['برد ESP32 CAM نو', 40, ['برد <ESP32 CAM> نو']],
  ['برد ESP32 CAM نو', 9, ['برد <ESP32>', '<CAM> نو']],
  ['کیت (ESP32) نو', 11, ['کیت (<ESP32>)', 'نو']],
  ['Uno R3, 5 V board', 40, ['<Uno R3, 5 V board>']],
  ['برد ESP32 - قرمز', 40, ['برد <ESP32> - قرمز']],
  ['مبدل USB (Type-C) نو', 40, ['مبدل <USB (Type-C)> نو']],
  ['نو  قطعه\nنو', 8, ['نو  قطعه', 'نو']],
  ['ATMEGA328P-PU نو', 5, ['<ATMEG>', '<A328P>', '<-PU>', 'نو']],
  ['', 5, ['']],
])('"%s" in lines of %i letters', (text, letters, lines) => {
  expect(write(text, letters)).toEqual(lines);
});

test('what is left out ends in an ellipsis that still fits', () => {
  // "سه چهار…" has eight letters and "سه چها…" seven, so two letters go before the six-letter line
  // holds the ellipsis.
  expect(write('یک دو سه چهار', 6, { maxLines: 2 })).toEqual(['یک دو', 'سه چه…', '+']);
  // The ellipsis stands outside the "<>" because it is never set in the font of codes.
  expect(write('برد ESP32 CAM', 11, { maxLines: 1 })).toEqual(['برد <ESP32>…', '+']);
  expect(write('ABCDEF', 3, { maxLines: 1, mixed: false })).toEqual(['AB…', '+']);
});
