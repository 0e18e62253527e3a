import type { CSSProperties } from 'react';
import styles from './mixed-text.module.css';
import { hyphenatedCode } from './sentence.tsx';
import { sentenceParts } from './sentence-parts.ts';

/** Codes up to this length are shorter than any line; `ZvProductName` lets longer ones break where it counts lines. */
const shortCode = 10;

/** A Persian text whose Latin words are drawn in a Latin face, without any say in the height of the lines. */
export function zvMixedTextSpan(text: string, { latinFontFamily }: { latinFontFamily?: string } = {}) {
  const family: CSSProperties | undefined = latinFontFamily ? { fontFamily: latinFontFamily } : undefined;
  const latin = { className: styles.latin, style: family };
  return sentenceParts(text).map((words, index) => {
    if (index % 2 === 0) return words;
    const parts = words.split(hyphenatedCode);
    return parts.length === 1 ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: words are known by their place alone
      <bdi key={index} dir="ltr" {...(/[a-z]/i.test(words) && latin)}>
        {words}
      </bdi>
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: these too
      <bdi key={index} dir="ltr">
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
    );
  });
}
