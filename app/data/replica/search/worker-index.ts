/*
 * Passes index calls to a web worker and brings the answers back as promises. Each call sent gets
 * a new number, under which its promise waits until a message with that number settles it. When
 * the worker fails or is disposed of, the waiting promises are rejected, and later calls are
 * rejected without being sent.
 */
import type { PageQuestion, PortableRow, SnapshotIndex } from './snapshot-index.ts';

/**
 * `dispose` is left out because it ends the worker from this side and sends no message.
 */
type Name = Exclude<keyof SnapshotIndex, 'dispose'>;

export interface IndexCall {
  readonly id: number;
  readonly name: Name;
  readonly argument: unknown;
}

export interface IndexAnswer {
  readonly id: number;
  readonly value?: unknown;
  readonly error?: string;
}

interface Job {
  resolve(value: unknown): void;
  reject(error: Error): void;
}

/** The search index in a web worker: checking and searching 20,000 products would block the page. */
export class WorkerIndex implements SnapshotIndex {
  private readonly _worker = new Worker(new URL('./index-worker.ts', import.meta.url), { type: 'module' });
  private readonly _jobs = new Map<number, Job>();
  private _lastId = 0;
  private _failure: Error | undefined;

  constructor() {
    this._worker.onmessage = ({ data }: MessageEvent<IndexAnswer>) => {
      const job = this._jobs.get(data.id);
      this._jobs.delete(data.id);
      // The test is on `error`, since undefined is a valid value, as for a question that can't be
      // answered.
      if (data.error === undefined) job?.resolve(data.value);
      else job?.reject(new Error(data.error));
    };
    this._worker.onerror = () => this._end('The catalog worker failed');
  }

  begin(pointer: string): Promise<boolean> {
    return this._call('begin', pointer);
  }

  add(pages: readonly Uint8Array[]): Promise<boolean> {
    return this._call('add', pages);
  }

  finish(): Promise<boolean> {
    return this._call('finish');
  }

  page(question: PageQuestion): Promise<string | undefined> {
    return this._call('page', question);
  }

  products(ids: readonly number[]): Promise<string> {
    return this._call('products', ids);
  }

  models(productId: number): Promise<string | undefined> {
    return this._call('models', productId);
  }

  portableRows(): Promise<readonly PortableRow[]> {
    return this._call('portableRows');
  }

  dispose(): void {
    this._end('The catalog was let go');
  }

  private _call<T>(name: Name, argument?: unknown): Promise<T> {
    return new Promise<unknown>((resolve, reject) => {
      // Thrown inside the executor, this rejects the promise; the caller sees no synchronous
      // exception.
      if (this._failure) throw this._failure; // a worker that has ended answers nothing
      const id = ++this._lastId;
      this._jobs.set(id, { resolve, reject });
      // Without a transfer list the pages are cloned, so the caller's arrays stay usable.
      this._worker.postMessage({ id, name, argument } satisfies IndexCall);
    }) as Promise<T>;
  }

  private _end(reason: string): void {
    this._worker.terminate();
    this._failure = new Error(reason);
    for (const job of this._jobs.values()) job.reject(this._failure);
    this._jobs.clear();
  }
}
