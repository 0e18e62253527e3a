import type { Listenable } from '../../base/change-notifier.ts';
import { isOneOf } from '../../base/is-one-of.ts';
import type { Place } from './view-place.ts';

/**
 * An effect of being seen: `begin` runs whenever the shopper comes to see the place, and what it returns when she no
 * longer does. Returns the function that ends both.
 */
export function whileSeen(
  place: Place & Listenable,
  // biome-ignore lint/suspicious/noConfusingVoidType: as an effect
  begin: () => void | (() => void),
): () => void {
  let isSeen = false;
  let end: ReturnType<typeof begin>;
  const look = () => {
    const wasSeen = isSeen;
    isSeen = !place.offstage && isOneOf(place.applicationState, 'resumed', 'inactive');
    if (isSeen === wasSeen) return;
    if (end) end();
    end = isSeen ? begin() : undefined;
  };
  place.addListener(look);
  look();
  return () => {
    place.removeListener(look);
    if (end) end();
  };
}
