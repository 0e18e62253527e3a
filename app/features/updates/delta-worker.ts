import type { Clock } from '../../base/clock.ts';
import { type Deferred, deferred } from '../../base/deferred.ts';
import { ConnectionError, FormatError, StateError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import type { Files } from '../../platform/platform.ts';
import type { DeltaFiles, DeltaJob, WorkerMessage, WorkerOrder } from './delta-job.ts';
import type { ThreadStart } from './delta-thread.ts';

const jobLimit = 300_000;
/** A worker that was told to stop and says nothing for so long is ended. */
const stopLimit = 5000;

/** Starts a thread with one job. Returns the function that ends it, whatever it is doing. */
export type ThreadStarter = (start: ThreadStart, failed: () => void) => () => void;

/** Web worker for packages: digests and patches, which would block the page. One job at a time. */
export class DeltaWorker {
  private readonly _files: Files;
  private readonly _clock: Clock;
  private readonly _start: ThreadStarter;
  private _result: Deferred<JsonObject> | undefined;
  private _port: MessagePort | undefined;
  private _digests = new AbortController();
  private _cancelled = false;
  private _timedOut = false;

  constructor(files: Files, clock: Clock, start: ThreadStarter = startThread) {
    this._files = files;
    this._clock = clock;
    this._start = start;
  }

  async run(job: DeltaJob, progress?: (bytes: number) => void): Promise<JsonObject> {
    if (this._result) throw new StateError('Worker is already active');
    const result = deferred<JsonObject>();
    this._result = result;
    this._cancelled = false;
    this._timedOut = false;
    this._digests = new AbortController();
    const { port1: port, port2: workerPort } = new MessageChannel();
    const calls = new Set<Promise<void>>();
    const timer = this._clock.after(jobLimit, () => {
      this._timedOut = true;
      this.cancel();
    });
    port.onmessage = ({ data }: MessageEvent<WorkerMessage>) => {
      if ('control' in data) {
        this._port = port;
        if (this._cancelled) port.postMessage(null satisfies WorkerOrder);
      } else if ('progress' in data) {
        if (!this._cancelled) progress?.(data.progress);
      } else if ('call' in data) {
        const call = this._serve(data, port).finally(() => calls.delete(call));
        calls.add(call);
      } else this._end('result' in data ? data.result : undefined);
    };
    const stop = this._start({ job, port: workerPort, door: this._files.door }, () => this._end(undefined));
    try {
      return await result.promise;
    } finally {
      timer.cancel();
      stop();
      port.close();
      // What the worker had asked for is not written into the file of a later job.
      await Promise.all(calls);
      this._port = undefined;
      this._result = undefined;
    }
  }

  /** Stops the running job; it ends with the worker's next word, or without one after a while. */
  cancel(): void {
    const result = this._result;
    if (!result || this._cancelled) return;
    this._cancelled = true;
    this._port?.postMessage(null satisfies WorkerOrder);
    this._digests.abort();
    const timer = this._clock.after(stopLimit, () => this._end(undefined));
    const settle = () => timer.cancel();
    result.promise.then(settle, settle);
  }

  /** The worker has said its last word. */
  private _end(value: JsonObject | undefined): void {
    if (this._timedOut) this._result?.reject(new FormatError('Update preparation timed out'));
    else if (this._cancelled) this._result?.reject(new ConnectionError('Cancelled', { aborted: true }));
    else if (value) this._result?.resolve(value);
    else this._result?.reject(new FormatError('Invalid delta patch'));
  }

  private async _serve(
    { call, name, arguments: values }: Extract<WorkerMessage, { call: number }>,
    port: MessagePort,
  ): Promise<void> {
    const files: DeltaFiles = this._files;
    const order = files[name] as (...values: readonly unknown[]) => Promise<unknown>;
    const more = name === 'sha256' ? [this._digests.signal] : [];
    const answer: WorkerOrder = await order.call(files, ...values, ...more).then(
      (value) => ({ answer: call, value }),
      () => ({ answer: call, failed: true }),
    );
    port.postMessage(answer);
  }
}

/** In a worker on the page; where there are none (Node), right here. */
const startThread: ThreadStarter = (start, failed) => {
  const { job, port } = start;
  if (typeof Worker === 'undefined') {
    import('./run-delta-job.ts').then(({ runDeltaJob }) => runDeltaJob(job, port)).catch(failed);
    return () => port.close();
  }
  const worker = new Worker(new URL('./delta-thread.ts', import.meta.url), {
    type: 'module',
    name: 'zelvora-update',
  });
  worker.onerror = failed;
  worker.postMessage(start, [port]);
  return () => worker.terminate();
};
