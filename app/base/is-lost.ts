import { ConnectionError } from './errors.ts';

/** Whether the line has lost a request, or only its answer: the same may get through a moment later. */
export function isLost(error: unknown): boolean {
  return error instanceof ConnectionError && !error.aborted;
}
