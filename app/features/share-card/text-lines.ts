import { sentenceParts } from '../../design/text/sentence-parts.ts';

/** A piece of a line in one font. */
export interface TextPiece {
  readonly text: string;
  /** In the font of codes, and read from left to right. */
  readonly isLatin: boolean;
}

export interface TextLines {
  readonly lines: readonly (readonly TextPiece[])[];
  /** Nothing had to be left out. */
  readonly isWhole: boolean;
}

export type MeasurePiece = (piece: TextPiece) => number;

/** Line breaking: at most `maxLines` lines of a width; what is left out ends in an ellipsis. */
export function textLines(
  text: string,
  {
    width,
    maxLines,
    mixed,
    measure,
  }: {
    width: number;
    maxLines: number;
    /** Latin words have a font of their own. */
    mixed: boolean;
    measure: MeasurePiece;
  },
): TextLines {
  const fits = (pieces: readonly TextPiece[]) => widthOf(trimmed(pieces), measure) <= width;
  const words = wordsOf(text, mixed).flatMap((word) => (fits(word) ? [word] : lettersOf(word)));
  const lines: (readonly TextPiece[])[] = [];
  let line: readonly TextPiece[] = [];
  for (const [place, word] of words.entries()) {
    const longer = joined(line, word);
    if (line.length === 0 || fits(longer)) {
      line = longer;
      continue;
    }
    if (lines.length + 1 === maxLines) {
      const rest = words.slice(place).reduce(joined, line);
      return { lines: [...lines, shortened(rest, fits)], isWhole: false };
    }
    lines.push(trimmed(line));
    line = joined([], word);
  }
  return { lines: [...lines, trimmed(line)], isWhole: true };
}

export function widthOf(pieces: readonly TextPiece[], measure: MeasurePiece): number {
  return pieces.reduce((sum, piece) => sum + measure(piece), 0);
}

/** Words with the white space behind them; one can be of two fonts, as in «(ESP32)». */
function wordsOf(text: string, mixed: boolean): TextPiece[][] {
  const parts = mixed ? sentenceParts(text) : [text];
  const words: TextPiece[][] = [];
  let isOpen = false;
  for (const [place, part] of parts.entries()) {
    for (const [piece] of part.replace(/\s/g, ' ').matchAll(/[^ ]+| +/g)) {
      const isSpace = piece.startsWith(' ');
      const last = words.at(-1);
      const next = { text: piece, isLatin: place % 2 === 1 };
      if (last && (isOpen || isSpace)) last.push(next);
      else words.push([next]);
      isOpen = !isSpace;
    }
  }
  return words;
}

/** A word that no line can hold is broken anywhere. */
function lettersOf(word: readonly TextPiece[]): TextPiece[][] {
  return word.flatMap(({ text, isLatin }) => [...text].map((letter) => [{ text: letter, isLatin }]));
}

/** Neighbours of one font become one piece, so that their letters stay joined. */
function joined(line: readonly TextPiece[], word: readonly TextPiece[]): readonly TextPiece[] {
  const pieces = [...line];
  for (const piece of word) {
    const last = pieces.at(-1);
    if (last?.isLatin === piece.isLatin) {
      pieces[pieces.length - 1] = { text: last.text + piece.text, isLatin: piece.isLatin };
    } else pieces.push(piece);
  }
  return pieces;
}

function trimmed(line: readonly TextPiece[]): readonly TextPiece[] {
  const last = line.at(-1);
  if (!last) return line;
  const text = last.text.trimEnd();
  const rest = line.slice(0, -1);
  return text === '' ? rest : [...rest, { ...last, text }];
}

function shortened(
  pieces: readonly TextPiece[],
  fits: (pieces: readonly TextPiece[]) => boolean,
): readonly TextPiece[] {
  let line = pieces;
  while (line.length > 0) {
    const ended = joined(trimmed(line), [{ text: '…', isLatin: false }]);
    if (fits(ended)) return ended;
    const last = line.at(-1) as TextPiece;
    const text = [...last.text].slice(0, -1).join('');
    line = text === '' ? line.slice(0, -1) : [...line.slice(0, -1), { ...last, text }];
  }
  return [{ text: '…', isLatin: false }];
}
