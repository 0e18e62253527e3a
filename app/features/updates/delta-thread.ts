import type { FilesDoor } from '../../platform/platform.ts';
import { openWorkerFiles } from '../../platform/worker-files.ts';
import type { DeltaJob } from './delta-job.ts';
import { runDeltaJob } from './run-delta-job.ts';

export interface ThreadStart {
  readonly job: DeltaJob;
  readonly port: MessagePort;
  readonly door: FilesDoor | undefined;
}

/** The worker's own script: each worker does one job. */
addEventListener('message', ({ data: { job, port, door } }: MessageEvent<ThreadStart>) => {
  void runDeltaJob(job, port, door && openWorkerFiles(door));
});
