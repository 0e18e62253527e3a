/** Hands a failure that nobody waits for to the application's last handler, and lets the caller go on. */
export function reportError(error: unknown): void {
  queueMicrotask(() => {
    throw error;
  });
}
