import { mixedTextRuns } from './mixed-text-runs.ts';

/** A Persian text whose Latin words are drawn in a Latin face, without any say in the height of the lines. */
export function zvMixedTextSpan(text: string, { latinFontFamily = 'sans-serif' } = {}) {
  return mixedTextRuns(text).map((run, index) =>
    run.isLatin ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a run is known by its place alone
      <span key={index} style={{ fontFamily: latinFontFamily, lineHeight: 0 }}>
        {run.text}
      </span>
    ) : (
      run.text
    ),
  );
}
