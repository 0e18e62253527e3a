/** Reports a failure that nobody waits for to the global error handler, and lets the caller go on. */
export function reportError(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}
