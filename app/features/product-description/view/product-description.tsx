import { plainText } from '../../../base/plain-text.ts';
import type { Uri } from '../../../base/uri.ts';
import type { PlayFeedback } from '../../../design/haptic.ts';

export interface ProductDescriptionProps {
  /** As the shop's editors write it for the web site. */
  readonly html: string;
  /** The product's own page, from which relative links lead; the shop's site when there is none. */
  readonly baseUri: Uri | undefined;
  /** Follows a link; the shopper is told when that fails. */
  readonly onOpen: (url: string) => Promise<void> | void;
  /** A link that can't be followed is shown as plain text. */
  readonly mayOpen?: (url: Uri) => boolean;
  readonly feedback: PlayFeedback;
}

/** A product's long description. @notAvailable Its tables, lists, links and sample programs are plain text. */
export function ZvProductDescription({ html }: ProductDescriptionProps) {
  return <p>{plainText(html)}</p>;
}
