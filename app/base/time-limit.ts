import type { Clock } from './clock.ts';
import { TimeoutError } from './errors.ts';

/** Time-out: fails with a `TimeoutError` after `limitMs`. The work itself goes on: whoever began it ends it. */
export function within<T>(clock: Clock, limitMs: number, work: Promise<T>, message: string): Promise<T> {
  return new Promise((resolve, reject) => {
    const timer = clock.after(limitMs, () => reject(new TimeoutError(message)));
    work.then(resolve, reject).finally(() => timer.cancel());
  });
}
