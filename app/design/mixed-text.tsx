import { Fragment } from 'react';
import { mixedTextRuns } from './mixed-text-runs.ts';

/**
 * A Persian text whose Latin words are drawn in a Latin face, without any say in the height of the lines. A
 * code that is broken at its hyphen keeps it at the end of the line.
 */
export function zvMixedTextSpan(text: string, { latinFontFamily = 'sans-serif' } = {}) {
  return mixedTextRuns(text).map((run, index) => {
    if (!run.isLatin) return run.text;
    const words = run.text.trimEnd();
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a run is known by its place alone
      <Fragment key={index}>
        <bdi dir="ltr" style={{ fontFamily: latinFontFamily, lineHeight: 0 }}>
          {words}
        </bdi>
        {run.text.slice(words.length)}
      </Fragment>
    );
  });
}
