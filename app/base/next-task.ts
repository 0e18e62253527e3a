/** Only Node has it. */
declare const setImmediate: (action: () => void) => void;

/** Yields to the event loop: input, drawing and answers that wait already go first. A timer would cost 4 ms each time. */
export function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    if ('scheduler' in globalThis) void scheduler.postTask(resolve);
    else if ('setImmediate' in globalThis) setImmediate(resolve);
    else setTimeout(resolve);
  });
}
