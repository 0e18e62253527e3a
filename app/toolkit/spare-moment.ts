import { nextTask } from '../base/next-task.ts';

const restMs = 200;

let movedAt = Number.NEGATIVE_INFINITY;

/** The shopper moves what is on the screen: every frame counts now. */
export function noteMovement(): void {
  movedAt = performance.now();
}

/**
 * Yields between the steps of background work: ends once the screen stands still. A shopper who never rests slows the
 * work down, but does not stop it.
 */
export async function spareMoment(longestWaitMs = 15_000): Promise<void> {
  const latest = performance.now() + longestWaitMs;
  for (;;) {
    const left = Math.min(movedAt + restMs, latest) - performance.now();
    if (left <= 0) return nextTask();
    await new Promise((resolve) => setTimeout(resolve, left));
  }
}
