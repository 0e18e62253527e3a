import { useEffect, useRef, useState } from 'react';
import { afterFrame } from '../../toolkit/frames.ts';
import { useRoute } from '../../toolkit/pages/page-stack-view.tsx';

/** The page that this view belongs to has come to rest after its entrance, and was drawn so. */
export function useArrived(): boolean {
  const { isSettled } = useRoute();
  const [hasArrived, setArrived] = useState(false);
  useEffect(() => {
    if (isSettled) return afterFrame(() => setArrived(true));
  }, [isSettled]);
  return hasArrived;
}

/** The value as it was at first, for as long as the page comes in: news that arrive meanwhile would hold it up. */
export function useOnArrival<T>(value: T): T {
  const shown = useRef(value);
  if (useArrived()) shown.current = value;
  return shown.current;
}
