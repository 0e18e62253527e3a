import type { ReactNode } from 'react';
import styles from './whole-codes.module.css';

/** Splits a text at codes such as «ESP32-S3», which then stand at the odd places. */
export const hyphenatedCode = /([^\s-]\S*-\S+)/;

/** Before the sign of a number, which would stand behind it in a Persian text: «-40 تا 85 درجه». */
const beforeSign = /(^|[^\p{L}\p{N}])(?=[-+−]\p{N})/gu;
const leftToRightMark = '\u200e';

/**
 * A text in which numbers keep their signs in front, and codes such as «ESP32-CAM» are not broken at their
 * hyphens. Only codes of up to `longest` letters: they must fit into a line of the text at its largest, which is
 * a page's width of body text by default.
 */
export function zvWholeCodes(text: string, longest = 16): ReactNode {
  const signed = text.replace(beforeSign, `$1${leftToRightMark}`);
  const parts = signed.split(hyphenatedCode);
  if (parts.length === 1) return signed;
  return parts.map((part, place) =>
    place % 2 === 1 && part.length <= longest ? (
      // biome-ignore lint/suspicious/noArrayIndexKey: a part is known by its place alone
      <span key={place} className={styles.code}>
        {part}
      </span>
    ) : (
      part
    ),
  );
}
