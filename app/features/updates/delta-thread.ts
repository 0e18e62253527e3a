import type { DeltaJob } from './delta-job.ts';
import { runDeltaJob } from './run-delta-job.ts';

/** The worker's own script: each worker does one job. */
addEventListener('message', ({ data }: MessageEvent<{ job: DeltaJob; port: MessagePort }>) => {
  void runDeltaJob(data.job, data.port);
});
