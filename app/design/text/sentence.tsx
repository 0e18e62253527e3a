import type { ReactNode } from 'react';
import styles from './sentence.module.css';
import { sentenceParts } from './sentence-parts.ts';

/** Splits a text at codes such as «ESP32-S3», which then stand at the odd places. */
export const hyphenatedCode = /([^\s-]\S*-\S+)/;
/** Besides codes, the words beside a dot between two pieces: no line ends or begins with it. */
const unbroken = /([^\s-]\S*-\S+|(?<!\S)\S*(?: +· +\S*)+)/;

/**
 * A Persian text as it is to be read: Latin words and signed numbers stand by themselves, so that nothing beside
 * them changes its place, and codes such as «ESP32-CAM» are not broken at their hyphens. Only what has up to
 * `longest` letters: it must fit into a line of the text at its largest, which is a page's width of body text
 * by default.
 */
export function zvSentence(text: string, longest = 16): ReactNode {
  return sentenceParts(text).map((part, place) => {
    const words = unbrokenPieces(part, longest);
    if (place % 2 === 0) return words;
    return (
      // biome-ignore lint/suspicious/noArrayIndexKey: a part is known by its place alone
      <bdi key={place} dir="ltr">
        {words}
      </bdi>
    );
  });
}

function unbrokenPieces(text: string, longest: number): ReactNode {
  const parts = text.split(unbroken);
  if (parts.length === 1) return text;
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
