export interface Timer {
  cancel(): void;
  readonly active: boolean;
}

/** Time as the application sees it. Tests drive their own (see `FakeClock`). */
export interface Clock {
  /** Milliseconds since 1970; follows the shopper's settings, so it may jump. */
  now(): number;
  /** Milliseconds that never go back; only differences mean something. */
  monotonic(): number;
  /** Runs `action` once after `delayMs`, however long that is. */
  after(delayMs: number, action: () => void): Timer;
  /** Runs `action` again and again until cancelled. */
  every(periodMs: number, action: () => void): Timer;
}

/** A longer `setTimeout` fires at once, so longer waits are made of pieces. */
const longestPiece = 2 ** 31 - 1;

export const systemClock: Clock = {
  now: () => Date.now(),
  monotonic: () => performance.now(),
  after(delayMs, action) {
    const until = performance.now() + Math.max(0, delayMs);
    let handle: ReturnType<typeof setTimeout> | undefined;
    const arm = () => {
      const left = Math.max(0, until - performance.now());
      if (left > longestPiece) {
        handle = setTimeout(arm, longestPiece);
        return;
      }
      handle = setTimeout(() => {
        handle = undefined;
        action();
      }, left);
    };
    arm();
    return {
      cancel() {
        clearTimeout(handle);
        handle = undefined;
      },
      get active() {
        return handle !== undefined;
      },
    };
  },
  every(periodMs, action) {
    let handle: ReturnType<typeof setInterval> | undefined = setInterval(
      action,
      Math.min(periodMs, longestPiece),
    );
    return {
      cancel() {
        clearInterval(handle);
        handle = undefined;
      },
      get active() {
        return handle !== undefined;
      },
    };
  },
};

/** Waits on a clock; ends early, without failing, when the signal is given. */
export function delay(clock: Clock, ms: number, signal?: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    if (signal?.aborted) {
      resolve();
      return;
    }
    const timer = clock.after(ms, () => {
      signal?.removeEventListener('abort', end);
      resolve();
    });
    const end = () => {
      timer.cancel();
      resolve();
    };
    signal?.addEventListener('abort', end, { once: true });
  });
}
