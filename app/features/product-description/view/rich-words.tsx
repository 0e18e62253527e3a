import type { ReactNode } from 'react';
import { zvMixedTextSpan } from '../../../design/text/mixed-text.tsx';
import { zvSentence } from '../../../design/text/sentence.tsx';
import type { RichPart } from '../rich-text.ts';
import { DescriptionLink } from './description-link.tsx';
import styles from './rich-words.module.css';

/** The words of a paragraph, with all that sets some of them apart. */
export function RichWords({ parts }: { parts: readonly RichPart[] }): ReactNode {
  // biome-ignore lint/suspicious/noArrayIndexKey: a part is known by its place alone
  return parts.map((part, place) => <RichWord key={place} part={part} />);
}

function RichWord({ part }: { part: RichPart }): ReactNode {
  switch (part.kind) {
    case 'text':
      return zvMixedTextSpan(part.text);
    case 'break':
      return <br />;
    case 'code':
      return (
        <bdi dir="ltr">
          <code className={styles.code}>{zvSentence(part.text, 14)}</code>
        </bdi>
      );
    case 'link':
      return <DescriptionLink url={part.url} label={part.label} />;
    case 'emphasis': {
      const Emphasis = part.emphasis;
      return (
        <Emphasis>
          <RichWords parts={part.parts} />
        </Emphasis>
      );
    }
  }
}
