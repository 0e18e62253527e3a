import { FormatError, StateError, TimeoutError } from './errors.ts';

/**
 * Redacts a failure for a log: what kind it is and where it came from. Messages may quote an address, an answer or the
 * shopper's own words, so only those of our own fixed sentences are kept.
 */
export function describeFailure(error: unknown): string {
  if (!(error instanceof Error)) return `Failure without an error: ${typeof error}`;
  const { name, message, stack = '' } = error;
  const code = 'code' in error ? String(error.code) : '';
  const isOurs = error instanceof FormatError || error instanceof StateError || error instanceof TimeoutError;
  const frames = stack.split('\n').filter((line) => /^ +at .+:\d+:\d+\)?$/.test(line));
  const title = [name, /^[\w.-]{1,64}$/.test(code) && code, isOurs && message].filter(Boolean).join(': ');
  return [title, ...frames].join('\n');
}

/** Global error handler: logs what nobody has caught, in place of the browser, which would quote it whole. */
export function logFailures(page: EventTarget, log: (line: string) => void): void {
  page.addEventListener('unhandledrejection', (event) => {
    event.preventDefault();
    log(describeFailure((event as PromiseRejectionEvent).reason));
  });
  page.addEventListener('error', (event) => {
    // A picture or script that did not load has no error, and the browser's notice of a late resize an empty one.
    if (!('error' in event) || event.error === null) return;
    event.preventDefault();
    log(describeFailure(event.error));
  });
}
