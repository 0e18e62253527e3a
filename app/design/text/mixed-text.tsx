import { Fragment } from 'react';
import styles from './mixed-text.module.css';
import { mixedTextRuns } from './mixed-text-runs.ts';
import { hyphenatedCode } from './sentence.tsx';

/** Codes up to this length are shorter than any line; `ZvProductName` lets longer ones break where it counts lines. */
const shortCode = 10;

/** A Persian text whose Latin words are drawn in a Latin face, without any say in the height of the lines. */
export function zvMixedTextSpan(text: string, { latinFontFamily = 'sans-serif' } = {}) {
  const latin = { fontFamily: latinFontFamily, lineHeight: 0 };
  return mixedTextRuns(text).map((run, index) => {
    if (!run.isLatin) return run.text;
    const words = run.text.trimEnd();
    const parts = words.split(hyphenatedCode);
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a run is known by its place alone
      <Fragment key={index}>
        {parts.length === 1 ? (
          <bdi dir="ltr" style={latin}>
            {words}
          </bdi>
        ) : (
          <bdi dir="ltr">
            {parts.map((part, place) => (
              <span
                // biome-ignore lint/suspicious/noArrayIndexKey: so is a part
                key={place}
                className={place % 2 === 1 ? styles.code : undefined}
                data-long={part.length > shortCode || undefined}
              >
                <span style={latin}>{part}</span>
              </span>
            ))}
          </bdi>
        )}
        {run.text.slice(words.length)}
      </Fragment>
    );
  });
}
