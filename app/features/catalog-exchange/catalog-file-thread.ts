import { type CatalogFileAnswer, type CatalogFileJob, runCatalogFileJob } from './catalog-file-job.ts';

/** The worker's own script: each worker does one job. */
addEventListener('message', ({ data }: MessageEvent<CatalogFileJob>) => {
  postMessage(answerOf(data));
});

function answerOf(job: CatalogFileJob): CatalogFileAnswer {
  try {
    return { result: runCatalogFileJob(job) };
  } catch (error) {
    return { failure: String(error) };
  }
}
