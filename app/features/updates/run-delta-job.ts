import { FormatError } from '../../base/errors.ts';
import type { JsonObject } from '../../base/json.ts';
import { applyPatch, isSize } from './apply-patch.ts';
import type { DeltaFiles, DeltaJob, WorkerMessage, WorkerOrder } from './delta-job.ts';

interface Call {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/**
 * The worker's side: does one job until it is told to stop. Without files of its own it asks for them through the
 * port.
 */
export async function runDeltaJob(job: DeltaJob, port: MessagePort, ownFiles?: DeltaFiles): Promise<void> {
  const calls = new Map<number, Call>();
  let lastCall = 0;
  const stop = new AbortController();
  const send = (message: WorkerMessage) => port.postMessage(message);
  port.onmessage = ({ data }: MessageEvent<WorkerOrder>) => {
    if (data === null) {
      stop.abort();
      return;
    }
    const call = calls.get(data.answer);
    calls.delete(data.answer);
    if (data.failed) call?.reject(new Error('The file service refused'));
    else call?.resolve(data.value);
  };
  const ask =
    (name: keyof DeltaFiles) =>
    (...values: readonly unknown[]): Promise<never> =>
      new Promise<unknown>((resolve, reject) => {
        calls.set(++lastCall, { resolve, reject });
        send({ call: lastCall, name, arguments: values });
      }) as Promise<never>;
  const files: DeltaFiles = ownFiles ?? {
    length: ask('length'),
    read: ask('read'),
    write: ask('write'),
    append: ask('append'),
    flush: ask('flush'),
    delete: ask('delete'),
    sha256: (path) => ask('sha256')(path),
  };
  send({ control: true });
  try {
    const result = await work(job, files, (progress) => send({ progress }), stop.signal);
    stop.signal.throwIfAborted();
    send({ result });
  } catch {
    send({ error: 'invalid_patch' }); // whatever it was, the patch can't be used
  }
}

async function work(
  job: DeltaJob,
  files: DeltaFiles,
  progress: (bytes: number) => void,
  stopped: AbortSignal,
): Promise<JsonObject> {
  if (job.operation === 'apply') {
    await applyPatch(job, files, progress, stopped);
    return {};
  }
  const bytes = (await files.length(job.path)) ?? 0;
  if (!isSize(bytes)) throw new FormatError();
  stopped.throwIfAborted();
  return { bytes, sha256: await files.sha256(job.path, stopped) };
}
