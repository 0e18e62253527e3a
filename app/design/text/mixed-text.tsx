import { type CSSProperties, Fragment } from 'react';
import styles from './mixed-text.module.css';
import { latinWords, mixedTextRuns } from './mixed-text-runs.ts';
import { hyphenatedCode } from './sentence.tsx';

/** Codes up to this length are shorter than any line; `ZvProductName` lets longer ones break where it counts lines. */
const shortCode = 10;

/** A Persian text whose Latin words are drawn in a Latin face, without any say in the height of the lines. */
export function zvMixedTextSpan(text: string, { latinFontFamily }: { latinFontFamily?: string } = {}) {
  const family: CSSProperties | undefined = latinFontFamily ? { fontFamily: latinFontFamily } : undefined;
  const latin = { className: styles.latin, style: family };
  return mixedTextRuns(text).map((run, index) => {
    if (!run.isLatin) return run.text;
    const words = latinWords(run.text);
    const parts = words.split(hyphenatedCode);
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a run is known by its place alone
      <Fragment key={index}>
        {parts.length === 1 ? (
          <bdi dir="ltr" {...latin}>
            {words}
          </bdi>
        ) : (
          <bdi dir="ltr">
            {parts.map((part, place) =>
              place % 2 === 1 ? (
                // biome-ignore lint/suspicious/noArrayIndexKey: so is a part
                <span key={place} className={styles.code} data-long={part.length > shortCode || undefined}>
                  <span {...latin}>{part}</span>
                </span>
              ) : (
                part !== '' && (
                  // biome-ignore lint/suspicious/noArrayIndexKey: and this one
                  <span key={place} {...latin}>
                    {part}
                  </span>
                )
              ),
            )}
          </bdi>
        )}
        {run.text.slice(words.length)}
      </Fragment>
    );
  });
}
