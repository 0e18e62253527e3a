import { type ReactNode, useEffect, useState } from 'react';
import { spareMoment } from '../../toolkit/spare-moment.ts';

/** Delays its content: what is over in a moment is not worth a drawing. Give it a key for each moment. */
export function Later({ ms, children }: { ms: number; children: ReactNode }) {
  const [isDue, setDue] = useState(ms === 0);
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), ms);
    return () => clearTimeout(timer);
  }, [ms]);
  return isDue ? children : null;
}

/** Whoever flings a list past a photo does not read what is said of it. */
const longestFlightMs = 1000;

/**
 * Whether the view has waited for so long already, and stands still to tell; for something else than `what` it begins
 * anew.
 */
export function useLate(isWaiting: boolean, ms: number, what: unknown): boolean {
  const [late, setLate] = useState<{ readonly what: unknown }>();
  useEffect(() => {
    if (!isWaiting) return;
    let isOver = false;
    const timer = setTimeout(async () => {
      await spareMoment(longestFlightMs);
      if (!isOver) setLate({ what });
    }, ms);
    return () => {
      isOver = true;
      clearTimeout(timer);
    };
  }, [isWaiting, ms, what]);
  return isWaiting && late?.what === what;
}
