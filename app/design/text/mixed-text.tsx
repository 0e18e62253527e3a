import type { CSSProperties } from 'react';
import styles from './mixed-text.module.css';
import { mixedTextRuns } from './mixed-text-runs.ts';
import { hyphenatedCode } from './sentence.tsx';
import { sentenceParts } from './sentence-parts.ts';

/** Codes up to this length are shorter than any line; `ZvProductName` lets longer ones break where it counts lines. */
const shortCode = 10;

/** A Persian text whose Latin words are drawn in a Latin face, without any say in the height of the lines. */
export function zvMixedTextSpan(text: string, { latinFontFamily }: { latinFontFamily?: string } = {}) {
  const family: CSSProperties | undefined = latinFontFamily ? { fontFamily: latinFontFamily } : undefined;
  const latin = { className: styles.latin, style: family };
  const inFaces = (words: string) =>
    mixedTextRuns(words).map((run, place) =>
      run.isLatin ? (
        // biome-ignore lint/suspicious/noArrayIndexKey: a run is known by its place alone
        <span key={place} {...latin}>
          {run.text}
        </span>
      ) : (
        run.text
      ),
    );
  return sentenceParts(text).map((words, index) => {
    if (index % 2 === 0) return words;
    const parts = words.split(hyphenatedCode);
    const [run, ...others] = mixedTextRuns(words);
    const isOneRun = parts.length === 1 && others.length === 0;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: so are words
      <bdi key={index} dir="ltr" {...(isOneRun && run?.isLatin && latin)}>
        {isOneRun
          ? words
          : parts.map((part, place) =>
              place % 2 === 1 ? (
                // biome-ignore lint/suspicious/noArrayIndexKey: and their parts
                <span key={place} className={styles.code} data-long={part.length > shortCode || undefined}>
                  {inFaces(part)}
                </span>
              ) : (
                inFaces(part)
              ),
            )}
      </bdi>
    );
  });
}
