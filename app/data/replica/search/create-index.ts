import type { SnapshotIndex } from './snapshot-index.ts';
import { WorkerIndex } from './worker-index.ts';

/** Creates the search index: in a web worker on the page, in the same thread where there are none (Node). */
export async function createIndex(): Promise<SnapshotIndex> {
  if (typeof Worker !== 'undefined') return new WorkerIndex();
  const { LocalCatalog } = await import('./local-catalog.ts');
  return new LocalCatalog();
}
