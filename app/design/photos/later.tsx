import { type ReactNode, useEffect, useState } from 'react';

/** Shows its content after a while: what is over in a moment is not worth a drawing. Give it a key for each moment. */
export function Later({ ms, children }: { ms: number; children: ReactNode }) {
  const [isDue, setDue] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setDue(true), ms);
    return () => clearTimeout(timer);
  }, [ms]);
  return isDue ? children : null;
}
