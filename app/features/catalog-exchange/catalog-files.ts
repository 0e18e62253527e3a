import { PortableCatalog } from '../../domain/portable-catalog.ts';
import {
  type CatalogContent,
  type CatalogFileAnswer,
  type CatalogFileJob,
  type CatalogFileResult,
  productOf,
  readCatalogFile,
  runCatalogFileJob,
} from './catalog-file-job.ts';

/** A longer file is read beside the page, which would stand still meanwhile. */
export const longestReadAtOnce = 32_768;

/** Does one job beside the page. */
export type CatalogFileWorker = (job: CatalogFileJob) => Promise<CatalogFileResult>;

export async function writeCatalog(
  { revision, rows }: PortableCatalog,
  work: CatalogFileWorker = workInThread,
): Promise<Uint8Array> {
  return (await work({ write: { revision, rows } })) as Uint8Array;
}

/** Nothing for a file that is not, byte for byte, a catalog. */
export async function readCatalog(
  bytes: Uint8Array,
  work: CatalogFileWorker = workInThread,
): Promise<PortableCatalog | undefined> {
  if (bytes.length <= longestReadAtOnce) return readCatalogFile(bytes);
  const content = (await work({ read: bytes })) as CatalogContent | undefined;
  return content && revive(content);
}

/** What a worker has checked only lost its classes on the way: checking it again would hold up the page. */
function revive({ revision, rows }: CatalogContent): PortableCatalog {
  return Object.assign(Object.create(PortableCatalog.prototype), { revision, rows: rows.map(productOf) });
}

/** Where there are no workers (Node), right here. */
const workInThread: CatalogFileWorker = async (job) => {
  if (typeof Worker === 'undefined') return runCatalogFileJob(job);
  const worker = new Worker(new URL('./catalog-file-thread.ts', import.meta.url), {
    type: 'module',
    name: 'zelvora-catalog-file',
  });
  try {
    const answer = await new Promise<CatalogFileAnswer>((resolve) => {
      worker.onmessage = ({ data }: MessageEvent<CatalogFileAnswer>) => resolve(data);
      worker.onerror = () => resolve({ failure: 'The catalog worker failed' });
      worker.postMessage(job);
    });
    if ('failure' in answer) throw new Error(answer.failure);
    return answer.result;
  } finally {
    worker.terminate();
  }
};
