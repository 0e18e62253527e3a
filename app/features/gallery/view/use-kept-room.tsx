import { type RefObject, useEffect, useState } from 'react';

/**
 * Whether there is room for something that may come, or has come. Once there is, it stays until nobody sees it: what
 * stands below is being read.
 */
export function useKeptRoom(isNeeded: boolean, room: RefObject<Element | null>): boolean {
  const [isKept, setKept] = useState(isNeeded);
  if (isNeeded && !isKept) setKept(true);
  useEffect(() => {
    if (isNeeded || !isKept || !room.current) return;
    const observer = new IntersectionObserver((entries) => {
      if (!entries.at(-1)?.isIntersecting) setKept(false);
    });
    observer.observe(room.current);
    return () => observer.disconnect();
  }, [isNeeded, isKept, room]);
  return isNeeded || isKept;
}
