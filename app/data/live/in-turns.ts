import { nextTask } from '../../base/next-task.ts';

const atOnce = 16;

/** Gives all messages on; after some in a row the screen has its turn, however many the shop sends. */
export async function* inTurns<T>(messages: AsyncIterable<T>): AsyncGenerator<T> {
  let count = 0;
  for await (const message of messages) {
    yield message;
    if (++count % atOnce === 0) await nextTask();
  }
}
