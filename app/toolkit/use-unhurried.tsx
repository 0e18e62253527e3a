import { useEffect, useLayoutEffect, useRef, useState } from 'react';

/** What is done sooner never looks busy. */
const quickMs = 200;

/**
 * Delays a busy look: what the shop does at once would only flicker. For a moment a `busy` view keeps the `look` that
 * it had before. What must not be pressed twice is locked by `busy` itself.
 */
export function useUnhurried<T>(look: T, busy: boolean): T {
  const [isLong, setLong] = useState(false);
  const before = useRef(look);
  useLayoutEffect(() => {
    if (!busy) before.current = look;
  });
  useEffect(() => {
    if (!busy) return;
    const timer = setTimeout(() => setLong(true), quickMs);
    return () => {
      clearTimeout(timer);
      setLong(false);
    };
  }, [busy]);
  return busy && !isLong ? before.current : look;
}
