import { memo, useEffect, useMemo } from 'react';
import type { Uri } from '../../../base/uri.ts';
import type { PlayFeedback } from '../../../design/haptic.ts';
import { ZvCodeFont } from '../../../design/text/code-font.ts';
import { readDescription } from '../description-blocks.ts';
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
  /** Judges the links: one that can't be followed is shown as plain text. Must stay the same function. */
  readonly mayOpen?: (url: Uri) => boolean;
  readonly feedback: PlayFeedback;
}

/** A product's long description, each paragraph in the direction of its own words. */
export const ZvProductDescription = memo(function ZvProductDescription(props: ProductDescriptionProps) {
  const { html, baseUri, onOpen, mayOpen, feedback } = props;
  const page = baseUri?.toString();
  // biome-ignore lint/correctness/useExhaustiveDependencies: two readings of one address are the same page
  const { direction, blocks } = useMemo(
    () => readDescription(html, { baseUri, mayOpen }),
    [html, page, mayOpen],
  );
  const links = useMemo(() => ({ onOpen, feedback }), [onOpen, feedback]);
  useEffect(() => ZvCodeFont.registerLicense(), []);
  return (
    <LinkScope value={links}>
      <div dir={direction} className={styles.description}>
        <DescriptionBlocks blocks={blocks} feedback={feedback} />
      </div>
    </LinkScope>
  );
});
