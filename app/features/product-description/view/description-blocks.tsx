/*
 * Draws the blocks of a description in order, each kind with an element of its own. Quotes and
 * list items hold blocks again, so `Block` and `List` come back to `DescriptionBlocks`, as deep as
 * the data goes. `feedback` is handed down all the way, because a program that needs it may lie at
 * any depth.
 */
import type { ReactNode } from 'react';
import { persianDigits } from '../../../base/digits.ts';
import type { PlayFeedback } from '../../../design/haptic.ts';
import { Divider } from '../../../toolkit/controls/divider.tsx';
import type { DescriptionBlock, DescriptionList } from '../description-blocks.ts';
import { ZvCodeExample } from './code-example.tsx';
import styles from './description-blocks.module.css';
import { DescriptionTable } from './description-table.tsx';
import { RichWords } from './rich-words.tsx';

interface BlocksProps {
  readonly blocks: readonly DescriptionBlock[];
  readonly feedback: PlayFeedback;
}

export function DescriptionBlocks({ blocks, feedback }: BlocksProps) {
  return (
    <div className={styles.blocks}>
      {blocks.map((block, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a block is known by its place alone
        <Block key={place} block={block} feedback={feedback} />
      ))}
    </div>
  );
}

function Block({ block, feedback }: { block: DescriptionBlock; feedback: PlayFeedback }): ReactNode {
  // There is no default: a kind without a case would draw nothing, and as `ReactNode` admits
  // undefined, the type of the result may not give it away.
  switch (block.kind) {
    case 'paragraph':
      return (
        <div dir={block.text.direction} className={styles.paragraph}>
          <RichWords parts={block.text.parts} />
        </div>
      );
    // Levels up to 2 become h3 and those from 3 on h4, so levels 4 and 6 are told apart no more.
    case 'heading': {
      // The page's own headings stand above those of its description.
      const Heading = block.level <= 2 ? 'h3' : 'h4';
      return (
        <Heading dir={block.text.direction} className={styles.heading}>
          <RichWords parts={block.text.parts} />
        </Heading>
      );
    }
    case 'quote':
      return (
        <blockquote className={styles.quote}>
          <DescriptionBlocks blocks={block.blocks} feedback={feedback} />
        </blockquote>
      );
    case 'list':
      return <List list={block} feedback={feedback} />;
    case 'table':
      return <DescriptionTable table={block} />;
    case 'code':
      return <ZvCodeExample code={block.code} language={block.language} feedback={feedback} />;
    case 'rule':
      return (
        <div className={styles.rule}>
          <Divider />
        </div>
      );
  }
}

/**
 * The marker is a text beside the item and not the browser's own. It is counted as `start +
 * place`, so with a start of 9 the second item shows 10, in Persian digits.
 */
function List({ list: { start, items }, feedback }: { list: DescriptionList; feedback: PlayFeedback }) {
  // Only a missing start makes a list of bullets; a start of 0 is a number like others and counts
  // from there.
  const Items = start === undefined ? 'ul' : 'ol';
  return (
    // The numbers are written out, which takes the list's own away, and with them its meaning for screen readers.
    <Items role="list" className={styles.list}>
      {items.map((item, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an item is known by its place alone
        <li key={place} className={styles.item}>
          <span className={styles.marker}>
            {start === undefined ? '•' : `${persianDigits(String(start + place))}.`}
          </span>
          <DescriptionBlocks blocks={item} feedback={feedback} />
        </li>
      ))}
    </Items>
  );
}
