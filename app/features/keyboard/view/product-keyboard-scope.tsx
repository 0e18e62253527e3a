/*
 * Turns PageUp and PageDown anywhere in the document into calls of the two callbacks. One listener
 * lives from mount to unmount; the effect event lets it read the current props and route without
 * being attached again.
 */
import { type ReactNode, useEffect, useEffectEvent } from 'react';
import { useRoute } from '../../../toolkit/pages/page-stack-view.tsx';
import { isPlainKey } from './plain-key.ts';

/** On a page that shows several products, the page keys lead from one to the next. */
export function ProductKeyboardScope({
  enabled,
  onPageUp,
  onPageDown,
  children,
}: {
  enabled: boolean;
  onPageUp?: (() => void) | undefined;
  onPageDown?: (() => void) | undefined;
  children: ReactNode;
}) {
  const { route } = useRoute();
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const isOurs = event.key === 'PageUp' || event.key === 'PageDown';
    // Only an explicit false stops the keys, so they also work where there is no route.
    if (!isOurs || !enabled || !isPlainKey(event) || route?.isCurrent === false) return;
    // The key is used up even if its callback is absent, so the browser does not scroll by it
    // either.
    event.preventDefault();
    if (event.key === 'PageUp') onPageUp?.();
    else onPageDown?.();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    document.addEventListener('keydown', listener);
    return () => document.removeEventListener('keydown', listener);
  }, []);
  return children;
}
