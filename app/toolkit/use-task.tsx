import { useRef, useState } from 'react';

/**
 * Single flight for a button: whether its work is running, and the way to start it. A second press means the same as
 * the first, however soon it comes, and is passed over until that is done.
 */
export function useTask<Arguments extends readonly unknown[]>(
  work: (...asked: Arguments) => Promise<void>,
): [isRunning: boolean, run: (...asked: Arguments) => Promise<void>] {
  const [isRunning, setRunning] = useState(false);
  const isTaken = useRef(false); // the next press may come before the view is drawn anew
  const run = async (...asked: Arguments) => {
    if (isTaken.current) return;
    isTaken.current = true;
    setRunning(true);
    try {
      await work(...asked);
    } finally {
      isTaken.current = false;
      setRunning(false);
    }
  };
  return [isRunning, run];
}
