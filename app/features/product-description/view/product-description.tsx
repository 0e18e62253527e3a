import { memo, useEffect, useMemo, useState } from 'react';
import type { Uri } from '../../../base/uri.ts';
import type { PlayFeedback } from '../../../design/haptic.ts';
import { ZvCodeFont } from '../../../design/text/code-font.ts';
import { afterFrame } from '../../../toolkit/frames.ts';
import { type DescriptionBlock, readDescription } from '../description-blocks.ts';
import { DescriptionBlocks } from './description-blocks.tsx';
import { LinkScope } from './description-link.tsx';
import styles from './product-description.module.css';

export interface ProductDescriptionProps {
  /** As the shop's editors write it for the web site. */
  readonly html: string;
  /** The product's own page, from which relative links lead; the shop's site when there is none. */
  readonly baseUri: Uri | undefined;
  /** Follows a link; the shopper is told when that fails. */
  readonly onOpen: (url: string) => Promise<void> | void;
  readonly feedback: PlayFeedback;
}

/** A product's long description, each paragraph in the direction of its own words. */
export const ZvProductDescription = memo(function ZvProductDescription(props: ProductDescriptionProps) {
  const { html, baseUri, onOpen, feedback } = props;
  const page = baseUri?.toString();
  // biome-ignore lint/correctness/useExhaustiveDependencies: two readings of one address are the same page
  const { direction, blocks } = useMemo(() => readDescription(html, { baseUri }), [html, page]);
  const stretches = useMemo(() => stretchesOf(blocks), [blocks]);
  const built = useGrowth(stretches.length);
  const links = useMemo(() => ({ onOpen, feedback }), [onOpen, feedback]);
  useEffect(() => ZvCodeFont.registerLicense(), []);
  return (
    <LinkScope value={links}>
      <div dir={direction} className={styles.description}>
        {stretches.map((stretch, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a stretch is known by its place alone
          <div key={place} className={styles.stretch}>
            {place < built && <DescriptionBlocks blocks={stretch} feedback={feedback} />}
          </div>
        ))}
      </div>
    </LinkScope>
  );
});

/** In blocks. */
const longestStretch = 24;

/** A description can be as long as a book: it is built one stretch after the other, and laid out where it is read. */
function stretchesOf(blocks: readonly DescriptionBlock[]): (readonly DescriptionBlock[])[] {
  const count = Math.ceil(blocks.length / longestStretch);
  return Array.from({ length: count }, (_, place) =>
    blocks.slice(place * longestStretch, (place + 1) * longestStretch),
  );
}

/** Grows by one with every frame, up to `end`. */
function useGrowth(end: number): number {
  const [size, setSize] = useState(1);
  useEffect(() => (size < end ? afterFrame(() => setSize(size + 1)) : undefined), [size, end]);
  return size;
}
