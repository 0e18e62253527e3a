import { Fragment } from 'react';
import { mixedTextRuns } from './mixed-text-runs.ts';

/** Such as «ESP32-S3»: it stays whole at the end of a line, where a longer one is broken at its hyphens. */
const shortCode = /^(?=.*-)\S{3,10}$/;

/** A Persian text whose Latin words are drawn in a Latin face, without any say in the height of the lines. */
export function zvMixedTextSpan(text: string, { latinFontFamily = 'sans-serif' } = {}) {
  return mixedTextRuns(text).map((run, index) => {
    if (!run.isLatin) return run.text;
    const words = run.text.trimEnd();
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a run is known by its place alone
      <Fragment key={index}>
        <bdi
          dir="ltr"
          style={{
            fontFamily: latinFontFamily,
            lineHeight: 0,
            display: shortCode.test(words) ? 'inline-block' : undefined,
          }}
        >
          {words}
        </bdi>
        {run.text.slice(words.length)}
      </Fragment>
    );
  });
}
