import { nextTask } from '../../base/next-task.ts';

const atOnce = 16;

/** Passes all messages on, and yields to the event loop after some in a row, so that the screen has its turn. */
export async function* inTurns<T>(messages: AsyncIterable<T>): AsyncGenerator<T> {
  let count = 0;
  for await (const message of messages) {
    yield message;
    if (++count % atOnce === 0) await nextTask();
  }
}
