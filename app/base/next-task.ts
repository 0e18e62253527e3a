/** Only Node has it. */
declare const setImmediate: (action: () => void) => void;

/** Lets everything run that waits already: input, drawing, answers. A timer would cost 4 ms each time. */
export function nextTask(): Promise<void> {
  return new Promise((resolve) => {
    if ('scheduler' in globalThis) void scheduler.postTask(resolve);
    else if ('setImmediate' in globalThis) setImmediate(resolve);
    else setTimeout(resolve);
  });
}
