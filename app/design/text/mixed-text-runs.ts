export interface TextRun {
  readonly text: string;
  /** Latin words, to be drawn in a Latin face. */
  readonly isLatin: boolean;
}

const latinRun = /[A-Za-z][A-Za-z0-9_./+ -]*/g;

/** A Persian text cut into its Latin words and what stands between them, in order. */
export function mixedTextRuns(text: string): readonly TextRun[] {
  const runs: TextRun[] = [];
  let end = 0;
  for (const match of text.matchAll(latinRun)) {
    let start = match.index;
    // «2N2222» begins with its digit.
    start -= /[0-9]+$/.exec(text.slice(end, start))?.[0].length ?? 0;
    if (start > end) runs.push({ text: text.slice(end, start), isLatin: false });
    end = match.index + match[0].length;
    runs.push({ text: text.slice(start, end), isLatin: true });
  }
  if (end < text.length) runs.push({ text: text.slice(end), isLatin: false });
  return runs;
}
