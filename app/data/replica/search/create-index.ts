import type { SnapshotIndex } from './snapshot-index.ts';
import { WorkerIndex } from './worker-index.ts';

/** In a worker on the page; where there are none (Node), right here. */
export async function createIndex(): Promise<SnapshotIndex> {
  if (typeof Worker !== 'undefined') return new WorkerIndex();
  const { LocalCatalog } = await import('./local-catalog.ts');
  return new LocalCatalog();
}
