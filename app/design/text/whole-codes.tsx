import type { ReactNode } from 'react';
import styles from './whole-codes.module.css';

/** Splits a text at codes such as «ESP32-S3», which then stand at the odd places. */
export const hyphenatedCode = /([^\s-]\S*-\S+)/;

/**
 * A text in which codes such as «ESP32-CAM» are not broken at their hyphens. Only those of up to `longest`
 * letters: they must fit into a line of the text at its largest, which is a page's width of body text by default.
 */
export function zvWholeCodes(text: string, longest = 16): ReactNode {
  const parts = text.split(hyphenatedCode);
  if (parts.length === 1) return text;
  return parts.map((part, place) =>
    place % 2 === 1 && part.length <= longest ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a part is known by its place alone
      <span key={place} className={styles['code']}>
        {part}
      </span>
    ) : (
      part
    ),
  );
}
