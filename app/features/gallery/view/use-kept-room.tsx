import { type RefObject, useEffect, useState } from 'react';

/** Avoids a layout shift: room that was made for something stays until nobody sees it. */
export function useKeptRoom(isNeeded: boolean, room: RefObject<Element | null>): boolean {
  const [isKept, setKept] = useState(isNeeded);
  if (isNeeded && !isKept) setKept(true);
  useEffect(() => {
    if (isNeeded || !isKept || !room.current) return;
    const observer = new IntersectionObserver((entries) => {
      const entry = entries.at(-1);
      if (entry && !entry.isIntersecting && isOutside(entry.boundingClientRect)) setKept(false);
    });
    observer.observe(room.current);
    return () => observer.disconnect();
  }, [isNeeded, isKept, room]);
  return isNeeded || isKept;
}

/** On a page that another one covers, and which is to be as it was left, nothing has a size. */
function isOutside({ top, right, bottom, left, height }: DOMRectReadOnly): boolean {
  if (height === 0) return false;
  return bottom <= 0 || top >= innerHeight || right <= 0 || left >= innerWidth;
}
