/*
 * Runs one `LocalCatalog` in a web worker: a message names a method and its argument, and the
 * reply carries the same id with the value or the error's text.
 */
import '../../../base/html-text.ts';
import { LocalCatalog } from './local-catalog.ts';
import type { SnapshotIndex } from './snapshot-index.ts';
import type { IndexAnswer, IndexCall } from './worker-index.ts';

const catalog: SnapshotIndex = new LocalCatalog();

self.onmessage = async ({ data: { id, name, argument } }: MessageEvent<IndexCall>) => {
  let answer: IndexAnswer;
  try {
    const call = catalog[name] as (argument: unknown) => unknown;
    answer = { id, value: await call.call(catalog, argument) };
  } catch (error) {
    answer = { id, error: String(error) };
  }
  self.postMessage(answer);
};
